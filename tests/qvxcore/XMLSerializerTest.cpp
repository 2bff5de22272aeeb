#include "qvxcore/XMLSerializer.h"

#include "MessageOf.h"
#include "PrintString.h"
#include "TempFolder.h"
#include "qvxcore/BufferInputStream.h"
#include "qvxcore/BufferOutputStream.h"
#include "qvxcore/EncodingOutputStreams.h"
#include "qvxcore/Exception.h"
#include "qvxcore/XMLParser.h"
#include "qvxcore/XMLSerializableBase.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

using namespace QVXCore;

namespace {

struct FullStream : QVXOutputStream {
    std::uint64_t write(const void*, std::uint64_t bytes) override { return bytes / 2; }
    void flush() override {}
};

struct XMLSerializer : testing::Test {
    QVXUUID ids;
    QVXBufferOutputStream bytes{1024};
    QVXXMLSerializer xml{ids};

    XMLSerializer() { xml.attach(&bytes); }
    std::string document()
    {
        xml.detach();
        return {bytes.rawBuffer(), bytes.bytes()};
    }
};

}

TEST_F(XMLSerializer, writesElementsAttributesAndText)
{
    const double doubles[] = {1.5, -2, 0.1, 1e20};
    const float floats[] = {0.1f, 3};
    QVXBufferInputStream ready("<b/>", 4), nothing("", 0);
    xml.emitXMLHeader();
    xml.startElement(u"Manifest", u"qvx:");
    xml.addAttribute(u"version", u"6.0");
    xml.addAttribute(u"empty", u"");
    xml.addAttribute(u"qvx", u"urn:q", u"xmlns:");
    xml.startElement(u"Sections", u"qvx:");
    xml.addAttribute(u"empty", doubles, 0);
    xml.endElement();
    xml.startElement(u"Numbers");
    xml.addAttribute(u"doubles", doubles, 4);
    xml.addAttribute(u"floats", floats, 2);
    xml.addAttribute(u"int", -42);
    xml.addAttribute(u"long", INT64_MIN);
    xml.addAttribute(u"size", UINT64_MAX);
    xml.endElement();
    xml.startElement(u"Text");
    xml.addCData(u"a<b é");
    xml.endElement();
    xml.startElement(u"Text");
    xml.addCData(u"");
    xml.endElement();
    xml.startElement(u"Ready");
    xml.insertXMLStream(&ready);
    xml.endElement();
    xml.startElement(u"Größe");
    xml.insertXMLStream(&nothing);
    xml.endElement();
    xml.endElement();
    EXPECT_EQ(document(),
        "<?xml version=\"1.0\" encoding=\"utf-8\" ?>"
        "<qvx:Manifest version=\"6.0\" xmlns:qvx=\"urn:q\"><qvx:Sections/>"
        "<Numbers doubles=\"1.5 -2 0.10000000000000001 1e+20\" floats=\"0.100000001 3\" int=\"-42\""
        " long=\"-9223372036854775808\" size=\"18446744073709551615\"/>"
        "<Text>a&lt;b &#x00E9;</Text><Text></Text><Ready><b/></Ready><Größe></Größe></qvx:Manifest>");
}

// The document is larger than the buffers of all streams involved.
TEST_F(XMLSerializer, writesAllCharactersSoThatParsersCanReadThem)
{
    std::vector<std::u16string> texts, expected;
    for (char32_t c = 0; c < 0x110000; ++c) {
        if (c == 0xD800) c = 0xE000;
        if (c % 0x800 == 0) {
            texts.emplace_back();
            expected.emplace_back();
        }
        std::u16string text(1, static_cast<char16_t>(c));
        if (c > 0xFFFF) text = {static_cast<char16_t>(0xD7C0 + (c >> 10)), static_cast<char16_t>(0xDC00 | (c & 0x3FF))};
        const bool possible = c >= 0x20 ? c != 0xFFFE && c != 0xFFFF : c == '\t' || c == '\n' || c == '\r';
        texts.back() += text;
        expected.back() += possible ? text : u"\uFFFD";
    }
    xml.emitXMLHeader();
    xml.startElement(u"Texts");
    for (const std::u16string& text : texts) {
        xml.startElement(u"Text");
        xml.addAttribute(u"größe", QVXString(text));
        xml.addCData(QVXString(text));
        xml.endElement();
    }
    xml.endElement();
    const std::string written = document();

    struct : QVXXMLCallback {
        std::vector<std::u16string> values;
        std::string text;
        std::vector<std::u16string> texts;
        void notifyStartElement(const char*, const char** attributes) override
        {
            if (*attributes) values.emplace_back(QVXString(attributes[1]).view());
        }
        void notifyCharacterData(const char* data, int length) override { text.append(data, length); }
        void notifyEndElement(const char*) override
        {
            if (!text.empty()) texts.emplace_back(QVXString(text.data(), text.size()).view());
            text.clear();
        }
    } reader;
    QVXBufferInputStream stream(written.data(), written.size());
    QVXXMLParser parser(reader);
    parser.initializeParser();
    parser.parseDocument(stream);
    EXPECT_TRUE(reader.values == expected);
    EXPECT_TRUE(reader.texts == expected);

    const TempFolder folder;
    writeFile(folder / "texts.xml", written);
    EXPECT_EQ(std::system(("xmllint --noout " + folder / "texts.xml").c_str()), 0);
}

