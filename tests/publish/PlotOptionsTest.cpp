#include "publish/job/PlotOptions.h"
#include "PublishFixture.h"
#include "qvxcore/Utf.h"

class PlotOptions : public PublishFixture {
protected:
    ZqDbPtr<ZqDbLayout> layout(const std::string& attributes, const std::string& contents = "")
    {
        writeFile(folder / "plan.krt",
            "<drawing version=\"1\"><layout name=\"Sheet\" tab=\"1\" media=\"A4\" plot=\"layout\" " + attributes + ">" +
                contents + "</layout></drawing>");
        drawing = std::make_unique<ZqDbDatabase>();
        EXPECT_EQ(drawing->readKrtFile(path("plan.krt")), zqOk);
        return zqdbOpen<ZqDbLayout>(zqdbOpen<ZqDbDictionary>(drawing->layoutDictionary)->at(u"Sheet"));
    }

    std::unique_ptr<ZqDbDatabase> drawing;
};

TEST_F(PlotOptions, resolutionDependsOnThePrecisionOfTheList)
{
    ZqPlDSDData list;
    list.precisionEntries = {{u"Survey", u"MM", 0.5, 100, 300, 1200, false}, {u"None", u"mm", 0, 0, 0, 0, false}};
    const std::string viewport = R"(<viewport at="50 50" size="50 50" target="0 0" scale="1:1"/>)";
    const std::string viewports = R"(<viewport at="50 50" size="50 50" target="0 0" scale="1:2"/>
        <viewport at="50 50" size="50 50" target="0 0" scale="1:4"/>)";
    const struct {
        ZqText precision;
        std::string scale, contents;
        int vector, color;
        int unit = zqInches; // of the drawing
    } cases[] = {
        {u"for architecture", "1:1", viewport, 813, 200},   // 25.4 * 2 / 0.0625
        {u"For Architecture", "1:1", viewports, 3251, 200}, // the second one reduces by 4
        {u"Survey", "1:1", viewport, 2581, 300},
        {u"Survey", "10:1", viewport, 1200, 300}, // never less than the resolution of images
        {u"For Manufacturing", "1:100", viewport, 40000, 200},
        {u"For Architecture", "1:10", "", 8128, 200}, // drawn on the sheet itself
        {u"For Architecture", "1:50", viewport, 1600, 200,
            zqMillimetres}, // a sixteenth of an inch is 1.5875 millimetres
        {u"For Architecture", "1:50", viewport, 40000, 200, zqMetres},
        {u"None", "1:1", viewport, 150, 0}, // a precision of 0 has no effect
        {u"Unknown", "1:1", viewport, 150, 0},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(QVXCore::toUtf8(expected.precision) + ", scale " + expected.scale + ", unit " +
            std::to_string(expected.unit));
        list.currentPrecision = expected.precision;
        const auto sheet = layout("scale=\"" + expected.scale + "\"", expected.contents);
        const auto found = publish::resolutionsFor(list, sheet.get(), expected.unit);
        EXPECT_EQ(found.vector, expected.vector);
        EXPECT_EQ(found.color, expected.color);
    }
    EXPECT_EQ(publish::resolutionsFor(list, nullptr, zqInches).vector, 150);
}

TEST_F(PlotOptions, areRestoredAfterTheSheet)
{
    const std::shared_ptr<ZqPlPlotConfig> config = zqplPlotConfigManagerPtr()->config(u"KRT To PDF.kpc");
    const ZqPlPlotConfig before = *config;
    {
        publish::PlotOptionOverrides overrides(config);
        EXPECT_EQ(overrides.setVectorResolution(1200), zqOk);
        EXPECT_EQ(overrides.setVectorResolution(2400), zqOk);
        EXPECT_EQ(overrides.setOption(u"Include_Layer", true), zqOk);
        EXPECT_EQ(overrides.setOption(u"Unknown", 1), zqMissingPart);
        EXPECT_EQ(overrides.setViewNewFile(true), zqOk);
        overrides.setLineMerge(true);
        EXPECT_EQ(config->resolution[1], 2400);
        EXPECT_EQ(*config->option(u"View_New_File"), ZqPlOption(true));
        EXPECT_TRUE(config->lineMerge);
    }
    EXPECT_EQ(config->options, before.options);
    EXPECT_EQ(config->resolution[1], before.resolution[1]);
    EXPECT_EQ(config->lineMerge, before.lineMerge);
}
