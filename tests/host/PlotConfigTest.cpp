#include "Example.h"
#include "PlotFixture.h"
#include "host/runtime/Folders.h"

class PlotConfig : public PlotFixture {
protected:
    ZqPlPlotConfigManager& configs = *zqplPlotConfigManagerPtr();
};

TEST_F(PlotConfig, canBeFoundByNameAndSaved)
{
    ZqStatus status;
    EXPECT_EQ(configs.config(configs.standardName(10), &status)->defaultExtension, u".pdf");
    EXPECT_EQ(status, zqOk);
    EXPECT_EQ(configs.config(configs.standardName(2))->defaultExtension, u".qvx");
    EXPECT_EQ(configs.config(configs.standardName(8))->defaultExtension, u".qvxx");
    for (const ZqText missing : {u"../home/Mine.kpc", u""}) {
        EXPECT_EQ(configs.config(missing, &status), nullptr);
        EXPECT_EQ(status, zqNoPlotConfig);
    }

    auto config = configs.config(u"postscript.kpc");
    config->lineMerge = true;
    *config->option(u"Hardcopy_Resolution") = 300;
    *config->option(u"Include_Layer") = true;
    *config->option(u"folder") = u"/srv/plotter";
    ASSERT_EQ(configs.save(*config, QVXCore::toUtf16((host::folder() / "Mine.kpc").native())), zqOk);
    const auto copy = configs.config(u"Mine.kpc");
    ASSERT_TRUE(copy) << printed;
    EXPECT_EQ(copy->name, u"Mine.kpc");
    EXPECT_EQ(copy->modelName, u"postscript");
    EXPECT_TRUE(copy->lineMerge);
    EXPECT_EQ(copy->resolution[1], 300);
    EXPECT_EQ(copy->options, config->options);
    EXPECT_FALSE(copy->plotsToFile);
}

TEST_F(PlotConfig, canBeWrittenByHand)
{
    std::string text = "\xEF\xBB\xBF" + example("zqhost.md", "; the plotter"); // some editors add a byte order mark
    text.insert(text.find("300"), " ").insert(text.find("300") + 3, "\t ");
    writeFile(host::folder() / "Hall.kpc", text);
    const auto config = configs.config(u"hall.kpc");
    ASSERT_TRUE(config) << printed;
    EXPECT_EQ(config->modelName, u"postscript");
    EXPECT_EQ(config->deviceName, u"Hall");
    EXPECT_EQ(*config->option(u"folder"), ZqPlOption(u"/srv/plotter"));
    EXPECT_EQ(*config->option(u"Hardcopy_Resolution"), ZqPlOption(300));
}

TEST_F(PlotConfig, standardOnesCanBeReplaced)
{
    const ZqString name = configs.standardName(configs.pdfFiles);
    writeFile(host::folder() / "krt to pdf.kpc", "base=KRT To PDF.kpc\nMonochrome_Raster_Limit=0\n");
    const auto config = configs.config(name);
    ASSERT_TRUE(config) << printed;
    EXPECT_EQ(config->name, name);
    EXPECT_EQ(*config->option(u"Monochrome_Raster_Limit"), ZqPlOption(0));
    EXPECT_EQ(*config->option(u"Raster_Limit"), ZqPlOption(400));

    printed.clear();
    writeFile(host::folder() / "krt to pdf.kpc", "; a plot file with the name of a PDF\nbase=PostScript.kpc\n");
    EXPECT_EQ(configs.config(name), nullptr);
    EXPECT_NE(printed.find(":2: the base must have the same name as this file"), printed.npos) << printed;
    printed.clear();
    EXPECT_EQ(configs.config(name), nullptr);
    EXPECT_EQ(printed, "") << "The same command has reported this before";
}

TEST_F(PlotConfig, errorsAreReportedWithTheirLine)
{
    struct Case {
        const char *text, *reason;
    };
    for (const Case& expected : {Case{"", ":1: this is not a plot configuration"},
             {"folder=/srv", ":1: base=... must come first"}, {"base=Nothing.kpc", ":1: unknown base"},
             {"base=PostScript.kpc\n\n\nHardcopy_Resolution=-5", ":4: a whole number from 1 to 10000 is expected"},
             {"base=KRT To PDF.kpc\nRaster_Limit=0\nHardcopy_Resolution=0",
                 ":3: a whole number from 1 to 10000 is expected"},
             {"base=KRT To PDF.kpc\nInclude_Layer=on", ":2: yes or no is expected"},
             {"base=KRT To PDF.kpc\nInclude_Layers=yes", ":2: unknown option"}}) {
        printed.clear();
        writeFile(host::folder() / "Slip.kpc", expected.text);
        EXPECT_EQ(configs.config(u"Slip.kpc"), nullptr);
        EXPECT_EQ(printed, folder / "home/Slip.kpc" + expected.reason + "\n");
    }
}

TEST_F(PlotConfig, onlyDevicesRejectCustomPaperSizes)
{
    open(R"x(
        <layout name="Known" media="ANSI_B_(17.00_x_11.00_Inches)"/>
        <layout name="Own" paper="500 3000"/>
        <layout name="Unset"/>)x");
    ZqPlPlotInfoValidator validator;
    struct Case {
        ZqText layout, config;
        ZqStatus status;
        unsigned problems;
    };
    for (const Case& expected : {Case{u"Known", u"PostScript.kpc", zqOk, 0}, {u"Own", u"KRT To PDF.kpc", zqOk, 0},
             {u"Own", u"PostScript.kpc", zqNoMatchingPaper, 1}, {u"Unset", u"KRT To PDF.kpc", zqNoMatchingPaper, 16}}) {
        SCOPED_TRACE(QVXCore::toUtf8(expected.layout) + " on " + QVXCore::toUtf8(expected.config));
        ZqPlPlotInfo info;
        info.layout = layout(expected.layout);
        info.deviceOverride = configs.config(expected.config);
        EXPECT_EQ(validator.validate(info), expected.status);
        EXPECT_EQ(validator.customSizeProblems(info), expected.problems);
        EXPECT_EQ(info.validatedConfig != nullptr, expected.status == zqOk);
    }
    ZqPlPlotInfo info;
    info.layout = layout(u"Known");
    EXPECT_EQ(validator.validate(info), zqNoPlotConfig);
}
