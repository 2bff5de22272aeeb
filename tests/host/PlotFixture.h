// Plots drawings step by step, with the calls that a module uses.
#pragma once

#include "HostFixture.h"
#include "PdfPage.h"
#include "qvxcore/Utf.h"

class PlotFixture : public HostFixture {
protected:
    PlotFixture() { EXPECT_EQ(ZqPlPlotFactory::createPublishEngine(engine), zqOk); }

    void open(const std::string& elements)
    {
        writeFile(folder / "plan.krt", "<drawing version=\"1\">" + elements + "</drawing>");
        drawing = std::make_unique<ZqDbDatabase>();
        ASSERT_EQ(drawing->readKrtFile(path("plan.krt")), zqOk) << printed;
    }

    ZqDbObjectId layout(ZqText name) const { return zqdbOpen<ZqDbDictionary>(drawing->layoutDictionary)->at(name); }

    ZqPlPlotInfo validInfo(ZqText name)
    {
        ZqPlPlotInfo info;
        info.layout = layout(name);
        EXPECT_EQ(ZqPlPlotInfoValidator().validate(info), zqOk);
        return info;
    }

    ZqStatus addPage(ZqPlPlotInfo& info)
    {
        ZqPlPlotPageInfo page;
        ZqStatus status = engine->beginPage(page, info, false);
        if (status == zqOk) status = engine->beginGenerateGraphics();
        if (status == zqOk) status = engine->endGenerateGraphics();
        const ZqStatus end = engine->endPage(nullptr);
        return status == zqOk ? end : status;
    }

    // Plots one sheet to a file of its own and returns the path.
    std::string plot(ZqPlPlotInfo info)
    {
        const std::string file = folder / "plot.pdf";
        EXPECT_EQ(engine->beginPlot(progress), zqOk);
        EXPECT_EQ(engine->beginDocument(info, u"plan.krt", 1, true, QVXCore::toUtf16(file)), zqOk);
        EXPECT_EQ(addPage(info), zqOk);
        EXPECT_EQ(engine->endDocument(), zqOk);
        EXPECT_EQ(engine->endPlot(), zqOk);
        return file;
    }
    std::string plot(ZqText layout) { return plot(validInfo(layout)); }

    std::unique_ptr<ZqDbDatabase> drawing;
    std::unique_ptr<ZqPlPlotEngine> engine;
    ZqPlPlotProgress* progress = nullptr;
};
