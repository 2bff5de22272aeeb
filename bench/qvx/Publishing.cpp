// Writes many small segments and reads them back, compared with the stream toolkit alone. Does the same with
// properties, which are not stored in the stream, and with whole packages.
#include "bench/Bench.h"
#include "qvx/package/Content.h"
#include "qvx/package/reader/PackageReader.h"
#include "qvx/publisher/Model.h"
#include "qvx/publisher/PackagePublishers.h"
#include "tests/TempFolder.h"

#include <cstdlib>
#include <string>

using namespace QVXCore;
using namespace QVXToolkit;

namespace {

constexpr int segments = 100'000;
constexpr std::size_t areaSize = Q3DStreamWriter::defaultAreaSize;

void fill(TK_Shell& shell)
{
    static const float points[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0, 0, 0, 1, 1, 0, 1, 1, 1, 1, 0, 1, 1};
    static const std::int32_t faces[] = {
        4, 0, 3, 2, 1, 4, 4, 5, 6, 7, 4, 0, 1, 5, 4, 4, 1, 2, 6, 5, 4, 2, 3, 7, 6, 4, 3, 0, 4, 7};
    if (shell.set_points(8, points) != TK_Ok || shell.set_faces(30, faces) != TK_Ok) std::abort();
}

// Reads a whole stream. Returns the number of its opcodes plus the number of faces in all shells.
std::uint64_t readBack(const std::function<std::size_t(char*, std::size_t)>& next)
{
    BStreamFileToolkit tk;
    char area[areaSize];
    std::uint64_t sum = 0;
    const TK_Status status = q3dtk::read_stream(
        tk,
        [&] {
            const std::size_t n = next(area, sizeof area);
            return n > 0 ? tk.give_input(area, n) : TK_Fail;
        },
        [&](BBaseOpcodeHandler& handler) {
            if (handler.opcode() == 'S') sum += std::uint64_t(static_cast<TK_Shell&>(handler).face_count());
            return TK_Ok;
        });
    return status == TK_Finished ? sum + std::uint64_t(tk.opcodes()) : 0;
}

std::uint64_t readBack(QVXInputStream* stream) // takes ownership
{
    const std::unique_ptr<QVXInputStream> owned(stream);
    return readBack([&](char* to, std::size_t n) { return std::size_t(stream->read(to, n)); });
}

void write(QVXModel& model, int count, bool withProperties)
{
    for (int i = 0; i < count; ++i) {
        QVXOpenSegment segment(model.openSegment(), u"Box");
        if (withProperties) {
            segment.addProperty(u"Number", std::to_string(i).c_str(), {}, {}, {});
            segment.addProperty(u"Colour", u"red", u"Look", {}, {});
            segment.addProperty(u"Width", u"1", u"Size", u"double", u"m");
        }
        TK_Shell& shell = segment.getShellHandler(false, true);
        fill(shell);
        shell.serialize(0);
    }
    model.close();
}

std::uint64_t throughModel(bool withProperties)
{
    QVXModel model(u"Boxes", {}, {}, {}, {});
    model.open(nullptr, 0, 1);
    write(model, segments, withProperties);
    return readBack(model.getInputStream());
}

// Writes a package and reads it back. Returns the number of objects that have their properties, or 0 if the stream is
// damaged.
std::uint64_t throughPackage(int count)
{
    const TempFolder folder;
    const QVXFile file((folder / "boxes").c_str());
    {
        QVX6PackagePublisher publisher(file, {}, {}, {}, {}, {}, {});
        QVXModel model(u"Boxes", {}, {}, {}, {});
        model.open(publisher.getContent(), 0, 0);
        write(model, count, true);
        model.publish(publisher);
        publisher.publish();
    }
    QVXPackageReader reader(file, {});
    QVXSection& section = *reader.getManifest()->sections().front();
    section.readDescriptor(nullptr);
    auto instances = section.findResourcesByRole(u"content definition");
    QVXContent* const content = section.getContentDefinition(instances.get(), nullptr, true);
    std::uint64_t found = 0;
    for (const QVXInstance* const instance : content->all<QVXInstance>().sorted())
        found += instance->renderable->findProperty(u"Width", u"Size") != nullptr;
    auto graphics = section.findResourcesByRole(u"3d streaming graphics");
    return readBack(graphics.get()->getInputStream()) ? found : 0;
}

std::uint64_t throughToolkit()
{
    BStreamFileToolkit tk;
    tk.write_options = BStreamFileToolkit::full_points | BStreamFileToolkit::no_instancing |
        BStreamFileToolkit::code_connectivity | BStreamFileToolkit::no_strips | BStreamFileToolkit::full_parameters;
    char area[areaSize];
    tk.give_output(area, sizeof area);
    std::string stream;
    const std::function<TK_Status()> full = [&] {
        stream.append(area, tk.produced());
        tk.give_output(area, sizeof area);
        return TK_Ok;
    };
    const auto put = [&](BBaseOpcodeHandler& handler, std::int64_t key = 0) {
        if (q3dtk::write_opcode(tk, handler, full, key) != TK_Ok) std::abort();
        handler.Reset();
    };
    TK_Header header;
    put(header);
    TK_Comment format("Q3D V01.00");
    put(format);
    TK_File_Info info;
    put(info);
    put(tk.handler('Z'));
    auto& open = static_cast<TK_Open_Segment&>(tk.handler('('));
    auto& options = static_cast<TK_User_Options&>(tk.handler('U'));
    auto& shell = static_cast<TK_Shell&>(tk.handler('S'));
    for (int i = 1; i <= segments; ++i) {
        if (!open.set_segment(std::to_string(i).c_str()) || !options.set_options("node")) std::abort();
        put(open, i);
        put(options);
        shell.suboptions = TK_Shell::from_model | TK_Shell::edgebreaker;
        fill(shell);
        put(shell);
        put(tk.handler(')'));
    }
    put(tk.handler('z'));
    put(tk.handler(0));
    if (q3dtk::finish_writing(tk, full) != TK_Ok) std::abort();
    std::size_t at = 0;
    return readBack([&](char* to, std::size_t n) {
        const std::size_t copied = stream.copy(to, n, at);
        at += copied;
        return copied;
    });
}

// Also stores the properties in the simplest possible way: as structs that are found by category and name.
std::uint64_t throughToolkitAndStructs()
{
    struct Property {
        std::u16string name, value, category, type, units;
    };
    std::vector<std::vector<Property>> objects(segments);
    for (int i = 0; i < segments; ++i) {
        const auto add = [&](Property property) {
            const auto isSame = [&](const Property& p) {
                return p.name == property.name && p.category == property.category;
            };
            std::erase_if(objects[i], isSame);
            objects[i].push_back(std::move(property));
        };
        const std::string number = std::to_string(i);
        add({u"Number", {number.begin(), number.end()}, {}, {}, {}});
        add({u"Colour", u"red", u"Look", {}, {}});
        add({u"Width", u"1", u"Size", u"double", u"m"});
    }
    return throughToolkit();
}

const bench::Row plain("publish 100,000 segments", "the stream toolkit alone", 1.5, [] {
    return bench::Pair{[] { return throughModel(false); }, throughToolkit};
});
const bench::Row described("publish 100,000 segments with 3 properties each", "the toolkit, and structs", 2, [] {
    return bench::Pair{[] { return throughModel(true); }, throughToolkitAndStructs};
});
const bench::Row packed("publish and read a package of 100,000 such objects", "ten of a tenth of its size", 1.5, [] {
    return bench::Pair{[] { return throughPackage(segments); },
        [] {
            std::uint64_t objects = 0;
            for (int i = 0; i < 10; ++i)
                objects += throughPackage(segments / 10);
            return objects;
        }};
});

}
