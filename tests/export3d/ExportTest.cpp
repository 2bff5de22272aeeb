// Tests whole exports, from the command to the file.
#include "SeenModel.h"
#include "WriteLimit.h"
#include "export3d/App.h"
#include "export3d/Publisher.h"
#include "host/drawing/Contents.h"
#include "publish/PublishFixture.h"
#include "publish/reactors/ReactorManager.h"
#include "publish/services/Dialogs.h"
#include "qvxcore/Scope.h"

#include <functional>

namespace {

class Export : public PublishFixture {
protected:
    Export()
    {
        writeFile(folder / "house.krt", R"(<drawing version="1">
            <material name="Glass" transparency="60"/><layer name="Panes" material="Glass"/>
            <file name="Site" kind="image" source="site.png"/>
            <layout name="Model">
              <line handle="1" from="0 0" to="1 0"/><circle handle="2" at="0 0" radius="1"/>
              <shell handle="3" layer="Panes" points="0 0; 1 0; 1 1" faces="0 1 2"/>
              <image handle="4" file="Site" at="0 0" u="900 0" v="0 900"/>
            </layout><layout name="Sheet" tab="1"/></drawing>)");
        EXPECT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("house.krt")), zqOk) << printed;
    }

    // Lists the entities in a package by their names in the tree. "clear" marks transparent ones. Empty if there is no
    // package.
    std::string seen(const std::string& name) const
    {
        if (!std::filesystem::exists(folder / name)) return {};
        std::string text;
        for (const SeenModel::Shape& shape : SeenModel(folder / name).shapes) {
            text += (text.empty() ? "" : ", ") + shape.path.substr(shape.path.find('/') + 1);
            if (shape.opacity < 1) text += " clear";
        }
        return text;
    }

    ZqDbObjectId add(std::unique_ptr<ZqDbEntity> entity)
    {
        ZqDbDatabase& drawing = *zqdbHostApplicationServices()->workingDatabase();
        const ZqDbObjectId id = drawing.contents().add(std::move(entity));
        zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace, zqForWrite)->entities.push_back(id);
        return id;
    }

    const std::string everything = "Line [1], Circle [2], Circle [2], 3D solid [3]";
};

// Records the notifications of an export. Tests can also interfere in `onEntity` and `onEnd`.
class Follower : public ZqPublishReactor {
public:
    Follower()
    {
        ZqGlobAddPublishReactor(this);
        ZqGlobAddQXRReactor(&entities);
    }
    ~Follower() override
    {
        ZqGlobRemovePublishReactor(this);
        ZqGlobRemoveQXRReactor(&entities);
    }
    Follower(const Follower&) = delete;
    Follower& operator=(const Follower&) = delete;

    std::string events;
    std::function<void(Zq3dQvxPublisher&)> onEntity = [](Zq3dQvxPublisher&) {};
    std::function<void()> onEnd = [] {};

    void OnAboutToBeginPublishing(ZqPublishBeginJobInfo& info) override
    {
        events += "begin " + QVXCore::toUtf8(zqNativePath(info.dsdData->destinationName).filename().u16string());
    }
    void OnBeginSheet(ZqPublishSheetInfo& info) override
    {
        events += ", " + QVXCore::toUtf8(info.dsdEntry->title);
        ZqGlobalClearCache(); // other modules may clear the cache at any time
    }
    void OnEndPublishing(ZqPublishReactorInfo&) override
    {
        events += ", end";
        std::exchange(onEnd, [] {})();
    }
    void OnCancelledOrFailedPublishing(ZqPublishReactorInfo&) override { events += ", failed"; }

private:
    struct Entities : ZqQXRReactor {
        explicit Entities(Follower& follower) : follower(follower) {}
        void OnSheetMetadata(ZqQXRSheetInfo& info) override
        {
            follower.events += info.is3dSheet ? ", model" : ", sheet";
            info.pageProperties.push_back({u"Scale", u"1:1"});
        }
        void OnEntityMetadata(ZqQXREntityInfo& info) override
        {
            follower.events += " " + QVXCore::toUtf8(info.uniqueId);
            ZqQXRProperty maker{u"Maker", u"Smith"};
            maker.attributes = {{u"qvx", u"urn:mine", u"since", u"1889"}, {u"trade", u"urn:trade", u"since", u"1890"}};
            info.addProperties({{maker, {.name = u"Code", .value = u"7", .mark = u"hidden"}}, u"set"});
            info.addToNode(info.entity->objectId(), info.path, 1);
            info.attach({u"set"}, 1);
            follower.onEntity(*GetQXRReactorMgr()->currentSheetInfo().publisher3d);
        }
        Follower& follower;
    } entities{*this};
};

}

