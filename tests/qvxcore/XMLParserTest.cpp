#include "qvxcore/XMLParser.h"

#include "MessageOf.h"
#include "qvxcore/Exception.h"
#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <stdexcept>
#include <string>

using namespace QVXCore;

namespace {

// Returns only a few bytes per read.
class SlowStream : public QVXInputStream {
public:
    SlowStream(std::string bytes, std::size_t piece) : bytes_(std::move(bytes)), piece_(piece) {}

    std::uint64_t available() override { return bytes_.size() - position_; }
    std::uint64_t read(void* buffer, std::uint64_t bytes) override
    {
        const std::size_t count = bytes_.copy(static_cast<char*>(buffer), std::min(bytes, piece_), position_);
        position_ += count;
        return count;
    }
    std::int64_t seek(int, std::int64_t) override { throw std::logic_error("seek"); }

private:
    std::string bytes_;
    std::uint64_t piece_;
    std::size_t position_ = 0;
};

// Records all events as text.
struct Listener : QVXXMLCallback {
    std::string events;

    void notifyStartElement(const char* name, const char** attributes) override
    {
        events += std::string("<") + name;
        for (; *attributes; attributes += 2)
            events += std::string(" ") + attributes[0] + "=" + attributes[1];
        events += ">";
    }
    void notifyEndElement(const char* name) override { events += std::string("</") + name + ">"; }
    void notifyCharacterData(const char* data, int length) override { events.append(data, length); }
};

std::string utf16(std::string_view text, bool lowByteFirst)
{
    std::string bytes;
    for (const char16_t c : toUtf16(text)) {
        const char both[] = {static_cast<char>(c >> 8), static_cast<char>(c)};
        bytes += {both[lowByteFirst], both[!lowByteFirst]};
    }
    return bytes;
}

void parse(QVXXMLCallback& callback, SlowStream stream)
{
    QVXXMLParser parser(callback);
    parser.initializeParser();
    parser.parseDocument(stream);
}

}

TEST(XMLParser, readsAllEncodingsInPiecesOfAnySize)
{
    std::string text; // long enough for several blocks
    for (int i = 0; i < 5000; ++i)
        text += "größer ";
    const std::string document =
        "<qvx:Manifest xmlns:qvx='urn:q' title='a&lt;b é'><qvx:Sections/>" + text + "</qvx:Manifest>";
    const std::string events =
        "<qvx:Manifest xmlns:qvx=urn:q title=a<b é><qvx:Sections></qvx:Sections>" + text + "</qvx:Manifest>";
    std::string latin;
    for (const char16_t c : toUtf16(document))
        latin += static_cast<char>(c);

    const std::pair<const char*, std::string> cases[] = {
        {"UTF-8", document},
        {"UTF-8 with a terminating zero", document + '\0'},
        {"UTF-8 with a byte order mark", "\uFEFF" + document},
        {"UTF-16, low byte first", utf16("\uFEFF" + document, true)},
        {"UTF-16, high byte first", utf16("\uFEFF" + document, false)},
        {"UTF-16 without a byte order mark", utf16(document, true)},
        {"Latin-1", "<?xml version='1.0' encoding='ISO-8859-1'?>" + latin},
    };
    for (const auto& [name, bytes] : cases)
        for (const std::size_t piece : {1, 1000, 1 << 20}) {
            Listener listener;
            parse(listener, {bytes, piece});
            EXPECT_EQ(listener.events, events) << name << ", in pieces of " << piece;
        }
}

TEST(XMLParser, acceptsATerminatingZeroAfterAFullBlock)
{
    const std::string document = "<a>" + std::string(16384 - 7, 'x') + "</a>";
    Listener listener;
    parse(listener, {document + '\0', 16384});
    EXPECT_EQ(listener.events, document);
}

TEST(XMLParser, reportsErrorsWithTheirLine)
{
    const struct {
        const char* document;
        std::u16string exception, message;
    } cases[] = {
        {"", u"QVXIOException", u"no element found [line: 1]"},
        {"<a>\n<b>\n</a>", u"QVXIOException", u"mismatched tag [line: 3]"},
        {"<a x='1' x='2'/>", u"QVXXMLDuplicateAttributeException", u"duplicate attribute [line: 1]"},
    };
    for (const auto& c : cases) {
        Listener listener;
        try {
            parse(listener, {c.document, 100});
            ADD_FAILURE() << c.document;
        } catch (const QVXIOException& e) {
            EXPECT_EQ(e.className(), c.exception);
            EXPECT_EQ(e.message(), c.message);
        }
    }
    EXPECT_THROW(QVXXMLParser(nullptr).initializeParser(), QVXNullPointerException);
}

TEST(XMLParser, rejectsElementsThatAreNestedTooDeeply)
{
    const auto nested = [](int deep, const std::string& innermost) {
        std::string document;
        for (int i = 0; i < deep; ++i)
            document += "<a>";
        document += innermost;
        for (int i = 0; i < deep; ++i)
            document += "</a>";
        return document;
    };
    Listener listener;
    parse(listener, {nested(1999, "<b></b><b></b>"), 1 << 20});
    EXPECT_EQ(listener.events, nested(1999, "<b></b><b></b>"));
    for (const char* const innermost : {"<b/>", "<b>text</b>"}) {
        Listener other;
        EXPECT_EQ(messageOf<QVXIOException>([&] {
            parse(other, {nested(2000, innermost), 1 << 20});
        }),
            u"The elements are nested too deeply");
        EXPECT_TRUE(other.events.ends_with("<a>"));
    }
}

// This would take minutes if an unfinished value were parsed again with every block.
TEST(XMLParser, readsLongValuesQuicklyUpToALimit)
{
    std::string value(64 << 20, 'x');
    Listener listener;
    parse(listener, {"<a b='" + value + "'/>", 1 << 20});
    EXPECT_TRUE(listener.events == "<a b=" + value + "></a>");
    value += value + "'/>";
    EXPECT_EQ(messageOf<QVXIOException>([&] {
        parse(listener, {"<a b='" + value, 1 << 20});
    }),
        u"A tag of the document is too long");
}

TEST(XMLParser, stopsWhenTheCallbackThrows)
{
    struct : Listener {
        void notifyEndElement(const char* name) override { throw std::runtime_error(name); }
    } listener;
    try {
        parse(listener, {"<a><b x='1'/><c/></a>", 100});
        FAIL();
    } catch (const std::runtime_error& e) {
        EXPECT_STREQ(e.what(), "b");
    }
    EXPECT_EQ(listener.events, "<a><b x=1>");
}
