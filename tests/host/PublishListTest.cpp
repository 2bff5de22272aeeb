#include "Damage.h"
#include "Example.h"
#include "HostFixture.h"
#include "WriteLimit.h"
#include "qvxcore/Utf.h"

namespace {

// Everything that a publish list can contain, in exactly the form in which the host saves it.
constexpr std::string_view everything = R"([QVX6Version]
version=1
[Target]
sheetType=6
destinationName=out/house.pdf
projectPath=.
promptForQvxName=no
viewFile=yes
noOfCopies=2
pwdProtectPublishedQVX=yes
promptForPassword=yes
includeLayerInfo=no
lineMerge=yes
plotStampOn=yes
includeBlockInfo=yes
blockTemplatePath=/templates/blocks.xml
includeSheetInfo=yes
includeSheetSetInfo=yes
groupByXrefHierarchy=yes
includeMaterials=no
currentPrecision=Survey
isHomogeneous=yes
isSheetSet=yes
sheetSetName=House
selectionSetName=Client
categoryName=Plans
acceptUninitialized=yes
republish=yes
autoPublish=yes
jobID=2000000000
logFilePath=house.log
brixProfile=Standard
tempQVXKPCPath=once.kpc
precision1=0.5 mm 300 300 1200 Survey
precision2=0.0625 inch 200 200 40000 
[QVX6Sheet1]
krtName=house.krt
layout=Ground
title=house-Ground 50%25FF off
NPS=A3 sheet
has3dQvxSetup=yes
documentName=Set
plotToFileName=ground.ps
sheetIdentifier=1234
useLogNPS=yes
logNPS=A3
logNPSSourceKRT=C:\setups.krt
hasPlotPort=yes
llx=-1.5
lly=0.001
urx=4000
ury=3000
parentQvxFilePath=out/house.qvx
markupPropertiesFilePath=/markup/house.xml
orginalQvxName=first.qvx
multipleCopies=yes
finalFilePath=PostScript.kpc
[QVX6Sheet2]
krtName=../site/site.krt
layout=Größe
setupType=4
NPSSourceKRT=setups.krt
[Tags]
reviewed=yes
%5Bodd=%0A line
[Other %5D]
%; a
[tags]
b
[Odd]
; kept
name=M%FCller

[Empty]
[Odd]
name=%41
)";

class PublishList : public HostFixture {
protected:
    ZqStatus read(std::string_view text)
    {
        writeFile(folder / "house.dsd", text);
        return list.readDSD(path("house.dsd"));
    }

    ZqPlDSDData list;
};

}

TEST_F(PublishList, isSavedExactlyAsItWasRead)
{
    ASSERT_EQ(read(everything), zqOk) << printed;
    ASSERT_EQ(list.writeDSD(path("copy.dsd")), zqOk) << printed;
    EXPECT_EQ(readFile(folder / "copy.dsd"), everything);
}

TEST_F(PublishList, keepsRelativePathsAndUnchangedSections)
{
    std::filesystem::create_directories(folder / "lists/new");
    writeFile(folder / "lists/house.dsd",
        "[QVX6Sheet1]\nkrtName=../house.krt\nplotToFileName=../out/x.ps\n[A]\nx=%41\n[B]\ny=%42\n");
    ASSERT_EQ(list.readDSD(path("lists/house.dsd")), zqOk) << printed;
    list.unrecognizedLines.back() = u"y=C";
    ASSERT_EQ(list.writeDSD(path("lists/new/house.dsd")), zqOk) << printed;
    EXPECT_EQ(readFile(folder / "lists/new/house.dsd"),
        "[QVX6Version]\nversion=1\n[Target]\n[QVX6Sheet1]\nkrtName=../../house.krt\nplotToFileName=../../out/x.ps\n"
        "[A]\nx=%41\n[B]\ny=C\n");

    // Temporary lists contain absolute paths.
    const ZqString temporary = zqTempFileName(u"list", u"dsd");
    ASSERT_EQ(list.writeDSD(temporary), zqOk);
    EXPECT_NE(readFile(zqNativePath(temporary)).find("krtName=" + folder / "house.krt"), std::string::npos);
}

