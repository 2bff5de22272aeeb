#include "bench/Bench.h"
#include "host/api/host.h"
#include "host/editor/Commands.h"
#include "host/plot/Cairo.h"
#include "host/runtime/Folders.h"
#include "host/runtime/Terminal.h"
#include "qvx/package/Manifest.h"
#include "qvx/package/reader/PackageReader.h"
#include "qvxcore/Utf.h"
#include "tests/TempFolder.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>

#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>

namespace {

namespace fs = std::filesystem;

constexpr int drawingCount = 20, sheetsOfEach = 10;
constexpr const char* layouts[] = {"Site", "Ground floor", "Upper floor", "Section", "Elevations"};

// Publishes copies of the sample house.
class Houses {
public:
    Houses()
    {
        setenv("ZQHOST_HOME", (folder_ / "home").c_str(), 1);
        for (int i = 0; i < drawingCount; ++i)
            fs::copy_file("samples/house.krt", drawing(i), fs::copy_options::overwrite_existing);
        fs::copy_file("samples/site.krt", folder_ / "site.krt", fs::copy_options::overwrite_existing);
        host::terminal().record = &printed_;
        zqrxEntryPoint(1, nullptr);
    }
    ~Houses() { zqrxEntryPoint(2, nullptr); }

    std::uint64_t publish(int drawings, int sheetType = ZqPlDSDData::onePdf)
    {
        std::ofstream list(folder_ / "list.dsd");
        list << "[QVX6Version]\nversion=1\n[Target]\nsheetType=" << sheetType << "\ndestinationName=" << output()
             << '\n';
        for (int i = 0; i < drawings * sheetsOfEach; ++i)
            list << "[QVX6Sheet" << i << "]\nkrtName=" << drawing(i / sheetsOfEach) << "\nlayout=" << layouts[i % 5]
                 << "\ntitle=" << i << '\n';
        list.close();
        run();
        getrusage(RUSAGE_SELF, &usage_); // before counting the pages, which takes memory, too
        return sheetType == ZqPlDSDData::onePdf ? pages() : sections();
    }

    // Returns the milliseconds for each sheet. All sheets share an image, a linked drawing, and a page setup of another
    // drawing.
    double millisecondsPerSheet(int sheets)
    {
        const host::CairoPtr<cairo_surface_t> photo(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 1500, 1000));
        cairo_surface_write_to_png(photo.get(), (folder_ / "photo.png").c_str());
        std::ofstream plan(folder_ / "plan.krt"), list(folder_ / "list.dsd");
        plan << R"(<drawing version="1"><file name="Photo" kind="image" source="photo.png"/>
            <block name="Site" path="site.krt"/>)";
        list << "[QVX6Version]\nversion=1\n[Target]\nsheetType=6\ndestinationName=" << output() << '\n';
        for (int i = 0; i < sheets; ++i) {
            plan << "<layout name=\"" << i << "\" tab=\"" << i + 1 << R"(" media="A3">
                <image file="Photo" at="10 10" u="150 0" v="0 100"/><insert block="Site" at="1000 0" scale="0.001"/></layout>)";
            list << "[QVX6Sheet" << i << "]\nkrtName=plan.krt\nlayout=" << i << "\ntitle=" << i
                 << "\nNPS=A3 sheet\nNPSSourceKRT=" << drawing(0) << '\n';
        }
        plan << "</drawing>";
        plan.close();
        list.close();
        const auto start = std::chrono::steady_clock::now();
        run();
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        return pages() == std::uint64_t(sheets) ? time.count() / sheets : 0;
    }

    std::uint64_t plot()
    {
        std::unique_ptr<ZqPlPlotEngine> engine;
        ZqPlPlotFactory::createPublishEngine(engine);
        engine->beginPlot(nullptr);
        for (int i = 0; i < drawingCount; ++i) {
            ZqDbDatabase house;
            house.readKrtFile(QVXCore::toUtf16(drawing(i)));
            for (int sheet = 0; sheet < sheetsOfEach; ++sheet) {
                ZqPlPlotInfo info;
                info.layout =
                    zqdbOpen<ZqDbDictionary>(house.layoutDictionary)->at(QVXCore::toUtf16(layouts[sheet % 5]));
                info.deviceOverride = zqplPlotConfigManagerPtr()->config(u"KRT To PDF.kpc");
                ZqPlPlotInfoValidator().validate(info);
                *info.validatedConfig->option(u"Include_Layer") = true;
                if (i + sheet == 0) engine->beginDocument(info, u"", 1, true, QVXCore::toUtf16(output()));
                ZqPlPlotPageInfo page;
                engine->beginPage(page, info, i == drawingCount - 1 && sheet == sheetsOfEach - 1);
                engine->beginGenerateGraphics();
                engine->endGenerateGraphics();
                engine->endPage(nullptr);
            }
        }
        engine->endDocument();
        engine->endPlot();
        return pages();
    }

    // Returns the peak memory in KB of a job in a separate process.
    double memory(int drawings, int sheetType = ZqPlDSDData::onePdf)
    {
        host::tempFolder(); // created now, or the child process would create one and leave it behind
        const pid_t child = fork();
        if (child == 0) {
            const bool isWhole = publish(drawings, sheetType) == std::uint64_t(drawings * sheetsOfEach);
            std::ofstream(folder_ / "memory") << (isWhole ? usage_.ru_maxrss : 0);
            _exit(0);
        }
        waitpid(child, nullptr, 0);
        double memory = 0;
        std::ifstream(folder_ / "memory") >> memory;
        return memory;
    }

