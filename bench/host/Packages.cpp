#include "bench/Bench.h"
#include "bench/Zlib.h"
#include "host/plot/FolioPackages.h"
#include "host/plot/PageMarkup.h"
#include "host/plot/Sheet.h"
#include "host/plot/Thumbnail.h"
#include "qvxcore/Utf.h"
#include "tests/TempFolder.h"

#include <algorithm>
#include <chrono>

namespace {

constexpr int sheetCount = 200;

std::vector<host::DisplayList> sheetsOfTheHouse()
{
    ZqDbDatabase house;
    house.readKrtFile(u"samples/house.krt");
    std::vector<host::DisplayList> pages;
    for (const ZqText layout : {u"Site", u"Ground floor", u"Upper floor", u"Section", u"Elevations"}) {
        ZqPlPlotInfo info;
        info.layout = zqdbOpen<ZqDbDictionary>(house.layoutDictionary)->at(layout);
        info.deviceOverride = zqplPlotConfigManagerPtr()->config(u"QVXx Folio (XPS Compatible).kpc");
        ZqPlPlotInfoValidator().validate(info);
        host::drawSheet(info.layout, *info.validatedSettings, *info.validatedConfig, nullptr, pages.emplace_back());
        pages.back().name = layout;
    }
    return pages;
}

double seconds(const std::function<void()>& work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The time for drawing the sheets is not measured.
const bench::ValueRow packages("write 200 finished sheets into a package", "s", "pack just their parts", 1.5, [] {
    const TempFolder folder;
    setenv("ZQHOST_HOME", (folder / "home").c_str(), 1);
    const std::vector<host::DisplayList> pages = sheetsOfTheHouse();
    std::vector<std::string> parts;
    for (const host::DisplayList& page : pages) {
        const host::PageMarkup markup = createPageMarkup(page, true);
        parts.push_back(markup.text);
        for (const auto& part : markup.parts)
            parts.push_back(part.bytes);
        parts.push_back(thumbnail(page));
    }

    bench::Values best{1e9, 1e9};
    for (int round = 0; round < 3; ++round) {
        host::FolioPackages ours(host::PackageFormat::qvxx);
        auto& package = ours.addPackage(QVXCore::QVXFile((folder / "sheets.qvxx").c_str()), u"", {});
        for (int i = 0; i < sheetCount; ++i)
            ours.addSheet(package, pages[size_t(i) % pages.size()], [] { return false; });
        best.ours = std::min(best.ours, seconds([&] { ours.write({}, {}); }));
        best.yardstick = std::min(best.yardstick, seconds([&] {
            std::ofstream out(folder / "sheets.zip", std::ios::binary);
            for (size_t i = 0; i < sheetCount / pages.size(); ++i)
                for (const std::string& part : parts) {
                    const std::uint32_t sum = bench::sum(part);
                    out << bench::pack(part, 6);
                    out.write(reinterpret_cast<const char*>(&sum), sizeof sum);
                }
        }));
    }
    return best;
});

}