TEST_F(PublishList, doesNotSavePasswordsAndTemporaryFiles)
{
    list.password = u"secret";
    list.tempQVXKPCPath = zqTempFileName(u"device", u"kpc");
    list.entries.resize(1);
    ZqPlDSDEntry& sheet = list.entries.front();
    sheet.krtName = sheet.tempQvxPath = sheet.tempFilePath = zqTempFileName(u"house", u"krt");
    sheet.orgSheetPath = path("house.krt");
    sheet.layout = u"Ground";
    ASSERT_EQ(list.writeDSD(path("house.dsd")), zqOk);
    EXPECT_EQ(readFile(folder / "house.dsd"),
        "[QVX6Version]\nversion=1\n[Target]\n[QVX6Sheet1]\nkrtName=house.krt\nlayout=Ground\n");
}

TEST_F(PublishList, textsCannotStartANewSection)
{
    const ZqArray<ZqString> names{u"a]\n[QVX6Sheet1]", u"a]\n[QVX6Sheet1]", u"Tags", u"", u"Tags"};
    const ZqArray<ZqString> lines{u"[QVX6Sheet2]", u"[x=]", u"a=b\n[QVX6Sheet3]\r\n%0A%", u"%5B;", u" ;"};
    list.categoryName = u"\n[QVX6Sheet4]";
    list.unrecognizedSections = names;
    list.unrecognizedLines = lines;
    list.unrecognizedSections.push_back(u"qvx6sheet5");
    list.unrecognizedLines.push_back(u"layout=Ground");
    ASSERT_EQ(list.writeDSD(path("house.dsd")), zqOk);

    ZqPlDSDData copy;
    ASSERT_EQ(copy.readDSD(path("house.dsd")), zqOk) << printed;
    EXPECT_TRUE(copy.entries.empty());
    EXPECT_EQ(copy.categoryName, list.categoryName);
    EXPECT_EQ(copy.unrecognizedSections, names);
    EXPECT_EQ(copy.unrecognizedLines, lines);
}

TEST_F(PublishList, derivesTheSetupTypeFromThePageSetup)
{
    writeFile(folder / "house.krt", "");
    const struct {
        std::string lines;
        int setupType;
    } cases[] = {
        {"", 0},
        {"NPS=A3\n", 1},
        {"NPS=A3\nNPSSourceKRT=HOUSE.krt\n", 1},
        {"NPSSourceKRT=setups.krt\n", 1},
        {"NPS=A3\nNPSSourceKRT=setups.krt\n", 2},
        {"NPS=A3\nsetupType=2\n", 1},
        {"NPS=A3\nsetupType=4\n", 4},
    };
    for (const auto& [lines, setupType] : cases) {
        ASSERT_EQ(read("[QVX6Sheet]\nkrtName=house.krt\n" + lines), zqOk) << printed;
        EXPECT_EQ(list.entries.front().setupType, setupType) << lines;
        EXPECT_EQ(list.entries.front().orgSheetPath, path("house.krt"));
    }
}

TEST_F(PublishList, findsDrawingsByPathsOfOtherSystems)
{
    std::filesystem::create_directory(folder / "Plans");
    for (const char* file : {"house.krt", "Plans/Site.krt", "Plans/roof.krt", "Plans/Roof.krt"})
        writeFile(folder / file, "");
    const struct {
        std::string name, found;
    } cases[] = {
        {R"(C:\Jobs\HOUSE.KRT)", "house.krt"},
        {R"(\\server\jobs\house.krt)", "house.krt"},
        {R"(plans\site.krt)", "Plans/Site.krt"},
        {R"(plans\roof.krt)", "Plans/roof.krt"},
        {R"(plans\ROOF.krt)", "plans/ROOF.krt"}, // matches both roof.krt and Roof.krt
        {"site.krt", "site.krt"},
    };
    for (const auto& [name, found] : cases) {
        ASSERT_EQ(read("[QVX6Sheet1]\nkrtName=" + name), zqOk) << printed;
        EXPECT_EQ(list.entries.front().krtName, path(found)) << name;
    }
    for (const std::string name : {R"(C:\Jobs\none.krt)", "/nowhere/house.krt", "http://server/house.krt"}) {
        ASSERT_EQ(read("[QVX6Sheet1]\nkrtName=" + name), zqOk) << printed;
        EXPECT_EQ(list.entries.front().krtName, QVXCore::toUtf16(name));
    }
    // The drawing in this folder could be either of these two, so both names stay as they are.
    const std::string left = R"(C:\Left\house.krt)", right = R"(C:\Right\house.krt)";
    ASSERT_EQ(read("[QVX6Sheet1]\nkrtName=" + left + "\n[QVX6Sheet2]\nkrtName=" + right), zqOk) << printed;
    EXPECT_EQ(list.entries.front().krtName, QVXCore::toUtf16(left));
    EXPECT_EQ(list.entries.back().krtName, QVXCore::toUtf16(right));
    ASSERT_EQ(read("[QVX6Sheet1]\nkrtName=" + left + "\n[QVX6Sheet2]\nkrtName=c:/left/House.krt"), zqOk) << printed;
    EXPECT_EQ(list.entries.front().krtName, path("house.krt")); // the same drawing, spelled in two ways
}

