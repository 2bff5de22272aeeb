#include "PublishFixture.h"
#include "publish/list/LayoutEntries.h"
#include "publish/options/PageSetupOverrideManager.h"

namespace {

constexpr std::string_view drawing = R"(<drawing version="1">
  <pagesetup name="Sheet" config="KRT To PDF.kpc" media="A3" plot="layout" scale="1:1"/>
  <layout name="Model" model="yes" tab="0" media="A4" plot="extents" scale="fit"/>
  <layout name="Second" tab="2" selected="yes" pagesetup="Sheet" media="A4"/>
  <layout name="First" tab="1" selected="yes" current="yes" pagesetup="Sheet"/>
  <layout name="Also second" tab="2" media="A4" plot="layout" scale="1:1"/>
  <layout name="Far" tab="99" media="A4" plot="layout" scale="1:1"/>
  <layout name="New" tab="3"><line from="0 0" to="9 9"/></layout>
</drawing>)";

}

class Layouts : public PublishFixture {
protected:
    Layouts()
    {
        writeFile(folder / "plan.krt", drawing);
        zqDocManagerPtr()->appContextOpenDocument(path("plan.krt"));
    }

    ZqPlPageSetupOverrideManager& manager = *zqplPageSetupOverrideManagerPtr();
};

TEST_F(Layouts, becomeEntriesInTheOrderOfTheirTabs)
{
    using namespace publish;
    const struct {
        int flags;
        ZqString layouts;
    } cases[] = {
        {modelLayout | paperLayouts, u"Model First Second Also second Far "},
        {modelLayout | paperLayouts | uninitializedToo, u"Model First Second Also second New Far "},
        {paperLayouts | selectedTabsOnly, u"First Second "},
        {modelLayout | paperLayouts | currentLayoutOnly, u"First "},
        {modelLayout, u"Model "},
    };
    for (const auto& expected : cases) {
        ZqArray<ZqPlDSDEntry> entries;
        buildLayoutEntries(*zqdbHostApplicationServices()->workingDatabase(), entries, expected.flags);
        ZqString layouts;
        for (const ZqPlDSDEntry& entry : entries)
            layouts += entry.layout + u' ';
        EXPECT_EQ(layouts, expected.layouts) << "flags " << expected.flags;
    }

    ZqArray<ZqPlDSDEntry> entries;
    buildLayoutEntries(*zqdbHostApplicationServices()->workingDatabase(), entries, paperLayouts | selectedTabsOnly);
    EXPECT_EQ(entries[0].title, u"plan-First");
    EXPECT_EQ(entries[0].NPS, u"Sheet");
    EXPECT_EQ(entries[0].setupType, ZqPlDSDEntry::ofDrawing);
    EXPECT_EQ(entries[1].NPS, u""); // the layout's paper differs from the page setup
    EXPECT_EQ(entries[1].setupType, ZqPlDSDEntry::ofLayout);
    const ZqString original = entries[0].krtName;
    setEntriesForTempDrawing(entries, original, u"/tmp/plan.krt");
    EXPECT_EQ(entries[1].krtName, u"/tmp/plan.krt");
    EXPECT_EQ(entries[1].orgSheetPath, original);

    reportLayoutsWithoutPaper(*zqdbHostApplicationServices()->workingDatabase());
    EXPECT_TRUE(printed.ends_with("Left out, because no paper is set: New\n")) << printed;
    EXPECT_TRUE(host::commands().isResultIncomplete);
}

TEST_F(Layouts, saveTheirExportSettingsInTheDrawing)
{
    const auto first = manager.getOverrideSettings();
    ASSERT_TRUE(first);
    EXPECT_EQ(first->canonicalMediaName, u"A3");
    EXPECT_FALSE(manager.getExportPlotSettings());
    first->canonicalMediaName = u"A2";
    ASSERT_TRUE(manager.saveOverrideSettings(*first));
    EXPECT_EQ(manager.getOverrideSettings()->canonicalMediaName, u"A2");

    EXPECT_FALSE(manager.getExportPlotSettings()); // not used before it is switched on
    ASSERT_TRUE(manager.setPageSetupOverride(true));
    EXPECT_EQ(manager.getExportPlotSettings()->canonicalMediaName, u"A2");

    ASSERT_EQ(zqdbHostApplicationServices()->workingDatabase()->saveAs(path("copy.krt")), zqOk);
    EXPECT_NE(readFile(folder / "copy.krt").find("ZqPublish_PlotSettingsOverride"), std::string::npos);

    zqdbHostApplicationServices()->layoutManager()->setCurrentLayout(u"New"); // without a paper
    EXPECT_EQ(manager.getOverrideSettings()->canonicalMediaName, u"ANSI_A_(8.50_x_11.00_Inches)");
}

TEST_F(Layouts, exportAreasDependOnModelOrPaperSpace)
{
    using namespace publish;
    EXPECT_EQ(manager.getModelSpaceExportArea(), layoutArea);
    EXPECT_TRUE(manager.setModelSpaceExportArea(layoutArea));
    EXPECT_FALSE(manager.setModelSpaceExportArea(windowArea));
    EXPECT_TRUE(manager.setPaperSpaceExportArea(allLayouts));
    EXPECT_EQ(manager.getPaperSpaceExportArea(), allLayouts);

    zqdbHostApplicationServices()->layoutManager()->setCurrentLayout(u"Model");
    EXPECT_EQ(manager.getPaperSpaceExportArea(), displayArea);
    EXPECT_FALSE(manager.setPaperSpaceExportArea(allLayouts));
    for (const int area : {displayArea, extentsArea, windowArea}) {
        EXPECT_TRUE(manager.setModelSpaceExportArea(area));
        EXPECT_EQ(manager.getModelSpaceExportArea(), area);
    }
    EXPECT_FALSE(manager.getExportPlotSettings()); // no window was picked yet
    manager.setModelSpaceExportArea(extentsArea);
    EXPECT_EQ(manager.getExportPlotSettings()->plotType, extentsArea);

    for (const auto format : {ZqPlDSDData::QVX6, ZqPlDSDData::QVXx, ZqPlDSDData::PDF}) {
        EXPECT_TRUE(manager.setExportFormat(format));
        EXPECT_EQ(manager.getExportFormat(), format);
    }
}

TEST_F(Layouts, importPageSetupsFromOtherDrawings)
{
    EXPECT_EQ(manager.importNamedPageSetup(u"sheet")->canonicalMediaName, u"A3");
    const ZqString plan = path("plan.krt");
    EXPECT_EQ(manager.importNamedPageSetup(u"Sheet", plan)->canonicalMediaName, u"A3");
    EXPECT_FALSE(manager.importNamedPageSetup(u"Missing", plan));
    writeFile(folder / "plan.krt", R"(<drawing version="1"><pagesetup name="Missing" media="A5"/></drawing>)");
    EXPECT_EQ(manager.importNamedPageSetup(u"Missing", plan)->canonicalMediaName, u"A5"); // reads the changed file
    EXPECT_FALSE(manager.importNamedPageSetup(u"Sheet", u"/missing.krt"));
}
