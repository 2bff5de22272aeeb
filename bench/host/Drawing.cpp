#include "bench/Bench.h"
#include "host/api/host.h"
#include "qvxcore/Utf.h"

#include <expat.h>
#include <malloc.h>
#include <unistd.h>

#include <cstdio>
#include <fstream>
#include <memory>

namespace {

constexpr int entityCount = 100'000;

// A town plan, saved by the host: outlines and lines above all, as on most drawings.
class Town {
public:
    Town()
    {
        std::ofstream out(path_);
        out << "<drawing version=\"1\">\n<layer name=\"Houses\"/><layer name=\"Streets\"/><layer name=\"Names\"/>\n"
               "<block name=\"Tree\"><circle at=\"0 0\" radius=\"1.5\"/></block>\n<layout name=\"Model\">\n";
        for (int i = 0; i < entityCount; ++i) {
            const double x = i % 317 * 12.35, y = i / 317 * 9.875;
            const auto at = [&](double dx, double dy) { out << x + dx << ' ' << y + dy << ' '; };
            switch (i % 10) {
            case 0:
                out << "<text layer=\"Names\" at=\"" << x << ' ' << y << "\" height=\"2.5\">No. " << i << "</text>\n";
                break;
            case 1:
                out << "<circle at=\"" << x << ' ' << y << "\" radius=\"0.75\"/>\n";
                break;
            case 2:
                out << "<insert block=\"Tree\" at=\"" << x << ' ' << y << "\" rotation=\"" << i % 360 << "\"/>\n";
                break;
            case 3:
            case 4:
            case 5:
                out << "<polyline layer=\"Houses\" points=\"";
                at(0, 0), at(8.25, 0), at(8.25, 6.5), at(3, 6.5), at(0, 5);
                out << "\" closed=\"yes\"/>\n";
                break;
            default:
                out << "<line layer=\"Streets\" from=\"" << x << ' ' << y << "\" to=\"" << x + 9.5 << ' ' << y + 4.75
                    << "\"/>\n";
            }
        }
        out << "</layout></drawing>\n";
        out.close();
        read()->saveAs(QVXCore::toUtf16(path_));
    }
    ~Town() { std::remove(path_.c_str()); }
    Town(const Town&) = delete;
    Town& operator=(const Town&) = delete;

    const std::string& path() const { return path_; }

    std::unique_ptr<ZqDbDatabase> read() const
    {
        auto drawing = std::make_unique<ZqDbDatabase>();
        drawing->readKrtFile(QVXCore::toUtf16(path_));
        return drawing;
    }

private:
    const std::string path_ = std::filesystem::temp_directory_path() / ("town-" + std::to_string(getpid()) + ".krt");
};

const Town& town()
{
    static const Town made;
    return made;
}

uint64_t countEntities(const ZqDbDatabase& drawing)
{
    return zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace)->entities.size();
}

uint64_t parseOnly(const std::string& path)
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(XML_ParserCreate(nullptr), XML_ParserFree);
    XML_SetElementHandler(
        parser.get(), [](void*, const char*, const char**) {}, [](void*, const char*) {});
    XML_SetCharacterDataHandler(parser.get(), [](void*, const char*, int) {});
    for (size_t got = 1; got > 0;) {
        constexpr int chunk = 1 << 16;
        got = std::fread(XML_GetBuffer(parser.get(), chunk), 1, chunk, file.get());
        if (XML_ParseBuffer(parser.get(), int(got), got == 0) != XML_STATUS_OK) return 0;
    }
    return entityCount;
}

const bench::Row reading("read a drawing of 100,000 entities", "Expat, empty handlers", 3, [] {
    return bench::Pair{[] { return countEntities(*town().read()); }, [] { return parseOnly(town().path()); }};
});

const bench::SizeRow memory("memory for each entity of it", "B", "its text in the file", 3, [] {
    const size_t before = mallinfo2().uordblks;
    const auto drawing = town().read();
    const double ours = double(mallinfo2().uordblks - before) / entityCount;
    return bench::Sizes{ours, double(std::filesystem::file_size(town().path())) / entityCount};
});

}
