#include "HostFixture.h"
#include "export3d/App.h"
#include "host/AtTerminal.h"
#include "publish/publish.h"

// Loads the publishing module with its dialogs, as the host does for users.
class Dialogs : public HostFixture {
protected:
    Dialogs() { EXPECT_TRUE(zqrxLoadModule(u"libzqpublish.so", true, true)) << printed; }

    // Shows a dialog, types these answers, and returns the dialog's result.
    int show(ZqText dialog, ZqApHostDialogParams& params, std::initializer_list<ZqText> lines)
    {
        printed.clear();
        answer(lines);
        params.returnCode = 0;
        EXPECT_EQ(ZqApHostDialog(publish::dialogModule, dialog).showDialog(&params), zqOk) << printed;
        EXPECT_TRUE(host::terminal().typed.empty()) << printed;
        host::terminal().typed.clear();
        return params.returnCode;
    }

    bool shows(const char* text) const { return printed.find(text) != printed.npos; }

    const AtTerminal person; // without a user, a wrong answer would end the dialog
};

TEST_F(Dialogs, doNotReplaceDialogsOfOtherModules)
{
    struct Exports : IZqApHostDialogQuickPublishOpts {
        ZqStatus showDialog(ZqApHostDialogParams*) override { return zqOk; }
        ZqPlDSDData* dialogDSDData() override { return nullptr; }
    } otherDialog;
    const auto exports = [] { return &ZqApHostDialogQuickPublishOpts::instance(); };
    zqapRegisterDialog(publish::passwordDialog, [](ZqApHostDialogParams* params) {
        params->returnCode = 7;
        return zqOk;
    });
    EXPECT_NE(exports()->dialogDSDData(), nullptr) << "The publishing module must register its own dialog";
    ZqApHostDialogQVXPasswordParams params;
    EXPECT_EQ(show(publish::passwordDialog, params, {}), 7);

    host::end();
    host::terminal().record = &printed;
    ASSERT_TRUE(zqrxLoadModule(u"libzqpublish.so", true, true));
    exports()->setHost(&otherDialog);
    EXPECT_EQ(show(publish::passwordDialog, params, {u"secret"}), 1);
    EXPECT_EQ(exports()->dialogDSDData(), nullptr);
}

TEST_F(Dialogs, passwordsAreTypedTwiceAndNeverShown)
{
    ZqApHostDialogQVXPasswordParams params;
    EXPECT_EQ(show(publish::passwordDialog, params, {u""}), 0);
    EXPECT_EQ(show(publish::passwordDialog, params, {u"secret"}), 1);
    EXPECT_EQ(show(publish::confirmPasswordDialog, params, {u"secreet", u"secret2", u"secret2"}), 1);
    EXPECT_EQ(params.qvxPwd, u"secret2");
    EXPECT_FALSE(shows("secre")) << "Passwords must not be shown\n" << printed;
    EXPECT_EQ(show(publish::confirmPasswordDialog, params, {u"other"}), 0);
}

TEST_F(Dialogs, askForFilesToOpenAndSave)
{
    const ZqString house = path("house.dsd"), plan = path("plan.dsd"), inMissingFolder = path("gone/house.pdf");
    writeFile(folder / "house.dsd", "");
    writeFile(folder / "plan.dsd", "");
    ZqApHostDialogNavFileParams list;
    EXPECT_EQ(show(publish::pickListDialog, list, {u""}), 0);
    EXPECT_EQ(show(publish::pickListDialog, list, {path("house")}), 1);
    EXPECT_EQ(show(publish::pickListDialog, list, {inMissingFolder, plan}), 1);
    EXPECT_EQ(show(publish::pickListDialog, list, {u"2"}), 1); // the second most recent list
    EXPECT_EQ(list.fileName, house);
    EXPECT_EQ(show(publish::pickListDialog, list, {u""}), 1);
    EXPECT_EQ(list.fileName, house);

    ZqApHostDialogNavFileParams output;
    output.initFilePath = path("");
    output.initFileName = u"house.pdf";
    EXPECT_EQ(show(publish::outputFileDialog, output, {inMissingFolder, u""}), 1);
    EXPECT_EQ(output.fileName, path("house.pdf"));
    EXPECT_TRUE(shows("No such folder"));
    EXPECT_EQ(show(publish::outputFileDialog, output, {path("home")}), 1);
    EXPECT_EQ(output.fileName, path("home/house.pdf"));
    output.initFilePath = path("gone");
    EXPECT_EQ(show(publish::outputFileDialog, output, {u"", path("here")}), 1);
    output.initFilePath = path("");
    writeFile(folder / "house.pdf", "");
    EXPECT_EQ(show(publish::outputFileDialog, output, {u"", u"No", path("new")}), 1);
    EXPECT_EQ(output.fileName, path("new.pdf"));
    EXPECT_TRUE(shows("Another file: ")) << "A file that the user wants to keep must not be offered again\n" << printed;
    EXPECT_EQ(show(publish::outputFileDialog, output, {}), 0);

    ZqPlDSDData exported;
    exported.sheetType = exported.onePdf;
    ZqApHostDialogPublishSaveParams save;
    save.dsdData = &exported;
    EXPECT_EQ(show(publish::saveExportDialog, save, {path("house")}), 1);
    EXPECT_EQ(exported.destinationName, path("house.pdf"));
    exported.destinationName = u"next.pdf";
    EXPECT_EQ(show(publish::saveExportDialog, save, {u""}), 1); // Enter keeps the name
    EXPECT_EQ(exported.destinationName, u"next.pdf");
}

