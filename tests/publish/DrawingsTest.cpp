#include "PublishFixture.h"
#include "publish/list/DirtyKrtHelper.h"
#include "publish/list/SheetValidator.h"
#include "qvxcore/Utf.h"

#include <numeric>

namespace {

constexpr std::string_view drawing = R"(<drawing version="1">
  <file name="Logo" kind="image" source="logo.png"/>
  <pagesetup name="b" config="KRT To PDF.kpc" media="A3" plot="layout" scale="1:1"/>
  <pagesetup name="A" config="KRT To PDF.kpc" media="A3" plot="layout" scale="1:1"/>
  <layout name="Model" model="yes" tab="0"/>
  <layout name="Second" tab="2" config="KRT To PDF.kpc" media="A4" plot="layout" scale="1:10"/>
  <layout name="First" tab="1" current="yes" pagesetup="b">
    <text at="10 8" height="5" field="path">?</text>
  </layout>
  <layout name="Also second" tab="2" media="A4" plot="layout" scale="1:1"/>
</drawing>)";

ZqString names(const ZqArray<ZqPublishPlotSettingsInfo>& records)
{
    return std::accumulate(records.begin(), records.end(), ZqString(),
        [](const ZqString& all, const auto& record) { return all + record.name + u' '; });
}

}

class Drawings : public PublishFixture {
protected:
    Drawings()
    {
        writeFile(folder / "Plan.krt", drawing);
        zqDocManagerPtr()->appContextOpenDocument(plan);
        database = zqdbHostApplicationServices()->workingDatabase();
    }

    // Renames the layout "First" in the open drawing, but not in its file.
    void change() const
    {
        const auto layouts = zqdbOpen<ZqDbDictionary>(database->layoutDictionary);
        zqdbOpen<ZqDbLayout>(layouts->at(u"First"), zqForWrite)->layoutName = u"Changed";
    }

    const ZqString plan = path("Plan.krt");
    ZqDbDatabase* database;
};

