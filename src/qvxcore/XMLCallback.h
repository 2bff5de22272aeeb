// The calls by which a parser reports an XML document, in the order of the document. All text is UTF-8 and valid only
// during the call. Names include their prefix as written in the document, and namespace declarations are reported as
// ordinary attributes.
#pragma once

namespace QVXCore {

class QVXXMLCallback {
public:
    virtual ~QVXXMLCallback() = default;

    // The attributes alternate between name and value; a null name ends them.
    virtual void notifyStartElement(const char* /*name*/, const char** /*attributes*/) {}
    virtual void notifyEndElement(const char* /*name*/) {}
    // A text may be reported in several pieces, which are not null-terminated.
    virtual void notifyCharacterData(const char* /*data*/, int /*length*/) {}
};

}