TEST_F(PublishList, keepsDestinationsWithoutAFolderAsTheyAre)
{
    const struct {
        std::string name, path;
    } cases[] = {
        {"house.pdf", "house.pdf"},
        {"./house.pdf", folder / "./house.pdf"},
        {R"(out\house.pdf)", folder / "out/house.pdf"},
        {R"(D:\Out\house.pdf)", "D:/Out/house.pdf"},
        {"http://server/house.pdf", "http://server/house.pdf"},
    };
    for (const auto& [name, path] : cases) {
        ASSERT_EQ(read("destinationName=" + name), zqOk) << printed;
        EXPECT_EQ(list.destinationName, QVXCore::toUtf16(path));
        ASSERT_EQ(list.writeDSD(this->path("copy.dsd")), zqOk) << printed;
        ZqPlDSDData copy;
        ASSERT_EQ(copy.readDSD(this->path("copy.dsd")), zqOk) << printed;
        EXPECT_EQ(copy.destinationName, list.destinationName);
    }
}

TEST_F(PublishList, errorsAreReportedAndLeaveTheListUnchanged)
{
    const struct {
        std::string text, message;
    } cases[] = {
        {"; a comment\r\n\r\n[Target]\r\nsheetTpye=6\r\n", ":4: unknown name \"sheetTpye\""},
        {"SHEETTYPE=six", ":1: \"SHEETTYPE=six\": not a whole number"},
        {"viewFile=1", ":1: \"viewFile=1\": must be yes or no"},
        {"password=secret", ":1: unknown name \"password\""},
        {"destinationName=./house.krt%00.pdf", ":1: \"destinationName=./house.krt%00.pdf\": not a valid file name"},
        {"noOfCopies=2000000000", ":1: \"noOfCopies=2000000000\": must be from 0 to 9999"},
        {"precision1=0.5 mm 300",
            ":1: \"precision1=0.5 mm 300\": a precision must be like this: 0.5 mm 300 300 1200 Survey"},
        {"[QVX6Sheet1]\nlayout=a\n[QVX6Sheet2]\nlayout=a\nLayout=b",
            ":5: \"Layout=b\": this name occurs twice in the section"},
        {"[QVX6Sheet1]\nllx=1e400", ":2: \"llx=1e400\": not a number"},
        {"[QVX6Sheet1\nlayout=a", ":1: a section must be [name]"},
        {"[QVX6Version]\nversion=2", ":2: \"version=2\": lists of this version are not supported"},
        {"[Target]\nhouse.krt", ":2: a line must be name=value"},
        {"%PDF-1.5\n\x01\x02", ":1: a line must be name=value"},
        {"\x1B[2J", ":1: control characters are not allowed"},
        {"categoryName=Pl\xE4ne", ":1: not UTF-8 text"},
    };
    list.categoryName = u"Plans";
    for (const auto& [text, message] : cases) {
        printed.clear();
        host::commands().failed = false;
        EXPECT_EQ(read(text), zqFailed);
        EXPECT_EQ(printed, folder / "house.dsd" + message + '\n');
        EXPECT_TRUE(host::commands().failed);
        EXPECT_EQ(list.categoryName, u"Plans");
    }
    printed.clear();
    EXPECT_EQ(list.readDSD(path("none.dsd")), zqFailed);
    EXPECT_EQ(printed, folder / "none.dsd" + ": No such file or directory\n");
}