TEST_F(Dialogs, saveOptionsAndNotifyReactors)
{
    struct Other : ZqPublishUIReactor2 {
        ZqString events;
        void note(ZqText what, bool saves) { events += ZqString(what) + (saves ? u" saved " : u" loaded "); }
        void PersistenceRegistryForAutoPublishDialog(ZqText, bool saves) override { note(u"auto", saves); }
        void OnInitAutoPublishSettingsDialog(IUnknown**, ZqPublishUIReactorInfo&) override { events += u"begins "; }
        void PersistenceRegistryForPublishOptionsDialog(ZqText, bool saves) override { note(u"publish", saves); }
        void OnInitPublishOptionsDialog(IUnknown**, ZqPublishUIReactorInfo& info) override
        {
            info.WritePrivateSection(u"Tags", {{u"reviewed", u"yes"}});
        }
    } other;
    ZqGlobAddPublishUIReactor(&other);

    ZqApHostDialogPublishOptsParams params;
    const ZqString out = path("");
    EXPECT_EQ(show(publish::autoPublishOptionsDialog, params,
                  {u"Yes", u"Close", u"Yes", u"Layouts", u"Folder", out, u"Pdf", u"", u"No", u"Yes"}),
        1);
    EXPECT_EQ(other.events, u"auto loaded begins auto saved ");
    ZqValue isAutomatic;
    zqedGetVar(u"AUTOMATICPUB", isAutomatic);
    EXPECT_EQ(isAutomatic, ZqValue(int16_t(1)));
    ZqAutoPublishOptions saved;
    saved.InitializeFromRegistry(GetZqAutoPublishRegPath());
    EXPECT_EQ(saved.publishOnOption, 3);
    EXPECT_EQ(saved.includeOption, 1);
    EXPECT_EQ(saved.publishToOption, 0);
    EXPECT_EQ(saved.location, out);
    EXPECT_EQ(saved.publishFormat, saved.toPDF);
    EXPECT_TRUE(saved.isMultiSheetFolio && saved.isLineMerge);
    EXPECT_FALSE(saved.includeLayerInfo);

    other.events.clear();
    ZqPlDSDData list;
    list.sheetType = list.oneQvxx;
    list.destinationName = path("house.qvxx");
    params.dsdData = &list;
    EXPECT_EQ(show(publish::publishOptionsDialog, params, {u"No"}), 0);
    EXPECT_EQ(list.sheetType, list.oneQvxx);
    EXPECT_EQ(other.events, u"publish loaded ");
    EXPECT_EQ(show(publish::publishOptionsDialog, params,
                  {u"", u"", u"No", u"", u"2", u"", u"", u"Type", u"secret", u"secret", u"Yes", u"/blocks", u"Yes", u"",
                      u"", u""}),
        1);
    EXPECT_EQ(list.destinationName, path("house.qvxx"));
    ZqPublishOptions defaults;
    defaults.InitializeFromRegistry(GetZqPublishRegPath());
    EXPECT_EQ(defaults.fileName, u""); // not saved, because other drawings would overwrite the same file
    EXPECT_EQ(list.currentPrecision, u"For Architecture");
    EXPECT_EQ(list.password, u"secret");
    EXPECT_FALSE(shows("secret"));
    EXPECT_TRUE(list.pwdProtectPublishedQVX && list.includeBlockInfo && list.includeSheetInfo);
    EXPECT_EQ(list.unrecognizedLines, (ZqArray<ZqString>{u"reviewed=yes"}));
    ZqGlobRemovePublishUIReactor(&other);
}

TEST_F(Dialogs, offerOptionsThatAnotherHostHasSaved)
{
    const std::string file = folder / "home/registry";
    const std::string settings = readFile(file) + "[Software\\zqhost\\Profiles\\Standard\\Variables]\n";
    writeFile(file, settings + "AUTOMATICPUB=1\n");
    run({u"AUTOPUBLISHSETTINGS", u"", u"Cancel"});
    EXPECT_TRUE(shows("<Yes>")) << printed;
    writeFile(file, settings + "EXPORTFOLIOFORMAT=1\n");
    run({u"EXPORTSETTINGS", u"Options", u"", u"Cancel"});
    EXPECT_TRUE(shows("<Qvx>")) << printed;

    const ZqString list = path("house.dsd");
    writeFile(folder / "house.dsd", "");
    writeFile(file,
        settings + "[Software\\zqhost\\Profiles\\Standard\\Dialogs\\ZqPublishDlg\\RecentLists]\nMRU=1\nFile0=\"" +
            folder / "house.dsd" + "\"\n");
    writeFile(folder / "plan.dsd", "");
    ZqApHostDialogNavFileParams picked;
    EXPECT_EQ(show(publish::pickListDialog, picked, {path("plan")}), 1);
    EXPECT_EQ(show(publish::pickListDialog, picked, {u"2"}), 1);
    EXPECT_EQ(picked.fileName, list);
}

