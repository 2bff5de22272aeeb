#include "publish/list/FolioNames.h"
#include "PublishFixture.h"
#include "publish/base/Files.h"

using FolioNames = PublishFixture;

TEST_F(FolioNames, extensionMatchesTheFormatOfTheList)
{
    using List = ZqPlDSDData;
    using Devices = ZqPlPlotConfigManager;
    const struct {
        int sheetType;
        ZqString destination;
        int device;
    } cases[] = {
        {List::qvxFiles, u"/a.b/plan.qvx", Devices::qvx6Packages},
        {List::oneQvx, u"/a.b/plan.qvx", Devices::qvx6Packages},
        {List::devices, u"/a.b/plan.qvxx", Devices::qvx6Packages},
        {List::qvxxFiles, u"/a.b/plan.qvxx", Devices::qvxxPackages},
        {List::oneQvxx, u"/a.b/plan.qvxx", Devices::qvxxPackages},
        {List::pdfFiles, u"/a.b/plan.pdf", Devices::pdfFiles}, {List::onePdf, u"/a.b/plan.pdf", Devices::pdfFiles},
        {99, u"/a.b/plan.qvxx", Devices::qvx6Packages}, // there is no such type
    };
    for (const auto& expected : cases)
        for (const ZqText before : {u"/a.b/plan", u"/a.b/plan.krt"}) {
            ZqPlDSDData list;
            list.sheetType = expected.sheetType;
            list.destinationName = before;
            FixDestinationExtension(list);
            EXPECT_EQ(list.destinationName, expected.destination) << "sheet type " << expected.sheetType;
            EXPECT_EQ(zqplGetQvxConfigName(list), zqplPlotConfigManagerPtr()->standardName(expected.device));
        }

    // A date at the end of a name is not an extension.
    ZqPlDSDData dated;
    dated.sheetType = dated.onePdf;
    for (const ZqText before : {u"/plan 12.05.2024", u"/plan 12.05.2024.QVX"}) {
        dated.destinationName = before;
        FixDestinationExtension(dated);
        EXPECT_EQ(dated.destinationName, u"/plan 12.05.2024.pdf");
    }
    dated.destinationName = u"/dev/null";
    FixDestinationExtension(dated);
    EXPECT_EQ(dated.destinationName, u"/dev/null");
}

TEST_F(FolioNames, titlesCannotLeaveTheOutputFolder)
{
    ZqPlDSDData list;
    list.sheetType = list.pdfFiles;
    list.projectPath = u"/jobs";
    ZqPlDSDEntry entry;
    entry.title = u"../plan 1:50.2";
    SetEntryFinalFilePath(list, entry);
    EXPECT_EQ(entry.finalFilePath, u"/jobs/___plan 1_50_2.pdf");
    entry.title = u"a/../b.c\n";
    EXPECT_EQ(publish::fileNameOf(entry, true), u"a_.._b.c_");
    entry.title = u"..";
    EXPECT_EQ(publish::fileNameOf(entry, true), u"__");
    entry.title = ZqString(79, u'\x6F22') + u"\U0001F600"; // 241 bytes
    EXPECT_EQ(publish::fileNameOf(entry, true), ZqString(79, u'\x6F22'));
}

TEST_F(FolioNames, aListWithoutANameIsNamedAfterItsFirstDrawing)
{
    ZqPlDSDData list;
    list.sheetType = list.onePdf;
    list.destinationName = u"/old.pdf";
    UseFirstSheetKrtForQvx(list);
    EXPECT_EQ(list.destinationName, u"");

    list.entries.resize(1);
    list.entries[0].orgSheetPath = u"/drawings/house.v2.krt";
    list.projectPath = u"/jobs";
    UseFirstSheetKrtForQvx(list);
    EXPECT_EQ(list.destinationName, u"/jobs/house.v2.pdf");
    list.destinationName = u"/plots.d/";
    FixDestinationExtension(list);
    UseFirstSheetKrtForQvx(list);
    EXPECT_EQ(list.destinationName, u"/plots.d/house.v2.pdf");

    list.destinationName.clear();
    list.projectPath.clear();
    UseFirstSheetKrtForQvx(list);
    EXPECT_EQ(list.destinationName, ZqPlGetHostAppServices()->plotToFileLocation() + u"/house.v2.pdf");
}

TEST_F(FolioNames, pathsAndURLsAreRecognised)
{
    EXPECT_TRUE(IsUrl(u"http://server/plan.pdf") && IsUrl(u"ftp://server/") && !IsUrl(u"/a/b"));
    EXPECT_TRUE(IsFtpUrl(u"FTP://server/") && !IsFtpUrl(u"http://server/") && !IsFtpUrl(u"ftp://"));
    writeFile(folder / "plan.pdf", "");
    const ZqString plan = path("plan.pdf");
    EXPECT_TRUE(IsValidPath(plan));
    EXPECT_FALSE(IsValidPath(u"plan.pdf") || IsValidPath(u"/missing/plan.pdf") || IsValidPath(plan + u"/plan.pdf"));
    EXPECT_FALSE(IsFileReadOnly(plan) || IsFileReadOnly(u"/missing"));
    std::filesystem::permissions(folder / "plan.pdf", std::filesystem::perms::owner_read);
    EXPECT_TRUE(IsFileReadOnly(plan));
}
