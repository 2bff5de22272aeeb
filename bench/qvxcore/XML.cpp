#include "bench/Bench.h"
#include "bench/Sink.h"
#include "qvxcore/BufferInputStream.h"
#include "qvxcore/XMLParser.h"
#include "qvxcore/XMLSerializer.h"

#include <expat.h>
#include <libxml/xmlwriter.h>
#include <string>
#include <string_view>
#include <vector>

using bench::Sink;
using namespace QVXCore;

namespace {

constexpr int elements = 1'000'000;

template<class String> const std::vector<String>& values()
{
    static const std::vector<String> all = [] {
        std::vector<String> texts;
        for (int i = 0; i < 1000; ++i)
            texts.emplace_back(("Wall \"" + std::to_string(i) + "\" <north>").c_str());
        return texts;
    }();
    return all;
}

std::uint64_t write()
{
    Sink sink;
    QVXUUID ids;
    QVXXMLSerializer xml(ids);
    xml.attach(&sink);
    xml.startElement(u"Properties");
    for (int i = 0; i < elements; ++i) {
        xml.startElement(u"Property");
        xml.addAttribute(u"name", u"Designation");
        xml.addAttribute(u"value", values<QVXString>()[i % 1000]);
        xml.addAttribute(u"category", u"Construction");
        xml.addAttribute(u"type", u"string");
        xml.addAttribute(u"units", u"none");
        xml.endElement();
    }
    xml.endElement();
    xml.detach();
    return sink.sum;
}

const xmlChar* text(const char* t) { return reinterpret_cast<const xmlChar*>(t); }

std::uint64_t writeWithLibxml()
{
    Sink sink;
    const auto take = [](void* sink, const char* data, int bytes) {
        return static_cast<int>(static_cast<Sink*>(sink)->write(data, bytes));
    };
    const xmlTextWriterPtr xml = xmlNewTextWriter(xmlOutputBufferCreateIO(take, nullptr, &sink, nullptr));
    xmlTextWriterStartElement(xml, text("Properties"));
    for (int i = 0; i < elements; ++i) {
        xmlTextWriterStartElement(xml, text("Property"));
        xmlTextWriterWriteAttribute(xml, text("name"), text("Designation"));
        xmlTextWriterWriteAttribute(xml, text("value"), text(values<std::string>()[i % 1000].c_str()));
        xmlTextWriterWriteAttribute(xml, text("category"), text("Construction"));
        xmlTextWriterWriteAttribute(xml, text("type"), text("string"));
        xmlTextWriterWriteAttribute(xml, text("units"), text("none"));
        xmlTextWriterEndElement(xml);
    }
    xmlTextWriterEndElement(xml);
    xmlFreeTextWriter(xml);
    return sink.sum;
}

const bench::Row writing("write a million XML elements of 5 attributes", "libxml2's xmlTextWriter", 0.7, [] {
    values<QVXString>(), values<std::string>();
    return bench::Pair{write, writeWithLibxml};
});

const std::string& document()
{
    static const std::string all = [] {
        std::string text = "<Properties>";
        for (int i = 0; i < elements; ++i)
            text += "<Property name=\"Designation\" value=\"Wall &quot;" + std::to_string(i) +
                "&quot;\" category=\"Construction\" type=\"string\" units=\"none\"/>";
        return text + "</Properties>";
    }();
    return all;
}

std::uint64_t read()
{
    struct : QVXXMLCallback {
        QVXString values[5];
        std::uint64_t count = 0;
        void notifyStartElement(const char*, const char** attributes) override
        {
            for (int i = 0; attributes[2 * i]; ++i)
                values[i] = attributes[2 * i + 1];
            ++count;
        }
    } reader;
    QVXBufferInputStream stream(document().data(), document().size());
    QVXXMLParser parser(reader);
    parser.initializeParser();
    parser.parseDocument(stream);
    return reader.count;
}

std::uint64_t readWithExpat()
{
    std::uint64_t count = 0;
    const XML_Parser parser = XML_ParserCreate(nullptr);
    XML_SetUserData(parser, &count);
    const auto start = [](void* count, const char*, const char**) { ++*static_cast<std::uint64_t*>(count); };
    XML_SetElementHandler(parser, start, [](void*, const char*) {});
    XML_SetCharacterDataHandler(parser, [](void*, const char*, int) {});
    XML_Parse(parser, document().data(), static_cast<int>(document().size()), true);
    XML_ParserFree(parser);
    return count;
}

const bench::Row reading("read a million XML elements into UTF-16", "Expat, empty handlers", 1.5, [] {
    document();
    return bench::Pair{read, readWithExpat};
});

}
