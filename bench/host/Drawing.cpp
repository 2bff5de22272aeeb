#include "bench/Bench.h"
#include "bench/host/Town.h"

#include <expat.h>
#include <malloc.h>

#include <cstdio>
#include <memory>

namespace {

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

const bench::ValueRow memory("memory for each entity of it", "B", "its text in the file", 3, [] {
    const size_t before = mallinfo2().uordblks;
    const auto drawing = town().read();
    const double ours = double(mallinfo2().uordblks - before) / entityCount;
    return bench::Values{ours, double(std::filesystem::file_size(town().path())) / entityCount};
});

}