TEST_F(Dialogs, sheetsCanBeEditedBeforePublishing)
{
    ZqPlDSDData list;
    list.sheetType = list.onePdf;
    for (const ZqText title : {u"house-Cellar", u"house-Ground", u"house-Upper", u"house-Site"}) {
        ZqPlDSDEntry& entry = list.entries.emplace_back();
        entry.title = entry.layout = title;
        entry.krtName = path("house.krt");
    }
    list.entries[1].has3dQvxSetup = true;
    ZqApPublishDialogParams params;
    params.dsdData = &list;
    params.npsArray = {u"A3 sheet"};
    params.npsKrtsArray = {path("setups.krt")};
    const ZqString out = path("out.pdf"), saved = path("house");
    EXPECT_EQ(show(publish::publishFromApiDialog, params,
                  {u"Remove", u"5", u"1, 3, 3", u"PAgesetup", u"2", u"1", u"Type", u"Pdf", u"", u"File", out, u"Save",
                      saved, u"Close"}),
        0);
    EXPECT_TRUE(shows("1  house-Ground (3D model)") && shows("2  house-Site (A3 sheet)")) << printed;
    EXPECT_EQ(list.entries.size(), 4u); // the caller's list is unchanged

    ZqPlDSDData read;
    ASSERT_EQ(read.readDSD(saved + u".dsd"), zqOk) << printed;
    ASSERT_EQ(read.entries.size(), 2u);
    writeFile(folder / "house.dsd", "another list");
    show(publish::publishFromApiDialog, params, {u"Save", saved, u"No", u"Save", u"", u"Close"});
    EXPECT_EQ(readFile(folder / "house.dsd"), "another list") << "The user did not want to replace this file";
    EXPECT_EQ(read.entries[1].NPSSourceKRT, path("setups.krt"));
    EXPECT_EQ(zqNativePath(read.destinationName).lexically_normal(), zqNativePath(out));
    EXPECT_FALSE(read.promptForQvxName);

    show(publish::publishFromApiDialog, params, {u"File", u"here.pdf", u"Save", path("house.krt"), u"Close"});
    ASSERT_EQ(read.readDSD(path("house.krt.dsd")), zqOk) << printed;
    EXPECT_EQ(zqNativePath(read.destinationName), std::filesystem::current_path() / "here.pdf");
}

TEST_F(Dialogs, askForTheFormatAndOptionsOfModels)
{
    writeFile(folder / "house.krt", "<drawing version=\"1\"/>");
    zqDocManagerPtr()->appContextOpenDocument(path("house.krt"));
    ZqApHostDialogNavFileParams file;
    EXPECT_EQ(show(publish::modelFileDialog, file, {u"", u"No"}), 1);
    EXPECT_EQ(file.fileName, path("house.qvx"));
    EXPECT_EQ(show(publish::modelFileDialog, file, {path("Site.QVXX"), u""}), 1);
    EXPECT_EQ(file.fileName, path("Site.QVXX"));
    ZqPlSet3DQvxDefault(1);
    EXPECT_EQ(show(publish::modelFileDialog, file, {path("site.krt"), u""}), 1);
    EXPECT_EQ(file.fileName, path("site.qvxx"));
    writeFile(folder / "old.qvx", "");
    EXPECT_EQ(show(publish::modelFileDialog, file, {path("old.qvx"), u"No", path("new.qvx"), u""}), 1);
    EXPECT_EQ(file.fileName, path("new.qvx"));
    EXPECT_EQ(show(publish::modelFileDialog, file, {}), 0);

    ZqPl3dQvxOptions options;
    ZqApHostDialog3dQvxPublishOptsParams params;
    params.options3d = &options;
    EXPECT_EQ(show(publish::modelOptionsDialog, params, {u"No", u"Yes"}), 0);
    EXPECT_TRUE(params.isAllObject && options.includeMaterials && !options.groupByXrefHierarchy);
    EXPECT_EQ(show(publish::modelOptionsDialog, params, {u"No", u"Yes", u"No"}), 1);
    EXPECT_FALSE(params.isAllObject || options.includeMaterials || !options.groupByXrefHierarchy);

    const auto includesMaterials = [] { // by default
        return CZq3dPublishApp().get3dQvxPublishOptions().dsdData.options3d.includeMaterials;
    };
    answer({u"No", u"Yes", u"No", u""}); // nothing is picked
    EXPECT_FALSE(ZqPl3DQvxOptionsDialog(nullptr));
    EXPECT_TRUE(includesMaterials());
    answer({u"Yes", u"Yes", u"No"});
    EXPECT_TRUE(ZqPl3DQvxOptionsDialog(nullptr)) << printed;
    EXPECT_FALSE(includesMaterials());
}
