#include "PublishFixture.h"
#include "publish/base/Scope.h"
#include "publish/publish.h"

// Replaces the dialogs by functions that record what the commands pass to them.
class OpenDialogs : public PublishFixture {
protected:
    // The contents of the last dialog. A drawing with a temporary copy is marked with *, or with ? if the copy is
    // missing. For each sheet, "file" or "copy" tells what will be published.
    static inline ZqString shown;
    static inline bool confirms; // whether the user confirms the options dialog

    static ZqString nameOf(ZqText path) { return ZqString(path.substr(path.rfind(u'/') + 1)); }

    OpenDialogs()
    {
        shown.clear();
        confirms = true;
        const auto show = [](ZqApHostDialogParams* params) {
            const auto& dialog = *zqrxCast<ZqApPublishDialogParams>(params);
            shown = nameOf(dialog.dsdPath);
            if (dialog.dirtyKrtHelper)
                for (const auto& [original, copy] : dialog.dirtyKrtHelper->drawings)
                    shown += nameOf(original) + (copy.empty() ? u" " : exists(zqNativePath(copy)) ? u"* " : u"? ");
            if (dialog.dsdData)
                for (const ZqPlDSDEntry& entry : dialog.dsdData->entries)
                    shown += entry.title + u' ' + (entry.krtName == entry.orgSheetPath ? u"file " : u"copy ");
            for (const ZqString& name : dialog.npsArray)
                shown += name + u' ';
            shown += dialog.optsBtnText;
            EXPECT_EQ(publish::intVariable(u"PLQUIET"), 1) << "The host must not ask questions during the dialog";
            return zqOk;
        };
        zqapRegisterDialog(publish::publishDialog, show);
        zqapRegisterDialog(publish::plusPublishDialog, show);
        zqapRegisterDialog(publish::publishSelectedLayoutsDialog, show);
        zqapRegisterDialog(publish::publishFromApiDialog, show);
        zqapRegisterDialog(publish::publishOptionsDialog, [](ZqApHostDialogParams* params) {
            auto& dialog = *zqrxCast<ZqApHostDialogPublishOptsParams>(params);
            if (dialog.plotConfig) dialog.plotConfig->lineMerge = true;
            dialog.returnCode = confirms;
            return zqOk;
        });
        for (const char* name : {"plan.krt", "site.krt"}) {
            writeFile(folder / name, R"(<drawing version="1">
                <layout name="Ground" tab="1" media="A4" selected="yes" current="yes"/>
                <layout name="Roof" tab="2" media="A4"/>
            </drawing>)");
            zqDocManagerPtr()->appContextOpenDocument(path(name));
        }
    }

    static void change() { zqdbHostApplicationServices()->workingDatabase()->dbmod = 1; }
};

TEST_F(OpenDialogs, publishShowsTheOpenDrawings)
{
    change();
    run({u"PUBLISH"});
    EXPECT_EQ(shown, u"plan.krt site.krt* ");
    zqedSetVar(u"PUBLISHALLSHEETS", 0);
    run({u"PUBLISH"});
    EXPECT_EQ(shown, u"site.krt* ");
}

TEST_F(OpenDialogs, plusPublishRemembersTheList)
{
    writeFile(folder / "house.dsd", "[Target]\n");
    run({u"+PUBLISH", path("house.dsd")});
    EXPECT_EQ(shown, u"house.dsd");
    shown.clear();

    static bool otherHelpWasCalled;
    otherHelpWasCalled = false;
    const auto otherHelp = [](const ZqWinMsg&) {
        otherHelpWasCalled = true;
        return 0;
    };
    zqedRegisterFilterWinMsg(otherHelp);
    run({u"+PUBLISH", u"?", u""});
    zqedRemoveFilterWinMsg(otherHelp);
    EXPECT_EQ(shown, u"house.dsd");
    EXPECT_FALSE(otherHelpWasCalled) << "The help key must show only the help of this command";
    EXPECT_NE(printed.find("Any text"), printed.npos);
}

TEST_F(OpenDialogs, selectedLayoutsAreTakenFromTheCopyOfAChangedDrawing)
{
    ZqPlPublishSelectedLayouts(false);
    EXPECT_EQ(shown, u"site-Ground file ");
    change();
    ZqPlPublishSelectedLayouts(false);
    EXPECT_EQ(shown, u"site.krt* site-Ground copy ");

    ZqLayoutManager& layouts = *zqdbHostApplicationServices()->layoutManager();
    layouts.setCurrentLayout(u"Roof");
    zqdbOpen<ZqDbLayout>(layouts.findLayoutNamed(u"Ground"), zqForWrite)->tabSelected = false;
    ZqPlPublishSelectedLayouts(false);
    EXPECT_EQ(shown, u"site.krt* site-Roof copy "); // no layout is selected, so the current one is published
}

TEST_F(OpenDialogs, doNotOpenWhenAChangedDrawingCannotBeCopied)
{
    shown = u"no dialog";
    change();
    failAt(1, "saveAs");
    ZqPlPublishSelectedLayouts(false);
    failAt(1, "saveAs");
    run({u"PUBLISH"});
    EXPECT_EQ(shown, u"no dialog");
    EXPECT_TRUE(host::commands().failed);
}

TEST_F(OpenDialogs, showTheListOfAnotherModule)
{
    ZqPlDSDData list;
    list.entries.emplace_back().title = u"Theirs";
    ZqPlPublishDialog(list, nullptr, {u"A3", u"A4"}, {u"", u""}, u"", u"More");
    EXPECT_EQ(shown, u"Theirs file A3 A4 More");
}

TEST_F(OpenDialogs, saveAnEditedDeviceWithTheList)
{
    const auto device = zqplPlotConfigManagerPtr()->config(u"PostScript.kpc");
    for (const bool confirmed : {false, true}) {
        ZqPlDSDData list;
        ZqPlPlotConfig* config = device.get();
        confirms = confirmed;
        ZqPlFolioOptionsDialog(&list, &config, u"Options");
        EXPECT_EQ(list.tempQVXKPCPath.empty(), !confirmed);
        if (!confirmed) continue;
        EXPECT_TRUE(zqplPlotConfigManagerPtr()->load(list.tempQVXKPCPath)->lineMerge);
    }
}
