// Reads one XML document from a stream and tells a callback of it. The document is never held whole.
#pragma once

#include "qvxcore/InputStream.h"
#include "qvxcore/XMLCallback.h"

#include <memory>

struct XML_ParserStruct;

namespace QVXCore {

// Elements that may be open at a time, also when they are written. What readers build of them is often written and
// deleted by recursion.
inline constexpr int deepestXML = 2000;

class QVXXMLParser {
public:
    explicit QVXXMLParser(QVXXMLCallback& callback) : callback_(&callback) {}
    explicit QVXXMLParser(QVXXMLCallback* callback) : callback_(callback) {}
    virtual ~QVXXMLParser() = default;

    void initializeParser(); // before each document
    // Reads to the end of the stream. What the stream or the callback throws comes out unchanged.
    virtual void parseDocument(QVXInputStream& stream);

private:
    struct Free {
        void operator()(XML_ParserStruct* parser) const;
    };

    QVXXMLCallback* callback_;
    std::unique_ptr<XML_ParserStruct, Free> parser_;
};

}
