#include "publish/commands/Exports.h"
#include "HouseFixture.h"
#include "export3d/SeenModel.h"
#include "publish/options/PageSetupOverrideManager.h"

class Exports : public HouseFixture {
protected:
    static void show(ZqText layout) { zqdbHostApplicationServices()->layoutManager()->setCurrentLayout(layout); }

    const ZqString target = path("out/export.pdf");
};

TEST_F(Exports, canBeTypedOnTheCommandLine)
{
    const ZqString file = path("out/typed"), whole = file + u".pdf";
    const struct {
        ZqText layout;
        std::initializer_list<ZqText> answers;
        const char* words;
        ZqString paperSpace, modelSpace, pageSetup; // the EXPORT… variables afterwards
    } cases[] = {
        // All cases write the same file.
        {u"Ground", {u"Pdf", u"", u"No", file}, "Kitchen", u"0", u"0", u"0"},
        {u"Ground", {u"", u"All", whole, u"No"}, "Kitchen", u"1", u"0", u"0"},
        {u"Ground", {u"", u"All", file, u"Yes"}, "Kitchen Bedroom", u"1", u"0", u"0"},
        {u"Upper", {u"", u"", u"No", file, u"y"}, "Bedroom", u"0", u"0", u"0"},
        {u"Model", {u"", u"Extents", u"No", file, u"y"}, "Left Right", u"0", u"1", u"0"},
        {u"Model", {u"", u"Window", u"90,-10", u"150,20", u"No", file, u"y"}, "Right", u"0", u"2", u"0"},
        {u"Model", {u"", u"", u"-10,-10", u"50,20", u"Yes", u"A5", u"", u"", file, u"y"}, "Left", u"0", u"2", u"1"},
    };
    for (const auto& expected : cases) {
        show(expected.layout);
        answer({u"-EXPORT"});
        run(expected.answers);
        EXPECT_EQ(words("out/typed.pdf"), expected.words) << printed;
        EXPECT_EQ(variable(u"EXPORTPAPERSPACE"), expected.paperSpace);
        EXPECT_EQ(variable(u"EXPORTMODELSPACE"), expected.modelSpace);
        EXPECT_EQ(variable(u"EXPORTPAGESETUP"), expected.pageSetup);
    }
    const auto size = pageSizes(folder / "out/typed.pdf").front();
    EXPECT_NEAR(size.first, 148, 0.1);
    run({u"-EXPORT", u"", u"Extents", u"No", path("out")}); // a folder without a file name
    EXPECT_EQ(words("out/house-Model.pdf"), "Left Right");
}

TEST_F(Exports, containTheCurrentLayoutAndDoNotChangeTheDrawing)
{
    zqedSetVar(u"BACKGROUNDPLOT", 2);
    for (const auto& [layout, found] : {std::pair(u"Ground", "Kitchen"), std::pair(u"Model", "Left Right")}) {
        show(layout);
        zqedSetVar(u"EXPORTMODELSPACE", 1);
        drawing().dbmod = 0;
        run({u"EXPORTPDF", target});
        EXPECT_EQ(words("out/export.pdf"), found);
        EXPECT_EQ(drawing().dbmod, 0);
    }
    zqedSetVar(u"EXPORTPAGESETUP", 1);
    run({u"EXPORTPDF", target});
    EXPECT_EQ(drawing().dbmod, 0) << "New export settings in the drawing must not count as a change";
    zqedSetVar(u"EXPORTPAGESETUP", 0);
    EXPECT_EQ(variable(u"BACKGROUNDPLOT"), u"2");
    show(u"Ground");
    changeKitchenToWorkshop();
    run({u"EXPORTPDF", target});
    EXPECT_EQ(words("out/export.pdf"), "Workshop");

    // Fields name the drawing, not the copy of it that is published while it has unsaved changes.
    writeFile(folder / "site.krt", R"(<drawing version="1"><layout name="A" tab="1" current="yes" paper="900 90">
        <text at="10 10" height="5" field="path">?</text></layout></drawing>)");
    ASSERT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("site.krt")), zqOk);
    drawing().dbmod = 1;
    run({u"EXPORTPDF", target});
    EXPECT_EQ(words("out/export.pdf"), folder / "site.krt");
}

TEST_F(Exports, modelsContainTheSelectedEntities)
{
    show(u"Model");
    const struct {
        std::initializer_list<ZqText> options;
        std::vector<std::u16string> texts;
    } cases[] = {{{u""}, {u"Left", u"Right"}}, {{u"Yes", u"No", u"", u"", u"2"}, {u"Right"}}};
    for (const auto& [options, texts] : cases) {
        answer({u"3DQVX", path("out/model.qvx")});
        run(options);
        std::vector<std::u16string> found;
        for (const auto& shape : SeenModel(folder / "out/model.qvx").shapes)
            found.push_back(shape.text);
        EXPECT_EQ(found, texts) << printed;
        std::filesystem::remove(folder / "out/model.qvx");
    }
}

