// A reader hears an XML document through these calls, in its order. All text is UTF-8 and good only during the call.
// Names come as they are written, with their prefix; declarations of namespaces are attributes like others.
#pragma once

namespace QVXCore {

class QVXXMLCallback {
public:
    virtual ~QVXXMLCallback() = default;

    // The attributes alternate between name and value; a null name ends them.
    virtual void notifyStartElement(const char* /*name*/, const char** /*attributes*/) {}
    virtual void notifyEndElement(const char* /*name*/) {}
    // One text may come in several pieces, none of them terminated.
    virtual void notifyCharacterData(const char* /*data*/, int /*length*/) {}
};

}