TEST_F(Drawings, areReadOnceWithTheirUnsavedChanges)
{
    ZqPublishKrtInfo cache;
    const auto* info = cache.getDrawingInfo(plan);
    ASSERT_TRUE(info);
    EXPECT_EQ(names(info->layouts), u"Model First Second Also second ");
    EXPECT_EQ(names(info->pageSetups), u"A b ");
    EXPECT_EQ(info->layouts[1].currentSettingsName, u"b");
    EXPECT_EQ(info->layouts[2].deviceName, u"PDF file");
    EXPECT_FALSE(info->layouts[0].isInitialized);
    const auto setups = cache.newPageSetupIterator(plan);
    for (int i = 0; i < 2; ++i, setups->next())
        EXPECT_EQ(&setups->get(), &info->pageSetups[size_t(i)]);
    EXPECT_TRUE(setups->done());
    EXPECT_THROW(setups->get(), std::out_of_range);
    change();
    EXPECT_EQ(cache.getDrawingInfo(plan), info) << "The drawing must not be read again before the cache is cleared";
    cache.clearCache();
    EXPECT_EQ(names(cache.getDrawingInfo(plan)->layouts), u"Model Changed Second Also second ");

    // This is another drawing, because its name differs in case.
    const ZqString other = path("plan.krt");
    EXPECT_FALSE(cache.getDrawingInfo(other));
    writeFile(folder / "plan.krt", "<drawing");
    printed.clear();
    EXPECT_FALSE(cache.getDrawingInfo(other));
    EXPECT_FALSE(printed.empty()) << "The user must learn why the drawing could not be read";
    printed.clear();
    EXPECT_FALSE(cache.getDrawingInfo(other));
    EXPECT_EQ(printed, ""); // the reason is printed only once
    // The file is read again when its time has changed.
    writeFile(folder / "plan.krt", drawing);
    last_write_time(folder.path() / "plan.krt", std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(names(cache.getDrawingInfo(other)->layouts), u"Model First Second Also second ");
}

TEST_F(Drawings, ignoreTruncatedThumbnails)
{
    ZqArray<uint8_t> bitmap(40 + 4 * 256 + 3 * 4); // 2 by 3 pixels in 256 colours
    bitmap[0] = 40;
    bitmap[4] = 2;
    bitmap[8] = 3;
    bitmap[14] = 8;
    ZqPublishPlotSettingsInfo info;
    info.copyBitmap(std::span(bitmap).first(bitmap.size() - 1));
    EXPECT_TRUE(info.bitmapInfo.empty());
    info.copyBitmap(bitmap);
    EXPECT_EQ(info.bitmapInfo, bitmap);
}

TEST_F(Drawings, reportSheetsThatCannotBePublished)
{
    writeFile(folder / "damaged.krt", "<drawing");
    const ZqString damaged = path("damaged.krt");
    using V = ZqPublishSheetValidator;
    const struct {
        ZqString drawing;
        ZqText layout, setup;
        ZqString setupDrawing;
        unsigned status;
    } cases[] = {
        {plan, u"second", u"", u"", V::valid},
        {plan, u"Second", u"a", u"", V::valid},
        {u"/missing.krt", u"Second", u"", u"", V::noDrawing},
        {damaged, u"Second", u"", u"", V::unreadableDrawing},
        {plan, u"Third", u"", u"", V::noLayout},
        {plan, u"Model", u"", u"", V::uninitializedLayout},
        {plan, u"Model", u"A", plan, V::valid},
        {plan, u"Second", u"c", u"", V::noPageSetup},
        {plan, u"Second", u"a", damaged, V::unreadableSetupDrawing},
    };
    ZqPublishKrtInfo cache;
    ZqPublishSheetValidator validator(cache);
    for (const auto& expected : cases) {
        SCOPED_TRACE(QVXCore::toUtf8(expected.drawing + u", " + ZqString(expected.layout) + u", page setup " +
            ZqString(expected.setup) + u" must give: " + GetStatusDescription(expected.status)));
        ZqPlDSDEntry entry;
        entry.krtName = expected.drawing;
        entry.layout = expected.layout;
        entry.NPS = expected.setup;
        entry.NPSSourceKRT = expected.setupDrawing;
        const unsigned firstStatus = expected.status == V::valid ? unsigned(V::distinctValid) : expected.status;
        EXPECT_EQ(validator.validateEntry(&entry, true), firstStatus);
        EXPECT_EQ(validator.validateEntry(&entry, true), expected.status);
    }
    EXPECT_EQ(validator.validateEntry(nullptr, false), V::noEntry);
    ZqPlDSDEntry model;
    model.krtName = plan;
    model.layout = u"second"; // the first sheet above, but now as a model
    model.has3dQvxSetup = true;
    EXPECT_EQ(validator.validateEntry(&model, false), V::modelForDevice);
    EXPECT_EQ(GetStatusDescription(V::valid | V::uninitializedLayout), GetStatusDescription(V::uninitializedLayout));
}

TEST_F(Drawings, areCopiedWhenTheyHaveUnsavedChanges)
{
    ZqPlDSDData list;
    list.entries.resize(1);
    list.entries[0].krtName = plan;
    EXPECT_TRUE(DirtyKrtHelper(zqDocManagerPtr()->currentDocument(), false).drawings.empty());
    EXPECT_FALSE(publish::isCurrentDrawingInList(list));

    change();
    EXPECT_TRUE(publish::isCurrentDrawingInList(list));
    const int dbmod = database->dbmod;
    ZqString copy;
    for (const bool all : {false, true}) {
        const DirtyKrtHelper helper(zqDocManagerPtr()->currentDocument(), all);
        ASSERT_EQ(helper.drawings.size(), 1u);
        list.entries[0].krtName = plan;
        helper.redirectEntries(list);
        copy = list.entries[0].krtName;
        EXPECT_EQ(list.entries[0].orgSheetPath, plan);
        EXPECT_TRUE(publish::isTemporaryCopy(copy) && copy.ends_with(u"/Plan.krt"));

        // The copy has absolute paths to its files, and its fields show the name of the original drawing.
        const std::string text = readFile(QVXCore::toUtf8(copy));
        EXPECT_NE(text.find("Changed"), std::string::npos);
        EXPECT_NE(text.find(folder / "logo.png"), std::string::npos);
        EXPECT_NE(text.find(folder / "Plan.krt"), std::string::npos);
    }
    EXPECT_FALSE(std::filesystem::exists(QVXCore::toUtf8(copy)));
    EXPECT_EQ(database->dbmod, dbmod);
}

TEST_F(Drawings, getSeparateCopiesWhenTheirNamesAreTheSame)
{
    // Another module adds its data to each drawing that is copied. It expects this drawing to be the current one.
    static ZqArray<ZqString> currentDrawings;
    currentDrawings.clear();
    zqrxRegisterService(u"BGPLOT");
    const auto addData = [] { return currentDrawings.push_back(zqDocManagerPtr()->currentDocument()->fileName), zqOk; };
    zqrxRegisterFunction(u"BGPLOT", u"zqbgCreateBGPlotDict", reinterpret_cast<void*>(+addData));

    change();
    std::filesystem::create_directory(folder / "other");
    writeFile(folder / "other/Plan.krt", drawing);
    const ZqString other = path("other/Plan.krt");
    zqDocManagerPtr()->appContextOpenDocument(other);
    database = zqdbHostApplicationServices()->workingDatabase();
    change();
    const DirtyKrtHelper helper(nullptr, true);
    ASSERT_EQ(helper.drawings.size(), 2u);
    EXPECT_NE(helper.drawings[0].copy, helper.drawings[1].copy);
    EXPECT_EQ(currentDrawings, (ZqArray<ZqString>{plan, other}));
    EXPECT_EQ(zqDocManagerPtr()->currentDocument()->fileName, other);
}

TEST_F(Drawings, leaveNoFilesWhenCopyingFails)
{
    change();
    failAt(1, "beginSave");
    const DirtyKrtHelper helper(zqDocManagerPtr()->currentDocument(), true);
    EXPECT_FALSE(helper.isComplete);
    EXPECT_TRUE(helper.drawings.empty());
    EXPECT_TRUE(std::filesystem::is_empty(QVXCore::toUtf8(zqdbHostApplicationServices()->tempFolder())));
}
