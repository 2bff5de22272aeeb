#include "HostFixture.h"

class Layouts : public HostFixture {
protected:
    Layouts()
    {
        writeFile(folder / "plan.krt",
            R"(<drawing version="1">
                 <pagesetup name="Large" media="A0" scale="1:50"/>
                 <layout name="Ground" tab="1" pagesetup="Large" media="A1"><viewport at="0 0" size="9 9"/></layout>
                 <layout name="Roof" tab="2"/>
               </drawing>)");
        EXPECT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("plan.krt")), zqOk) << printed;
        drawing = zqdbHostApplicationServices()->workingDatabase();
    }

    ZqDbPtr<ZqDbLayout> layout(ZqText name, ZqDbOpenMode mode = zqForRead) const
    {
        return zqdbOpen<ZqDbLayout>(manager.findLayoutNamed(name), mode);
    }

    ZqLayoutManager& manager = *zqdbHostApplicationServices()->layoutManager();
    ZqDbDatabase* drawing;
};

TEST_F(Layouts, canBeFoundByNameAndMadeCurrent)
{
    EXPECT_EQ(manager.activeLayoutName(), u"Model");
    EXPECT_EQ(manager.activeLayoutName(false), u"");
    EXPECT_EQ(manager.setCurrentLayout(u"ground"), zqOk);
    EXPECT_EQ(manager.activeLayoutName(false), u"Ground");
    EXPECT_EQ(manager.activeLayoutBlock(), layout(u"Ground")->blockTableRecordId);
    EXPECT_EQ(manager.setCurrentLayout(u"Cellar"), zqFailed);
    EXPECT_EQ(manager.activeLayoutName(), u"Ground");
    EXPECT_EQ(zqdbGetDbmod(drawing) & ~zqedGetDbModIgnoreMask(), 0); // not a change that the user is asked to save
}

TEST_F(Layouts, copyThePlotSettingsOfPageSetups)
{
    const auto settingsOf = [](const ZqDbPlotSettings& s) {
        return std::tuple(s.plotSettingsName, s.canonicalMediaName, s.paperWidth, s.plotScale(), s.modelType);
    };
    EXPECT_EQ(settingsOf(*layout(u"Ground")), std::tuple(u"Large", u"A1", 841, 0.02, false));

    const auto large =
        zqdbOpen<ZqDbPlotSettings>(zqdbOpen<ZqDbDictionary>(drawing->plotSettingsDictionary)->at(u"large"));
    ASSERT_TRUE(large);
    EXPECT_EQ(layout(u"Model", zqForWrite)->copyFrom(large.get()), zqOk);
    EXPECT_EQ(settingsOf(*layout(u"Model")), std::tuple(u"Large", u"A0", 1189, 0.02, true)); // still model space
    EXPECT_EQ(layout(u"Model")->layoutName, u"Model");
    EXPECT_NE(drawing->dbmod, 0);

    const ZqDbLine line;
    EXPECT_EQ(layout(u"Roof")->copyFrom(&line), zqNotApplicable);
    EXPECT_EQ(layout(u"Roof")->paperWidth, 0);
}

TEST_F(Layouts, saveTheirExtensionDictionary)
{
    const ZqText key = u"ZqPublish_PlotSettingsOverride";
    {
        const auto roof = layout(u"Roof", zqForWrite);
        EXPECT_TRUE(roof->extensionDictionary().isNull());
        ASSERT_EQ(roof->createExtensionDictionary(), zqOk);
        auto settings = std::make_unique<ZqDbPlotSettings>();
        settings->canonicalMediaName = u"A5";
        ZqDbObjectId id;
        const auto extension = zqdbOpen<ZqDbDictionary>(roof->extensionDictionary(), zqForWrite);
        EXPECT_EQ(extension->add(key, std::move(settings), id), zqOk);
        EXPECT_EQ(extension->add(key, std::make_unique<ZqDbPlotSettings>(), id), zqNotApplicable);
    }
    const ZqString handle = manager.findLayoutNamed(u"Roof").handle();
    ASSERT_EQ(drawing->saveAs(path("plan.krt")), zqOk);

    ZqDbDatabase again;
    ASSERT_EQ(again.readKrtFile(path("plan.krt")), zqOk) << printed;
    const ZqDbObjectId id = again.objectByHandle(handle); // handles stay the same when a drawing is saved and read
    const auto roof = zqdbOpen<ZqDbLayout>(id);
    ASSERT_TRUE(roof);
    const auto extension = zqdbOpen<ZqDbDictionary>(roof->extensionDictionary(), zqForWrite);
    const ZqDbObjectId kept = extension->at(key);
    EXPECT_EQ(zqdbOpen<ZqDbPlotSettings>(kept)->paperWidth, 148);
    EXPECT_EQ(extension->remove(key), zqOk);
    ZqStatus status = zqOk;
    EXPECT_FALSE(zqdbOpen<ZqDbPlotSettings>(kept, zqForRead, &status));
    EXPECT_EQ(status, zqFailed); // it was deleted
    EXPECT_FALSE(zqdbOpen<ZqDbLine>(id, zqForRead, &status));
    EXPECT_EQ(status, zqNotApplicable); // it has another class
}

TEST_F(Layouts, invalidPlotSettingsAreRejected)
{
    ZqPlotSettingsValidator& validator = *zqdbHostApplicationServices()->plotSettingsValidator();
    ZqDbPlotSettings settings(true);
    EXPECT_EQ(validator.setPlotType(settings, 4), zqNotApplicable); // there is no window yet
    EXPECT_EQ(validator.setPlotWindowArea(settings, 5, 5, 5, 9), zqNotApplicable);
    EXPECT_EQ(validator.setPlotWindowArea(settings, 0, 0, std::nan(""), 9), zqNotApplicable);
    EXPECT_EQ(settings.window[3], 0);
    EXPECT_EQ(validator.setPlotWindowArea(settings, 0, 0, 5, 9), zqOk);
    EXPECT_EQ(validator.setPlotType(settings, 4), zqOk);
    EXPECT_EQ(validator.setPlotType(settings, 5), zqNotApplicable); // only sheets can be plotted as a layout
    EXPECT_EQ(settings.plotType, 4);
}

TEST_F(Layouts, modulesDecideWhetherViewportsAreOutOfDate)
{
    struct Judge : ZqDbViewportExclusiveViewportPE {
        bool isOutOfDate(const ZqDbViewport& viewport, bool) const override { return viewport.width == 9; }
    } judge;
    EXPECT_FALSE(zqedIsAnyViewPortOutOfDate_DB(drawing));
    ZqDbViewportExclusiveViewportPE::current = &judge;
    EXPECT_TRUE(zqedIsAnyViewPortOutOfDate_DB(drawing));
    ZqDbViewportExclusiveViewportPE::current = nullptr;
}

TEST_F(Layouts, idsOfADeletedDrawingAreInvalid)
{
    ZqDbObjectId id;
    {
        const ZqDbDatabase other(true);
        id = other.layerZero;
        EXPECT_EQ(id.database(), &other);
    }
    EXPECT_EQ(id.database(), nullptr);
    EXPECT_EQ(id.handle(), u"");
    EXPECT_FALSE(zqdbOpen<ZqDbLayerTableRecord>(id));
}