TEST_F(Export, containsWhatTheUserSelects)
{
    const ZqString file = path("out.qvx");
    const struct {
        std::initializer_list<ZqText> answers;
        std::string seen;
    } cases[] = {
        {{u"", u"", u"No"}, everything}, {{u"All", u"Yes", u"No"}, everything + " clear"},
        {{u"Select", u"3 1", u"No", u"No"}, "Line [1], 3D solid [3]"}, {{u"Select", u""}, ""},
        {{u"Select", u"4", u"No", u"No"}, ""}, // an image
        {{u"All"}, ""},                        // cancelled at the second question
    };
    for (const auto& [answers, expected] : cases) {
        std::filesystem::remove(folder / "out.qvx");
        answer(answers);
        export3dQVX(false, file, true);
        EXPECT_EQ(seen("out.qvx"), expected) << printed;
    }
    answer({u"No"});
    printed.clear();
    export3dQVX(false, file, false);
    EXPECT_EQ(seen("out.qvx"), everything);
    EXPECT_NE(printed.find("Image [4]\n"), printed.npos) << printed;
    EXPECT_FALSE(host::commands().isResultIncomplete);
    EXPECT_LT(SeenModel(folder / "out.qvx").view.fieldHeight, 3)
        << "The initial view must fit the model, without the large image that was left out";
}

TEST_F(Export, containsEntitiesSelectedInsideABlock)
{
    writeFile(folder / "site.krt", R"(<drawing version="1">
        <block name="In"><text handle="5" at="3 1" height="1" align="right">deep</text></block>
        <block name="Out"><insert handle="7" block="In" at="10 0" scale="2"/><line handle="8" from="0 0" to="0 5"/></block>
        <layout name="Model"><insert handle="30" block="Out" at="100 0" rotation="90"/><line from="0 0" to="0 900"/></layout>
        </drawing>)");
    ASSERT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("site.krt")), zqOk);
    answer({u"Select", u"30/8 30/7/5", u"No", u"No"});
    export3dQVX(false, path("out.qvx"), true);
    const SeenModel model(folder / "out.qvx");
    ASSERT_EQ(model.shapes.size(), 2u) << printed;
    EXPECT_LT(model.shapes[1].points[0].distanceTo({98, 16, 0}), 1e-3);
    EXPECT_LT(model.view.target.distanceTo({97, 9, 0}), 3) << "The initial view must show the selected entities";
    EXPECT_LT(model.view.fieldHeight, 25);
}

TEST_F(Export, commandWorksOnlyInModelSpace)
{
    static ZqString chosen;
    zqapRegisterDialog(publish::modelFileDialog, [](ZqApHostDialogParams* params) {
        auto& own = *zqrxCast<ZqApHostDialogNavFileParams>(params);
        own.fileName = chosen;
        own.returnCode = !chosen.empty();
        return zqOk;
    });
    for (const char* const name : {"a.QVXX", "a.qvx"}) {
        chosen = path(name);
        run({u"3DQVX"});
        EXPECT_EQ(seen(name), everything + " clear") << printed;
        EXPECT_EQ(CZq3dPublishApp::GetDefaultQvxFormat(), std::string_view(name) == "a.QVXX");
        EXPECT_TRUE(printed.ends_with("Wrote " + (folder / name) + "\n")) << printed;
    }
    EXPECT_FALSE(host::commands().failed);
    const std::size_t files = folder.files();
    chosen.clear();
    run({u"3DQVXPUBLISH"});
    EXPECT_FALSE(host::commands().failed);
    chosen = path("b.qvx");
    zqdbHostApplicationServices()->layoutManager()->setCurrentLayout(u"Sheet");
    run({u"3DQVXPUBLISH"});
    EXPECT_TRUE(host::commands().failed);
    EXPECT_EQ(folder.files(), files);
}