private:
    void run()
    {
        host::terminal().typed = {u"-PUBLISH", QVXCore::toUtf16(folder_ / "list.dsd")};
        host::commands().stopped = false;
        host::commands().runAll();
    }

    std::string drawing(int i) const { return folder_ / ("house" + std::to_string(i) + ".krt"); }
    std::string output() const { return folder_ / "sheets.pdf"; }

    std::uint64_t pages() const
    {
        QPDF pdf;
        pdf.processFile(output().c_str());
        const std::uint64_t count = pdf.getAllPages().size();
        fs::remove(output());
        return count;
    }

    std::uint64_t sections() const
    {
        const std::string package = folder_ / "sheets.qvxx";
        const std::uint64_t count =
            QVXToolkit::QVXPackageReader(QVXCore::QVXFile(package.c_str()), u"").getManifest()->sections().size();
        fs::remove(package);
        return count;
    }

    const TempFolder folder_;
    std::string printed_;
    rusage usage_{};
};

const bench::ValueRow memory("memory at most for 200 sheets", "MB", "for 100", 1.1, [] {
    Houses houses;
    return bench::Values{houses.memory(drawingCount) / 1024, houses.memory(drawingCount / 2) / 1024};
});

// If PUBLISHHATCH is on, each hatch becomes an object of its own, which stays in memory until the package is written.
bench::Values packageMemory(int marksHatches)
{
    Houses houses;
    zqedSetVar(u"PUBLISHHATCH", marksHatches);
    return {houses.memory(drawingCount, ZqPlDSDData::oneQvxx) / 1024,
        houses.memory(drawingCount / 2, ZqPlDSDData::oneQvxx) / 1024};
}
const bench::ValueRow sheetMemory(
    "memory at most for 200 sheets in a package", "MB", "for 100", 1.1, [] { return packageMemory(0); });
const bench::ValueRow hatchMemory(
    "memory for them with marks at 6,000 hatches", "MB", "for 100", 1.1, [] { return packageMemory(1); });

// Files that several sheets share are read only once.
const bench::ValueRow shared("time for each of 800 sheets that share what they show", "ms", "for one alone", 0.3, [] {
    Houses houses;
    return bench::Values{houses.millisecondsPerSheet(800), houses.millisecondsPerSheet(1)};
});

const bench::Row publishing("publish 200 sheets of 20 drawings", "plot them one by one", 1.05, [] {
    const auto houses = std::make_shared<Houses>();
    return bench::Pair{[houses] { return houses->publish(drawingCount); }, [houses] { return houses->plot(); }};
});

}