// These files are small, but would take up a lot of memory if they were read completely.
TEST_F(PublishList, hugeListsAreRejected)
{
    const auto repeated = [](std::string_view text, size_t count) {
        std::string all;
        while (count-- > 0)
            all += text;
        return all;
    };
    const std::string cases[] = {
        repeated("[QVX6Sheet]\n", 1'000'000),
        '[' + repeated("x", 1'000'000) + "]\n" + repeated("a\n", 1000),
        repeated("precision=0 m 0 0 0 \n", 1'000'000),
    };
    for (const std::string& text : cases) {
        printed.clear();
        EXPECT_EQ(read(text), zqFailed);
        EXPECT_TRUE(printed.ends_with("too large\n")) << printed;
    }
}

// A damaged list is either rejected, or it can be saved and read again without changes.
TEST_F(PublishList, damagedListsAreReadOrRejected)
{
    Damage damage;
    int accepted = 0;
    for (int i = 0; i < 500; ++i) {
        const std::string damaged = damage(std::string(everything));
        if (read(damaged) != zqOk) continue;
        ++accepted;
        ASSERT_EQ(list.writeDSD(path("once.dsd")), zqOk) << damaged;
        ASSERT_EQ(list.readDSD(path("once.dsd")), zqOk) << damaged << printed;
        ASSERT_EQ(list.writeDSD(path("twice.dsd")), zqOk) << damaged;
        ASSERT_EQ(readFile(folder / "once.dsd"), readFile(folder / "twice.dsd")) << damaged;
    }
    EXPECT_GT(accepted, 50);
}

TEST_F(PublishList, failedWriteKeepsTheOldFile)
{
    ASSERT_EQ(read(everything), zqOk) << printed;
    {
        const WriteLimit limit(100);
        EXPECT_EQ(list.writeDSD(path("house.dsd")), zqNotWritable);
    }
    EXPECT_EQ(printed, folder / "house.dsd" + ": not saved: File too large\n");
    EXPECT_EQ(readFile(folder / "house.dsd"), everything);
}

TEST_F(PublishList, precisionsCanBeReadFromASeparateFile)
{
    list.categoryName = u"Plans";
    writeFile(folder / "precision.dsd", "precision1=0.5 mm 300 301 1200 Survey, fine\n");
    ASSERT_EQ(list.readDSDPrecision(path("precision.dsd")), zqOk) << printed;
    ASSERT_EQ(list.precisionEntries.size(), 1u);
    const ZqPlPrecisionEntry& entry = list.precisionEntries.front();
    EXPECT_EQ(entry.title, u"Survey, fine");
    EXPECT_EQ(entry.unitScale, u"mm");
    EXPECT_EQ(entry.desiredPrecision, 0.5);
    EXPECT_EQ(entry.colorResolution, 301);
    EXPECT_EQ(list.categoryName, u"Plans");
}

TEST_F(PublishList, exampleInTheDocsIsSavedUnchanged)
{
    const std::string text = example("publish-list.md", "[QVX6Version]");
    ASSERT_EQ(read(text), zqOk) << printed;
    EXPECT_EQ(list.entries.size(), 2u);
    ASSERT_EQ(list.writeDSD(path("house.dsd")), zqOk) << printed;
    EXPECT_EQ(readFile(folder / "house.dsd"), text);
}

TEST_F(PublishList, samplesReferToExistingSheets)
{
    int sheets = 0;
    for (const auto& file : std::filesystem::directory_iterator("samples")) {
        if (file.path().extension() != ".dsd") continue;
        ASSERT_EQ(list.readDSD(QVXCore::toUtf16(file.path().native())), zqOk) << printed;
        for (const ZqPlDSDEntry& sheet : list.entries) {
            ZqDbDatabase drawing;
            ASSERT_EQ(drawing.readKrtFile(sheet.krtName), zqOk) << printed;
            EXPECT_FALSE(zqdbOpen<ZqDbDictionary>(drawing.layoutDictionary)->at(sheet.layout).isNull());
            const auto setups = zqdbOpen<ZqDbDictionary>(drawing.plotSettingsDictionary);
            EXPECT_TRUE(sheet.NPS.empty() || !setups->at(sheet.NPS).isNull());
            ++sheets;
        }
    }
    EXPECT_GT(sheets, 0);
}
