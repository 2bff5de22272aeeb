// Reads an XML document from a stream and reports it to a callback. The document is never completely in memory.
#pragma once

#include "qvxcore/InputStream.h"
#include "qvxcore/XMLCallback.h"

#include <memory>

struct XML_ParserStruct;

namespace QVXCore {

// The deepest allowed nesting of elements, also for writing. Without a limit, a document could overflow the stack,
// because the objects that readers build from it are often written and deleted recursively.
inline constexpr int maxXMLDepth = 2000;

class QVXXMLParser {
public:
    explicit QVXXMLParser(QVXXMLCallback& callback) : callback_(&callback) {}
    explicit QVXXMLParser(QVXXMLCallback* callback) : callback_(callback) {}
    virtual ~QVXXMLParser() = default;

    void initializeParser(); // before each document
    // Reads to the end of the stream. Exceptions from the stream and the callback are passed on unchanged.
    virtual void parseDocument(QVXInputStream& stream);

private:
    struct Free {
        void operator()(XML_ParserStruct* parser) const;
    };

    QVXXMLCallback* callback_;
    std::unique_ptr<XML_ParserStruct, Free> parser_;
};

}