TEST_F(Export, notifiesReactorsThatCanAddProperties)
{
    Follower follower;
    follower.onEntity = [](Zq3dQvxPublisher& publisher) {
        EXPECT_TRUE(publisher.addProperty(u"Price", u"Euro", u"12"));
        EXPECT_TRUE(publisher.addPropertyAttribute(u"Price", u"Euro", {u"shop", u"urn:shop", u"tax", u"19"}));
    };
    answer({u"No"});
    export3dQVX(false, path("a.b.qvx"), false);
    EXPECT_EQ(follower.events, "begin a.b.qvx, a.b, model 1 2 3 4, end");
    EXPECT_EQ(seen("a.b.qvx"), everything + " clear");
    const std::string library = SeenModel(folder / "a.b.qvx").library;
    for (const char* const text : {"Euro", "urn:shop", "Circle", "Smith", "trade:since=\"1890\""})
        EXPECT_NE(library.find(text), library.npos) << text;
    EXPECT_EQ(library.find("Code"), library.npos);
    QVXToolkit::QVXPackageReader package(QVXCore::QVXFile((folder / "a.b.qvx").c_str()), u"");
    QVXToolkit::QVXSection& sheet = *package.getManifest()->sections().at(0);
    sheet.readDescriptor(nullptr);
    for (const char16_t* const name : {u"Scale", u"_Sheet ID"})
        EXPECT_TRUE(sheet.findProperty(name, {}) && sheet.findProperty(name, {})->value().view() != u"");
    EXPECT_FALSE(GetQXRReactorMgr()->currentSheetInfo().publisher3d);
    EXPECT_FALSE(CZq3dPublishApp::instance().CurrentPublisher());

    follower.events.clear();
    follower.onEntity = [](Zq3dQvxPublisher& publisher) { publisher.cancelled = true; };
    const std::string before = readFile(folder / "a.b.qvx");
    export3dQVX(false, path("a.b.qvx"), false);
    EXPECT_EQ(follower.events, "begin a.b.qvx, a.b, model 1, failed");
    EXPECT_EQ(readFile(folder / "a.b.qvx"), before);
}

TEST_F(Export, reactorsCanExportOnlyAfterItHasEnded)
{
    Follower follower;
    follower.onEntity = [this](Zq3dQvxPublisher&) {
        export3dQVX(true, {}, false);
        export3dQVX(false, path("meanwhile.qvx"), false);
    };
    follower.onEnd = [this] { export3dQVX(false, path("b.qvx"), false); };
    answer({u"No", u"No"});
    export3dQVX(false, path("a.qvx"), false);
    EXPECT_EQ(follower.events, "begin a.qvx, a, model 1 2 3 4, endbegin b.qvx, b, model 1 2 3 4, end");
    EXPECT_EQ(seen("meanwhile.qvx"), "");
    for (const char* const name : {"a.qvx", "b.qvx"})
        EXPECT_EQ(seen(name), everything + " clear");
}

TEST_F(Export, offersToOpenTheFile)
{
    const std::string programs = std::getenv("PATH");
    const QVXCore::ScopeExit asBefore([&programs] { setenv("PATH", programs.c_str(), 1); });
    setenv("PATH", folder.path().c_str(), 1);
    const std::string opener = folder / "xdg-open", opened = folder / "opened", file = folder / "a.qvx";
    for (const bool hasProgram : {false, true}) {
        if (hasProgram) writeFile(opener, "#!/bin/sh\necho \"$1\" >" + opened + "\n");
        if (hasProgram) std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
        printed.clear();
        answer({u"Yes"});
        export3dQVX(false, path("a.qvx"), false);
        EXPECT_EQ(printed.find("No program can open this kind of file") != printed.npos, !hasProgram) << printed;
        EXPECT_EQ(readFile(opened), hasProgram ? file + "\n" : "");
    }
}

