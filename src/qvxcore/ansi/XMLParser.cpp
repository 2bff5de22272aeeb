#include "qvxcore/XMLParser.h"

#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"
#include "qvxcore/ansi/ReadAll.h"

#include <exception>
#include <expat.h>
#include <string>
#include <utility>
#include <vector>

// Since version 2.9, Expat deprecates the functions that return positions. Debian 12 does not have their successors.
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

namespace QVXCore {
namespace {

constexpr int blockSize = 16384;
// The longest accepted tag with its attributes, in bytes. In memory it takes several times as much.
constexpr int maxTagLength = 1 << 26;

// Forwards the parser's events to the callback. Exceptions must not pass through the parser, which is written in C. So
// they are stored and thrown again after the parser has returned.
struct Events {
    QVXXMLCallback& callback;
    XML_Parser parser;
    std::exception_ptr failure;
    int open = 0; // number of open elements
    bool tooDeep = false;

    void forward(auto&& notify)
    {
        if (failure || tooDeep) return; // a stopped parser may still send events
        try {
            notify();
        } catch (...) {
            failure = std::current_exception();
            XML_StopParser(parser, XML_FALSE);
        }
    }

    static void start(void* data, const char* name, const char** attributes)
    {
        auto& events = *static_cast<Events*>(data);
        if (++events.open > maxXMLDepth) {
            events.tooDeep = true;
            XML_StopParser(events.parser, XML_FALSE);
        }
        events.forward([&] { events.callback.notifyStartElement(name, attributes); });
    }
    static void end(void* data, const char* name)
    {
        auto& events = *static_cast<Events*>(data);
        --events.open;
        events.forward([&] { events.callback.notifyEndElement(name); });
    }
    static void text(void* data, const char* text, int length)
    {
        auto& events = *static_cast<Events*>(data);
        events.forward([&] { events.callback.notifyCharacterData(text, length); });
    }
};

std::u16string errorMessage(XML_Parser parser)
{
    const char* const what = XML_ErrorString(XML_GetErrorCode(parser));
    return toUtf16((what ? what : "") + (" [line: " + std::to_string(XML_GetCurrentLineNumber(parser)) + "]"));
}

// In little-endian UTF-16, a document ends with a zero byte that belongs to its last character.
bool isLowByteFirst(const char* start) { return start[1] == 0 || (start[0] == '\xFF' && start[1] == '\xFE'); }

}

void QVXXMLParser::Free::operator()(XML_ParserStruct* parser) const { XML_ParserFree(parser); }

void QVXXMLParser::initializeParser()
{
    if (!callback_) QVX_THROW(QVXNullPointerException, u"Callback Pointer is Null ");
    parser_.reset(XML_ParserCreate(nullptr));
    if (!parser_) QVX_THROW(QVXMemoryException, u"Failed to allocate parser");
    XML_SetElementHandler(parser_.get(), Events::start, Events::end);
    XML_SetCharacterDataHandler(parser_.get(), Events::text);
}

void QVXXMLParser::parseDocument(QVXInputStream& stream)
{
    if (!parser_) QVX_THROW(QVXIllegalStateException, u"Parser not initialized");
    XML_ParsingStatus status;
    XML_GetParsingStatus(parser_.get(), &status);
    if (status.parsing == XML_FINISHED) return;

    auto parser = std::move(parser_); // put back only after the document was read to its end
    Events events{*callback_, parser.get(), nullptr};
    XML_SetUserData(parser.get(), &events);
    std::vector<char> buffer(blockSize);
    char* block = buffer.data();
    int room = blockSize;
    XML_Index parsed = 0;
    int size = static_cast<int>(readAll(stream, block, room));
    const bool lowByteFirst = size > 1 && isLowByteFirst(block);
    for (;;) { // ends with the first block that the stream does not fill
        const bool last = size < room;
        // Hold back the last byte until the next block, because a zero at the very end of the stream is only a
        // terminator.
        if (!last || (size > 0 && block[size - 1] == 0 && !lowByteFirst)) --size;
        const bool good = XML_Parse(parser.get(), block, size, last) == XML_STATUS_OK;
        if (events.failure) std::rethrow_exception(events.failure);
        if (events.tooDeep) QVX_THROW(QVXIOException, u"The elements are nested too deeply");
        if (!good) {
            const std::u16string message = errorMessage(parser.get());
            if (XML_GetErrorCode(parser.get()) == XML_ERROR_DUPLICATE_ATTRIBUTE)
                QVX_THROW(QVXXMLDuplicateAttributeException, message);
            QVX_THROW(QVXIOException, message);
        }
        if (last) break;
        const char kept = block[room - 1];
        parsed += size;
        const XML_Index unfinished = parsed - XML_GetCurrentByteIndex(parser.get());
        if (unfinished > maxTagLength) QVX_THROW(QVXIOException, u"A tag of the document is too long");
        // With each block, the parser starts again at the beginning of an unfinished tag. So use larger blocks for long
        // ones.
        if (unfinished >= room / 2) {
            room *= 2;
            buffer.resize(room);
            block = buffer.data();
        }
        block[0] = kept;
        size = 1 + static_cast<int>(readAll(stream, block + 1, room - 1));
    }
    parser_ = std::move(parser);
}

}
