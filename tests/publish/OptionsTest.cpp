#include "publish/options/Options.h"
#include "PublishFixture.h"
#include "publish/base/RegistryPaths.h"
#include "publish/options/QvxFormat.h"
#include "publish/services/Dialogs.h"

#include <functional>

class Options : public PublishFixture {
protected:
    const ZqString key = GetZqPublishRegPath();
};

TEST_F(Options, areRestoredAsTheyWereSaved)
{
    ZqPublishOptions saved;
    saved.isMultiSheetFolio = saved.includeLayerInfo = saved.promptForFileName = saved.publishWithMaterials = false;
    saved.isLineMerge = saved.includeBlockInfo = saved.includeSheetInfo = saved.groupByXrefHierarchy = true;
    saved.passwordProtection = saved.askWhenPublishing;
    saved.publishFormat = saved.toPDF;
    saved.fileName = u"plan";
    saved.location = u"/out";
    saved.blockTemplateFile = u"/blocks";
    saved.password = u"secret";
    saved.SaveToRegistry(key);
    EXPECT_EQ(readFile(folder / "home/registry").find("secret"), std::string::npos);

    ZqPublishOptions read;
    read.InitializeFromRegistry(key);
    EXPECT_EQ(read.password, u"");
    ZqPlDSDData fromSaved, fromRead;
    saved.UpdateDSD(fromSaved, true);
    read.UpdateDSD(fromRead, true);
    EXPECT_EQ(fromRead.projectPath, u"/out");
    EXPECT_EQ(fromRead.blockTemplatePath, u"/blocks");
    EXPECT_TRUE(fromRead.pwdProtectPublishedQVX && fromRead.promptForPassword && fromRead.includeSheetInfo);
    EXPECT_FALSE(read.IsDifferentFromDSD(fromSaved));
    EXPECT_EQ(read.fileName, u"plan");
    EXPECT_EQ(read.publishFormat, read.toPDF);
    EXPECT_TRUE(read.isLineMerge);
}

TEST_F(Options, keepTheirValuesWhenNothingIsSaved)
{
    ZqPublishOptions options;
    options.passwordProtection = options.passwordInOptions;
    options.fileName = u"plan";
    options.InitializeFromRegistry(key);
    EXPECT_EQ(options.publishFormat, options.toQVXx);
    publish::setQvxxDefault(false);
    options.InitializeFromRegistry(key);
    EXPECT_EQ(options.publishFormat, options.toQVX6);
    EXPECT_EQ(options.fileName, u"plan");
    EXPECT_EQ(options.passwordProtection, options.noPassword);

    WriteDlgRegKey(key, u"QvxPwdProtected", 1);
    WriteDlgRegKey(key, u"IncludeBlockInfo", 1); // without a template
    options.InitializeFromRegistry(key);
    EXPECT_EQ(options.passwordProtection, options.passwordInOptions);
    EXPECT_FALSE(options.includeBlockInfo);
}

TEST_F(Options, addPrivateDataOfOtherModulesToTheList)
{
    zqRegWrite(ZqCurrentUser, key + u"\\Extra", u"a", ZqString(u"x"));
    zqRegWrite(ZqCurrentUser, key + u"\\Extra", u"b", uint32_t(-5));
    zqRegWrite(ZqCurrentUser, key + u"\\Recent", u"MRU", 1u);
    zqRegWrite(ZqCurrentUser, key + u"\\Recent", u"File0", ZqString(u"/private.krt"));
    ZqPublishOptions options;
    options.InitializeFromRegistry(key);
    const ZqPublishOptions copy(options);
    ZqPlDSDData list;
    copy.UpdateDSD(list, false);
    EXPECT_EQ(list.unrecognizedSections, (ZqArray<ZqString>{u"Extra", u"Extra"}));
    EXPECT_EQ(list.unrecognizedLines, (ZqArray<ZqString>{u"a=x", u"b=-5"}));
}

TEST_F(Options, setTheSheetTypeOfTheList)
{
    using enum ZqPlDSDData::SheetType;
    using Options = ZqPublishOptionsBase;
    const struct {
        int type;
        bool isOneFile;
        int format;
        bool keepsFormat; // as in the publish dialog, which has its own field for the format
        int becomes;
    } cases[] = {
        {onePdf, false, Options::toQVXx, false, qvxxFiles},
        {qvxFiles, true, Options::toPDF, false, onePdf},
        {oneQvxx, true, Options::toQVX6, false, oneQvx},
        {qvxxFiles, true, 9, false, oneQvxx}, // there is no such format
        {pdfFiles, true, Options::toQVX6, true, onePdf},
        {oneQvx, false, Options::toPDF, true, qvxFiles},
        {devices, true, Options::toPDF, false, devices},
    };
    for (const auto& expected : cases) {
        Options options;
        options.isMultiSheetFolio = expected.isOneFile;
        options.publishFormat = expected.format;
        options.publishOptions = expected.keepsFormat;
        ZqPlDSDData list;
        list.sheetType = expected.type;
        options.UpdateDSD(list, false);
        EXPECT_EQ(list.sheetType, expected.becomes) << "from type " << expected.type << ", format " << expected.format;
    }
}