TEST_F(Export, leavesOutEntitiesThatCannotBeDrawn)
{
    struct Bad : ZqDbEntity {
        bool worldDraw(ZqGiWorldDraw* draw) const override
        {
            const ZqGePoint3d points[] = {{0, 0, 0}, {1, 0, 0}};
            draw->geometry().polyline(2, points);
            throw 7;
        }
    };
    struct Endless : ZqDbEntity {
        bool worldDraw(ZqGiWorldDraw* draw) const override
        {
            draw->geometry().draw(this);
            return draw->geometry().draw(this);
        }
    };
    const ZqDbObjectId bad = add(std::make_unique<Bad>()), endless = add(std::make_unique<Endless>());
    auto lost = std::make_unique<ZqDbCircle>();
    lost->radius = 1e300;
    const ZqDbObjectId nowhere = add(std::move(lost));
    add(std::make_unique<ZqDbLine>());
    answer({u"No"});
    export3dQVX(false, path("a.qvx"), false);
    EXPECT_EQ(seen("a.qvx"), "Line [1], Circle [2], Circle [2], Line [8], 3D solid [3] clear");
    EXPECT_TRUE(std::isfinite(SeenModel(folder / "a.qvx").view.fieldHeight));
    EXPECT_TRUE(host::commands().isResultIncomplete);
    for (const ZqDbObjectId id : {bad, endless, nowhere})
        EXPECT_NE(printed.find("[" + QVXCore::toUtf8(id.handle()) + "]\n"), printed.npos) << printed;
}

TEST_F(Export, missesNothingIfDrawingsLinkToEachOther)
{
    for (const auto& [name, other] : {std::pair<std::string, std::string>{"east", "west"}, {"west", "east"}})
        writeFile(folder / (name + ".krt"),
            "<drawing version=\"1\"><block name=\"Next\" path=\"" + other +
                ".krt\"/><block name=\"Frame\"><insert block=\"Next\" at=\"0 0\"/></block>"
                "<layout name=\"Model\"><insert block=\"Next\" at=\"0 0\"/><insert block=\"Frame\" at=\"9 0\"/>"
                "<line from=\"0 0\" to=\"1 0\"/></layout></drawing>");
    ASSERT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("east.krt")), zqOk) << printed;
    answer({u"No"});
    export3dQVX(false, path("a.qvx"), false);
    EXPECT_EQ(SeenModel(folder / "a.qvx").shapes.size(), 3u)
        << "The model must contain the drawing's own line, and that of the linked drawing twice";
    EXPECT_EQ(printed.find("Left out"), printed.npos) << printed;
    EXPECT_FALSE(host::commands().isResultIncomplete);
}

TEST_F(Export, keepsTheOldFileUnlessTheNewOneIsComplete)
{
    for (int i = 0; i < 3000; ++i) {
        auto line = std::make_unique<ZqDbLine>();
        line->end = {double(std::rand()), double(std::rand()), 1};
        add(std::move(line));
    }
    create_directory(folder.path() / "a.qvx");
    writeFile(folder / "b.qvx", "old");
    const std::string drawing = readFile(folder / "house.krt");
    const std::size_t files = folder.files();
    for (const char* const name : {"a.qvx", "b.qvx", "house.krt", "none/c.qvx", ""}) {
        const WriteLimit fullDisk(20'000);
        host::commands().failed = false;
        printed.clear();
        export3dQVX(false, *name ? path(name) : ZqString(), false);
        EXPECT_TRUE(host::commands().failed) << name;
        EXPECT_NE(printed, "") << name;
    }
    EXPECT_EQ(folder.files(), files);
    EXPECT_EQ(readFile(folder / "b.qvx"), "old");
    EXPECT_EQ(readFile(folder / "house.krt"), drawing);

    // The failed exports have no effect on the next one, and neither has an earlier selection.
    Zq3dQvxConfig& config = CZq3dPublishApp::instance().get3dQvxPublishOptions();
    publish::selectPicked(config, {{zqdbHostApplicationServices()->workingDatabase()->objectByHandle(u"2"), {}}});
    config.allObjects = false;
    export3dQVX(false, path("house.krt"), false);
    answer({u"No"});
    export3dQVX(false, path("b.qvx"), false);
    EXPECT_TRUE(seen("b.qvx").starts_with("Line [1]")) << printed;
}
