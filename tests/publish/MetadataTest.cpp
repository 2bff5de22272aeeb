#include "publish/reactors/Metadata.h"
#include "PublishFixture.h"
#include "host/metadata/ReactorMgr.h"
#include "host/plot/Sheet.h"
#include "publish/reactors/ReactorManager.h"
#include "qvxcore/Utf.h"

namespace {

// Returns a property for every block except "Plain".
struct Blocks : IPublishMgdServicesHost {
    bool isReadable = true;
    bool isOpen = false;

    void openTemplate(ZqText) override { isOpen = isReadable; }
    bool isTemplateOpen() override { return isOpen; }
    bool lastOpenSucceeded() override { return isOpen; }
    ZqArray<ZqQXRProperty> blockProperties(ZqDbObjectId reference, const ZqArray<ZqDbObjectId>&) override
    {
        const auto open = zqdbOpen<ZqDbBlockReference>(reference);
        const ZqString name = zqdbOpen<ZqDbBlockTableRecord>(open->blockTableRecord)->name;
        return name == u"Plain" ? ZqArray<ZqQXRProperty>() : ZqArray<ZqQXRProperty>{{u"Block", name}};
    }
    void closeTemplate() override { isOpen = false; }
};

// A plate with a bolt.
constexpr auto plate = R"(<drawing version="1">
    <block name="Bolt"><line handle="10" from="0 0" to="1 1"/><hatch handle="11" points="0 0 9 0 9 9"/></block>
    <block name="Plain"><line handle="30" from="0 0" to="1 1"/></block>
    <block name="Plate">
        <insert handle="20" block="Bolt" at="5 5"><attribute handle="21" tag="M" at="0 0" height="1">8</attribute></insert>
        <line handle="22" from="0 0" to="1 1"/>
        <insert handle="23" block="Plain" at="5 5"/>
    </block>
    <layout name="Model" model="yes" media="A4">
        <insert handle="40" block="Plate" at="5 5"/><line handle="41" from="0 0" to="1 1"/>
    </layout>
</drawing>)";

}

class MetadataReactors : public PublishFixture {
protected:
    MetadataReactors()
    {
        writeFile(folder / "template.blk", "");
        writeFile(folder / "plate.krt", plate);
        EXPECT_EQ(drawing.readKrtFile(path("plate.krt")), zqOk) << printed;
        list.sheetType = list.oneQvx;
        list.includeBlockInfo = true;
        list.blockTemplatePath = path("template.blk");
        setPublishMgdServicesHost(&blocks);
        jobs.beginJobInfo = {{&list}, ZqPlGetHostAppServices()->plotLogger()};
    }
    ~MetadataReactors() override { setPublishMgdServicesHost(nullptr); }

    void plot()
    {
        ZqPlDSDEntry entry;
        entry.sheetIdentifier = u"sheet 1";
        jobs.sheetInfo = {&entry, nullptr};
        jobs.SendBeginSheet();
        const auto layout = zqdbOpen<ZqDbLayout>(drawing.currentLayout);
        const auto device = zqplPlotConfigManagerPtr()->config(u"KRT To PDF.kpc");
        host::DisplayList page;
        EXPECT_EQ(host::drawSheet(layout->objectId(), *layout, *device, nullptr, page), zqOk);
    }

    // Lists the node of each object. "40-20: 2" means that object 20, seen through the block reference 40, belongs to
    // node 2.
    static ZqString nodes()
    {
        ZqString all;
        for (const auto& [place, node] : service().collected().nodeOf) {
            for (const ZqDbObjectId reference : place.first)
                all += reference.handle() + u'-';
            all += place.second.handle() + u": " + QVXCore::toUtf16(std::to_string(node)) + u", ";
        }
        return all;
    }

    static host::ReactorMgr& service() { return host::reactorMgr(); }

    Blocks blocks;
    ZqDbDatabase drawing;
    ZqPlDSDData list;
    ZqPublishReactorManager& jobs = *ZqPublishGetReactorMgr();
};

TEST_F(MetadataReactors, linkTheContentsOfABlockToItsProperties)
{
    jobs.SendAboutToBeginPublishingNotification();
    plot();
    const auto& sheet = service().currentSheetInfo().pageProperties;
    ASSERT_EQ(sheet.size(), 1u);
    EXPECT_EQ(sheet[0].name + u'=' + sheet[0].value + u' ' + sheet[0].mark, u"_Sheet ID=sheet 1 hidden");

    EXPECT_EQ(nodes(), u"40: 1, 40-20: 2, 40-22: 1, 40-20-10: 2, 40-20-11: 2, 40-20-21: 2, 40-23-30: 1, ");
    const auto& found = service().collected();
    EXPECT_EQ(found.attached.at(1), (std::set<ZqString>{u"BRIX-40"}));
    EXPECT_EQ(found.attached.at(2), (std::set<ZqString>{u"BRIX-40-20", u"BRIX-40-20-11"}));
    EXPECT_EQ(found.sets.at(u"BRIX-40-20").properties.at(0).value, u"Bolt");
    EXPECT_EQ(found.sets.at(u"BRIX-40-20-11").properties.at(0).value, u"AssignNodeToHatches");

    jobs.SendEndNotification();
    EXPECT_FALSE(blocks.isOpen);
    EXPECT_EQ(nodes(), u"");
}

TEST_F(MetadataReactors, leaveOutUnavailableInformation)
{
    const struct {
        const char* what;
        std::function<void()> change;
        int reactors;
        ZqString nodes;
        const char* log;
    } cases[] = {
        // Each case continues with the list of the previous one.
        {"the list does not ask for blocks", [&] { list.includeBlockInfo = false; }, 1, u"40-20-11: 1, ", ""},
        {"hatches are switched off, too", [&] { zqedSetVar(u"PUBLISHHATCH", 0); }, 1, u"", ""},
        {"the template for blocks is missing", [&] { list.includeBlockInfo = true, list.blockTemplatePath += u"x"; }, 1,
            u"", "was not found"},
        {"the template cannot be read", [&] { list.blockTemplatePath.pop_back(), blocks.isReadable = false; }, 1, u"",
            "be read"},
        {"no module can read templates", [&] { setPublishMgdServicesHost(nullptr); }, 1, u"", "be read"},
        {"plots on devices have no metadata", [&] { list.sheetType = list.devices; }, 0, u"", ""},
        {"PDF files have no metadata", [&] { list.sheetType = list.onePdf; }, 0, u"", ""},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.what);
        expected.change();
        std::filesystem::remove(folder / "home/plot.log");
        ZqPlPlotLogger& log = *ZqPlGetHostAppServices()->plotLogger();
        log.startJob({}, 1, {}, {}, {}, 0);
        jobs.SendAboutToBeginPublishingNotification();
        jobs.SendAboutToBeginPublishingNotification(); // the previous job may have ended without a notification
        EXPECT_EQ(service().reactors.count(), expected.reactors);
        plot();
        EXPECT_EQ(nodes(), expected.nodes);
        EXPECT_NE(readFile(folder / "home/plot.log").find(expected.log), std::string::npos);
        jobs.SendOnCancelledOrFailedNotification();
        jobs.SendOnCancelledOrFailedNotification(); // a failed job sends this twice
        EXPECT_EQ(service().reactors.count(), 0);
    }

    list.sheetType = list.oneQvx;
    jobs.SendAboutToBeginPublishingNotification(); // this job ends without a notification
    list.sheetType = list.devices;
    jobs.SendAboutToBeginPublishingNotification();
    EXPECT_EQ(service().reactors.count(), 0) << "The metadata of the previous job must not be added to this one";
}
