#include "publish/job/PlotEngine.h"

#include <gtest/gtest.h>

namespace {

// Records each call as a letter: a capital letter begins a stage, and the same small letter ends it. One of the calls
// can fail.
struct Engine : ZqPlPlotEngine {
    Engine(std::string& calls, char failing) : calls(calls), failing(failing) {}

    std::string& calls;
    const char failing;
    ZqStatus stage(char name)
    {
        calls += name;
        return name == failing ? zqFailed : zqOk;
    }

    ZqStatus beginPlot(ZqPlPlotProgress*) override { return stage('P'); }
    ZqStatus endPlot() override { return stage('p'); }
    ZqStatus beginDocument(ZqPlPlotInfo&, ZqText, int, bool, ZqText) override { return stage('D'); }
    ZqStatus endDocument() override { return stage('d'); }
    ZqStatus beginPage(ZqPlPlotPageInfo&, ZqPlPlotInfo&, bool) override { return stage('S'); }
    ZqStatus endPage(int*) override { return stage('s'); }
    ZqStatus beginGenerateGraphics() override { return stage('G'); }
    ZqStatus endGenerateGraphics() override { return stage('g'); }
    void destroy() override { calls += '.'; }
    bool isPreview() const override { return false; }
};

}

TEST(PlotEngine, endsAllOpenStagesWhenOneFails)
{
    const struct {
        char failing;
        const char* calls;
    } cases[] = {{'P', "P."}, {'D', "PDp."}, {'S', "PDSdp."}, {'G', "PDSGsdp."}, {'g', "PDSGgsdp."}, {0, "PDSGgsdp."}};
    for (const auto& [failing, expected] : cases) {
        std::string calls;
        publish::PlotEngine plot;
        plot.engine = std::make_unique<Engine>(calls, failing);
        ZqPlPlotInfo info;
        ZqPlPlotPageInfo page;
        if (plot.beginPlot(nullptr) == zqOk && plot.beginDocument(info, u"a", 1, true, u"/a.pdf") == zqOk &&
            plot.beginPage(page, info, true) == zqOk && plot.beginGenerateGraphics() == zqOk)
            plot.endGenerateGraphics();
        plot.destroy();
        EXPECT_EQ(calls, expected) << "after a failure in " << failing;
        EXPECT_EQ(plot.beginPlot(nullptr), zqMissingPart);
    }
}