TEST_F(Exports, useADefaultPaperForDrawingsWithoutPaper)
{
    writeFile(folder / "new.krt",
        R"(<drawing version="1"><layout name="Model" model="yes"><text at="0 0" height="5">New</text></layout></drawing>)");
    ASSERT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("new.krt")), zqOk);
    const auto saved = [this] {
        EXPECT_EQ(zqdbHostApplicationServices()->workingDatabase()->saveAs(path("saved.krt")), zqOk);
        return readFile(folder / "saved.krt");
    };
    const std::string before = saved();
    run({u"EXPORTPDF", target});
    EXPECT_EQ(words("out/export.pdf"), "New") << printed;
    EXPECT_EQ(saved(), before);
}

TEST_F(Exports, reuseTheSelectedWindow)
{
    show(u"Model");
    const auto windowRight = [] { return zqplPageSetupOverrideManagerPtr()->getOverrideSettings()->window[2]; };
    run({u"-EXPORT", u"", u"Window", u"90,-10"}); // cancelled at the second corner
    run({u"EXPORTPDF", target});
    EXPECT_EQ(words("out/export.pdf"), "Left Right") << printed;
    std::filesystem::remove(folder / "out/export.pdf");
    zqedSetVar(u"EXPORTMODELSPACE", 2); // export a window, although this drawing has none
    run({u"EXPORTPDF", target});
    EXPECT_TRUE(host::commands().failed);
    EXPECT_EQ(words("out/export.pdf"), "");
    run({u"EXPORTSETTINGS", u"Windowselect", u"Cancel"});
    run({u"EXPORTSETTINGS", u"Exportwindow", u"Select", u"90,-10"}); // cancelled at the second corner
    EXPECT_FALSE(PromptWindowSelection(false));
    EXPECT_EQ(windowRight(), 0) << "A cancelled window must not be saved";
    EXPECT_EQ(words("out/export.pdf"), "");

    run({u"EXPORTSETTINGS", u"Windowselect", u"", u"90,-10", u"150,20", u"Export", target});
    EXPECT_EQ(windowRight(), 150);
    EXPECT_EQ(words("out/export.pdf"), "Right");
    std::filesystem::remove(folder / "out/export.pdf");
    run({u"EXPORTSETTINGS", u"Exportwindow", u"Export", target});
    EXPECT_EQ(words("out/export.pdf"), "Right");
}

TEST_F(Exports, canBePreviewedSheetBySheet)
{
    zqedSetVar(u"EXPORTPAPERSPACE", 1);
    run({u"EXPORTSETTINGS", u"Preview", u"Next", u"Previous", u"Next", u"Export", target});
    EXPECT_EQ(words("out/export.pdf"), "Kitchen Bedroom");
    int previews = 0;
    for (size_t at = 0; (at = printed.find("Preview: ", at)) != printed.npos; ++at)
        ++previews;
    EXPECT_EQ(previews, 4);

    EXPECT_FALSE(host::commands().failed);
    failAt(1, "createPlotEngine");
    run({u"EXPORTSETTINGS", u"Preview"});
    EXPECT_TRUE(host::commands().failed);
}

// Another user renames the selected layout. The next command must not export another one instead.
TEST_F(Exports, failOnceIfASelectedLayoutNoLongerExists)
{
    const std::string before = readFile(house);
    std::string renamed = before;
    renamed.replace(renamed.find("Upper"), 5, "Upper floor");
    for (const ZqText command : {u"PLOT", u"EXPORTPDF"}) {
        writeFile(house, before);
        run({u"LAYOUT", u"Upper"});
        writeFile(house, renamed);
        printed.clear();
        run({command, target});
        EXPECT_TRUE(host::commands().failed);
        EXPECT_NE(printed.find(" layout Upper. The current layout is now Ground."), printed.npos) << printed;
        EXPECT_EQ(words("out/export.pdf"), "");
        run({command, target});
        EXPECT_EQ(words("out/export.pdf"), "Kitchen") << printed;
        std::filesystem::remove(folder / "out/export.pdf");
    }

    writeFile(house, before);
    run({u"LAYOUT", u"Upper"});
    writeFile(house, renamed);
    printed.clear();
    run({u"EXPORTSETTINGS", u"PAgesetup"}); // would change the settings of another layout
    EXPECT_NE(printed.find(" layout Upper. The current layout is now Ground."), printed.npos) << printed;
}