TEST_F(Options, setTheOutputFileOfTheList)
{
    const struct {
        ZqString folder, destination, fileName, becomes;
    } cases[] = {
        {u"/out", u"/old/plan.qvx", u"plan", u"/out/plan.pdf"}, {u"/out/", u"plan", u"plan", u"/out/plan.pdf"},
        {u"", u"/old/plan.v2.pdf", u"plan.v2", u"plan.v2.pdf"},
        {u"/out", u"/out/plan 12.05.2024", u"plan 12.05.2024", u"/out/plan 12.05.2024.pdf"},
        {u"/out", u"", u"", u""}, // will be named after the first sheet
    };
    for (const auto& expected : cases) {
        ZqPlDSDData list;
        list.sheetType = list.onePdf;
        list.projectPath = expected.folder;
        list.destinationName = expected.destination;
        ZqPublishOptions options;
        options.InitializeFromDSD(list, false);
        EXPECT_EQ(options.fileName, expected.fileName);
        options.UpdateDSD(list, false);
        EXPECT_EQ(list.destinationName, expected.becomes);
        if (!options.fileName.empty()) options.fileName += u".pdf"; // users may type the extension
        options.UpdateDSD(list, false);
        EXPECT_EQ(list.destinationName, expected.becomes);
    }
}

TEST_F(Options, detectEachDifferenceFromAList)
{
    const struct {
        const char* option;
        std::function<void(ZqPlDSDData&)> change;
    } cases[] = {
        {"sheetType", [](auto& list) { list.sheetType = list.qvxxFiles; }},
        {"pwdProtectPublishedQVX", [](auto& list) { list.pwdProtectPublishedQVX = true; }},
        {"includeBlockInfo", [](auto& list) { list.includeBlockInfo = true; }},
        {"blockTemplatePath", [](auto& list) { list.blockTemplatePath = u"/Blocks"; }},
        {"includeLayerInfo", [](auto& list) { list.includeLayerInfo = false; }},
        {"promptForQvxName", [](auto& list) { list.promptForQvxName = false; }},
        {"includeSheetInfo", [](auto& list) { list.includeSheetInfo = true; }},
        {"includeSheetSetInfo", [](auto& list) { list.includeSheetSetInfo = true; }},
        {"groupByXrefHierarchy", [](auto& list) { list.options3d.groupByXrefHierarchy = true; }},
        {"includeMaterials", [](auto& list) { list.options3d.includeMaterials = false; }},
    };
    const ZqPublishOptions options;
    ZqPlDSDData same;
    options.UpdateDSD(same, false);
    EXPECT_FALSE(options.IsDifferentFromDSD(same));
    for (const auto& [option, change] : cases) {
        ZqPlDSDData list = same;
        change(list);
        EXPECT_TRUE(options.IsDifferentFromDSD(list)) << option;
    }
}

TEST_F(Options, exportOptionsSetPasswordAndPrecision)
{
    struct Dialog : IZqApHostDialogQuickPublishOpts {
        ZqPlDSDData list;
        ZqStatus showDialog(ZqApHostDialogParams*) override { return zqOk; }
        ZqPlDSDData* dialogDSDData() override { return &list; }
    } dialog;
    for (const ZqText title : {u"Fine", u"Finer"})
        dialog.list.precisionEntries.emplace_back().title = title;
    ZqApHostDialogQuickPublishOpts::instance().setHost(&dialog);

    // Index 0 means no precision, 1 to 3 are built in, and 4 and 5 are those of the dialog's list.
    const struct {
        int index;
        ZqString title;
    } cases[] = {{5, u"Finer"}, {6, u""}, {2, u"For Architecture"}, {-1, u""}};
    for (const auto& [index, title] : cases) {
        ZqQuickPublishOptions options;
        options.precision = index;
        options.password = u"secret";
        options.SaveToRegistry(GetZqQuickPublishRegPath());
        ZqPlDSDData list;
        zqplUpdateQuickPublishDSD(&list);
        EXPECT_EQ(list.password, u""); // protection is off, so the password is not used
        options.passwordProtection = options.passwordInOptions;
        options.SaveToRegistry(GetZqQuickPublishRegPath());
        zqplUpdateQuickPublishDSD(&list);
        EXPECT_EQ(list.currentPrecision, title);
        EXPECT_EQ(list.precisionEntries.size(), 2u);
        EXPECT_EQ(list.password, u"secret");
    }
    EXPECT_EQ(readFile(folder / "home/registry").find("secret"), std::string::npos);
}

TEST_F(Options, autoPublishOptionsSetTheFolder)
{
    constexpr int toLocation = 0; // 1 and 2 mean the folder of the drawing or one inside it
    for (const int place : {toLocation, 1, 2}) {
        ZqAutoPublishOptions options;
        options.publishToOption = place;
        options.location = u"/out";
        options.publishFormat = options.toPDF;
        options.SaveToRegistry(GetZqAutoPublishRegPath());
        ZqPlDSDData list;
        list.sheetType = list.devices;
        list.projectPath = u"/drawings";
        publish::updateAutoPublishList(list);
        EXPECT_EQ(list.projectPath, place == toLocation ? u"/out" : u"/drawings") << place;
        EXPECT_EQ(list.sheetType, list.onePdf);
    }
}