TEST_F(XMLSerializer, throwsIfTheDocumentWouldBeInvalid)
{
    const int* const none = nullptr;
    const char16_t alone[] = {0xD83D, 0};
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { xml.endElement(); }), u"No open element");
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { xml.startElement(u""); }), u"Invalid argument");
    for (const QVXString name : {u"a b", u"1a", u"-a", u"a>", u"a=\"", u"·a", u"a×", u"😀", u"a\n"})
        EXPECT_EQ(
            messageOf<QVXInvalidArgumentException>([&] { xml.startElement(name); }), u"XML does not allow this name")
            << testing::PrintToString(name);
    xml.startElement(u"a");
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { xml.addAttribute(u"n", none, 1); }),
        u"No values provided for attribute");
    for (const double number : {double(INFINITY), double(NAN)})
        EXPECT_EQ(
            messageOf<QVXInvalidArgumentException>([&] { xml.addAttribute(u"n", number); }), u"A number is not finite");
    EXPECT_EQ(
        messageOf<QVXInvalidArgumentException>([&] { xml.addAttribute(u"n", alone); }), u"Not a valid Unicode string");
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { xml.insertXMLStream(nullptr); }), u"No input stream specified");
    xml.addCData(u"text");
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { xml.addCData(u"text"); }), u"No open element");
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { xml.addAttribute(u"n", u"text"); }), u"No open element");
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { xml.addAttribute(u"n", 1); }), u"No open element");
    for (int i = 1; i < 2000; ++i)
        xml.startElement(u"a");
    EXPECT_EQ(
        messageOf<QVXIllegalStateException>([&] { xml.startElement(u"a"); }), u"The elements are nested too deeply");
    xml.detach();
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { xml.endElement(); }), u"No output stream attached");
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([] { QVXXMLNamespaceBase(u"p", u""); }),
        u"The full namespace definition must be provided.");
}

TEST_F(XMLSerializer, detachThrowsIfTheLastBytesCannotBeWritten)
{
    FullStream full;
    xml.attach(&full);
    xml.startElement(u"a");
    EXPECT_THROW(xml.detach(), QVXIOException);
    xml.detach();
    xml.attach(&bytes); // continues the document
    xml.endElement();
    EXPECT_EQ(document(), "/>");
}

TEST_F(XMLSerializer, canWriteANewDocumentAfterAFailure)
{
    const auto write = [&](QVXOutputStream& entry, double number) {
        QVXXMLSerializer::Attachment attachment(xml, entry);
        xml.startElement(u"outer");
        xml.startElement(u"inner");
        xml.addAttribute(u"number", number);
        xml.endElement();
        xml.endElement();
        attachment.finish();
    };
    xml.detach();
    {
        QVXBufferOutputStream entry(16);
        EXPECT_THROW(write(entry, INFINITY), QVXInvalidArgumentException);
        EXPECT_EQ(entry.bytes(), 0u);
    } // the entry is deleted, so nothing may be written to it from now on
    write(bytes, 1);
    EXPECT_EQ(document(), "<outer><inner number=\"1\"/></outer>");
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { xml.endElement(); }), u"No output stream attached");
}

TEST(EncodingOutputStreams, canBeChained)
{
    QVXBufferOutputStream bytes(16);
    QVXUTF8EncodingOutputStream utf8(&bytes);
    QVXXMLEncodingOutputStream wide(true, &utf8), narrow(false, &bytes);
    const std::u16string text = u"a<é";
    for (QVXOutputStream* const stage : {static_cast<QVXOutputStream*>(&wide), static_cast<QVXOutputStream*>(&utf8)}) {
        QVXBufferOutputStream above(stage);
        above.write(text.data(), 2 * text.size());
        above.flush();
        above.flush();
    }
    EXPECT_EQ(narrow.write("a\n", 1), 1u); // does not read beyond the given size
    EXPECT_EQ(std::string(bytes.rawBuffer(), bytes.bytes()), "a&lt;&#x00E9;a<éa");
    FullStream full;
    narrow.attach(&full);
    EXPECT_EQ(messageOf<QVXIOException>([&] { narrow.write("a", 1); }), u"Failed to write to the output stream");
    narrow.attach(nullptr);
    EXPECT_EQ(messageOf<QVXNullPointerException>([&] { narrow.write("a", 1); }), u"No stream to write to");
}
