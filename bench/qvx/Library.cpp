// A content library of 300,000 elements with a million properties, and a million properties of one container.
#include "bench/Bench.h"
#include "bench/Sink.h"
#include "qvx/package/Content.h"
#include "qvx/package/Manifest.h"
#include "qvx/package/reader/PackageReader.h"
#include "qvxcore/BufferInputStream.h"

#include <expat.h>
#include <libxml/xmlwriter.h>
#include <malloc.h>
#include <string>
#include <vector>

using bench::Sink;
using namespace QVXCore;
using namespace QVXToolkit;

namespace {

constexpr int classCount = 1'000, entityCount = 99'000, objectCount = 200'000, propertyCount = 1'000'000;

struct Text : QVXOutputStream {
    std::string bytes;
    std::uint64_t write(const void* data, std::uint64_t count) override
    {
        bytes.append(static_cast<const char*>(data), count);
        return count;
    }
    void flush() override {}
};

template<class Stream> Stream written(QVXXMLSerializable& object, unsigned flags)
{
    static QVXUUID ids;
    Stream stream;
    QVXXMLSerializer xml(ids);
    xml.attach(&stream);
    object.serializeXML(xml, flags);
    xml.detach();
    return stream;
}

QVXString number(const char* name, int i) { return (name + std::to_string(i)).c_str(); }

std::unique_ptr<QVXContent> build(int count)
{
    static QVXContentManager manager;
    const int share = propertyCount / count;
    auto content = std::make_unique<QVXContent>(&manager, u"library");
    std::vector<QVXClass*> classes;
    std::vector<QVXEntity*> entities;
    std::vector<QVXContentElement*> all;
    for (int i = 0; i < classCount / share; ++i)
        all.push_back(classes.emplace_back(content->addClass({})));
    for (int i = 0; i < entityCount / share; ++i) {
        all.push_back(entities.emplace_back(content->addEntity({})));
        entities.back()->classes.push_back(classes[i % classes.size()]);
    }
    QVXObject* parent = nullptr;
    for (int i = 0; i < objectCount / share; ++i) {
        QVXObject* const object = content->addObject(entities[i % entities.size()], i % 10 ? parent : nullptr, {});
        if (i % 10 == 0) parent = object;
        all.push_back(object);
    }
    static const char16_t* const names[] = {u"Designation", u"Width", u"Height", u"Material"};
    for (int i = 0; i < count; ++i)
        all[i % all.size()]->addProperty(names[i / all.size()], number(i % 2 ? "Part " : "", i % 2 ? i : i % 5000),
            u"Construction", u"string", i % 3 ? QVXString() : QVXString(u"mm"));
    return content;
}

QVXContent& library()
{
    static const std::unique_ptr<QVXContent> content = build(propertyCount);
    return *content;
}
const std::string& document()
{
    static const std::string text = written<Text>(library(), contentFormat).bytes;
    return text;
}

struct FullManifest : QVXManifest {
    FullManifest() : QVXManifest(QVXString(u"M"))
    {
        provideInterface(new QVXInterface(u"Folio", {}, u"I"));
        for (int i = 0; i < propertyCount; ++i)
            addProperty(number("Property ", i), number("", i % 1000), u"General", {}, {});
    }
};
// Deleted as soon as only its document is needed. With too many properties in memory, some would be moved to disk.
std::unique_ptr<FullManifest> madeManifest;
QVXManifest& manifest()
{
    if (!madeManifest) madeManifest = std::make_unique<FullManifest>();
    return *madeManifest;
}
const std::string& manifestDocument()
{
    static const std::string text = written<Text>(manifest(), manifestFormat).bytes;
    return text;
}

// An event from Expat. With these events, libxml2 can write the same document again.
struct Event {
    std::string name; // empty where an element ends
    std::vector<std::string> attributes;
};

std::vector<Event> eventsOf(const std::string& text)
{
    std::vector<Event> events;
    const XML_Parser parser = XML_ParserCreate(nullptr);
    XML_SetUserData(parser, &events);
    XML_SetElementHandler(
        parser,
        [](void* events, const char* name, const char** attributes) {
            Event& event = static_cast<std::vector<Event>*>(events)->emplace_back(Event{name, {}});
            for (; *attributes; ++attributes)
                event.attributes.emplace_back(*attributes);
        },
        [](void* events, const char*) { static_cast<std::vector<Event>*>(events)->emplace_back(); });
    XML_Parse(parser, text.data(), static_cast<int>(text.size()), true);
    XML_ParserFree(parser);
    return events;
}

std::uint64_t writeWithLibxml(const std::vector<Event>& events)
{
    Sink sink;
    const auto take = [](void* sink, const char* data, int bytes) {
        return static_cast<int>(static_cast<Sink*>(sink)->write(data, bytes));
    };
    const xmlTextWriterPtr xml = xmlNewTextWriter(xmlOutputBufferCreateIO(take, nullptr, &sink, nullptr));
    const auto text = [](const std::string& t) { return reinterpret_cast<const xmlChar*>(t.c_str()); };
    for (const Event& event : events) {
        if (event.name.empty()) {
            xmlTextWriterEndElement(xml);
            continue;
        }
        xmlTextWriterStartElement(xml, text(event.name));
        for (std::size_t i = 0; i < event.attributes.size(); i += 2)
            xmlTextWriterWriteAttribute(xml, text(event.attributes[i]), text(event.attributes[i + 1]));
    }
    xmlFreeTextWriter(xml);
    return sink.sum;
}

// Parses the text in blocks, like our parser, which reads from a stream. Returns 1 if the document is complete.
std::uint64_t readWithExpat(const std::string& text)
{
    const XML_Parser parser = XML_ParserCreate(nullptr);
    XML_SetElementHandler(
        parser, [](void*, const char*, const char**) {}, [](void*, const char*) {});
    XML_SetCharacterDataHandler(parser, [](void*, const char*, int) {});
    bool whole = true;
    for (std::size_t at = 0; at < text.size(); at += 16384)
        whole &= XML_Parse(parser, text.data() + at, static_cast<int>(std::min<std::size_t>(16384, text.size() - at)),
                     at + 16384 >= text.size()) == XML_STATUS_OK;
    XML_ParserFree(parser);
    return whole;
}

struct Package : QVXPackageReader {
    Package() : QVXPackageReader(QVXFile(QVXString()), {}) {}
    QVXInputStream* extract(const QVXString&, bool) override
    {
        return new QVXBufferInputStream(document().data(), document().size());
    }
};

std::unique_ptr<QVXContent> load()
{
    static Package package;
    auto content = std::make_unique<QVXContent>(&package, u"library");
    content->load(nullptr, QVXContentReader::allParts);
    return content;
}

std::uint64_t mergeTwice(QVXContent& from)
{
    static QVXContentManager manager;
    QVXContent merged(&manager, u"merged");
    merged.mergeContent(from, true);
    merged.mergeContent(from, true);
    return merged.all<QVXObject>().size();
}

double megabytes()
{
    const auto info = mallinfo2();
    return (info.uordblks + info.hblkhd) / 1e6;
}

const bench::Row writingMany("write a million properties of one container", "libxml2's xmlTextWriter", 1.2, [] {
    static const std::vector<Event> events = eventsOf(manifestDocument());
    return bench::Pair{
        [] { return written<Sink>(manifest(), manifestFormat).sum; }, [] { return writeWithLibxml(events); }};
});

const bench::Row readingMany("read a million properties of one container", "Expat, empty handlers", 3, [] {
    manifestDocument();
    madeManifest.reset();
    return bench::Pair{[] {
                           static Package package;
                           QVXManifest copy(&package);
                           QVXBufferInputStream stream(manifestDocument().data(), manifestDocument().size());
                           parseXMLStream(static_cast<QVXManifestReader&>(copy), stream);
                           return std::uint64_t(copy.findProperty(u"Property 999999", u"General") != nullptr);
                       },
        [] { return readWithExpat(manifestDocument()); }};
});

const bench::Row writing("write a library with a million properties", "libxml2's xmlTextWriter", 1.2, [] {
    static const std::vector<Event> events = eventsOf(document());
    return bench::Pair{
        [] { return written<Sink>(library(), contentFormat).sum; }, [] { return writeWithLibxml(events); }};
});

const bench::Row reading("read it, with all objects linked", "Expat, empty handlers", 3, [] {
    document();
    return bench::Pair{[] { return std::uint64_t(load()->all<QVXObject>().size() == objectCount); },
        [] { return readWithExpat(document()); }};
});

const bench::Row merging("merge it twice into another library", "reading it", 2, [] {
    return bench::Pair{[] { return mergeTwice(library()); }, [] { return load()->all<QVXObject>().size(); }};
});

// Ten small libraries have as many elements as the large one, so the ratio shows whether the time grows faster than the
// size.
const bench::Row growing("build and merge it", "ten of a tenth of its size", 1.5, [] {
    return bench::Pair{[] { return mergeTwice(*build(propertyCount)); },
        [] {
            std::uint64_t objects = 0;
            for (int i = 0; i < 10; ++i)
                objects += mergeTwice(*build(propertyCount / 10));
            return objects;
        }};
});

const bench::ValueRow memory("memory of the library when read", "MB", "its document", 4, [] {
    document();
    const double before = megabytes();
    const auto content = load();
    return bench::Values{megabytes() - before, document().size() / 1e6};
});

}
