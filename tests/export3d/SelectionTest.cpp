// Tests which entities go into a model, their names there, and their places in the tree.
#include "export3d/Selection.h"
#include "export3d/ClassNames.h"
#include "export3d/EntityRecord.h"
#include "export3d/NavTree.h"
#include "host/drawing/Contents.h"
#include "publish/PublishFixture.h"

using namespace publish;

class Selection : public PublishFixture {
protected:
    // Opens a drawing that can show the linked garden.krt, which contains the linked gate.krt.
    ZqDbDatabase& open(const std::string& blocks, const std::string& model)
    {
        writeFile(folder / "gate.krt", R"(<drawing version="1"><layout name="Model">
            <circle handle="1" at="0 0" radius="1"/></layout></drawing>)");
        writeFile(folder / "garden.krt", R"(<drawing version="1">
            <layer name="Trees"/><layer name="Off" off="yes"/><block name="Gate" path="gate.krt"/>
            <layout name="Model">
              <line handle="1" layer="Trees" from="0 0" to="1 0"/>
              <line handle="2" layer="Off" from="0 0" to="1 0"/>
              <line handle="3" visible="no" from="0 0" to="1 0"/>
              <attdef handle="4" tag="NO" at="0 0" height="1">x</attdef>
              <insert handle="5" block="Gate" at="0 0"/>
              <line handle="6" from="0 0" to="2 0"/>
            </layout></drawing>)");
        writeFile(folder / "house.krt",
            R"(<drawing version="1"><layer name="Trees"/><layer name="Frozen" frozen="yes"/>
            <layer name="Notes" plot="no"/><block name="Garden" path="garden.krt"/>)" +
                blocks + "<layout name=\"Model\">" + model + "</layout></drawing>");
        EXPECT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("house.krt")), zqOk) << printed;
        return *zqdbHostApplicationServices()->workingDatabase();
    }

    // Lists the selected entities, each with the index of its path, followed by all paths.
    std::string selection() const
    {
        const auto handle = [](ZqDbObjectId id) { return QVXCore::toUtf8(id.handle()); };
        std::string text;
        for (const auto& [id, pathIndex] : config.entityRefs)
            text += handle(id) + '@' + std::to_string(pathIndex) + ' ';
        for (const auto& path : config.refPaths) {
            text += '/';
            for (const ZqDbObjectId id : path)
                text += handle(id) + '/';
        }
        return text;
    }

    // Describes the tree of the selected entities. Each level is indented by one more space.
    std::string treeOf(const Zq3dQvxPropNav::Grouping& grouping) const
    {
        Zq3dQvxPropNav tree(grouping);
        int key = 0;
        for (const auto& [id, pathIndex] : config.entityRefs) {
            const auto entity = zqdbOpen<ZqDbEntity>(id);
            tree.addEntity({entity.get(), &config.refPaths[size_t(pathIndex)], {++key}});
            tree.addEntity({entity.get(), &config.refPaths[size_t(pathIndex)], {}}); // without shapes
        }
        std::string text;
        const auto describe = [&](const auto& self, const Zq3dQvxNavTreeNode& node, const std::string& margin) -> void {
            text += margin + QVXCore::toUtf8(node.name()) + (node.isGroup() ? ":" : node.isBlockReference() ? "*" : "");
            for (const int known : node.keys())
                text += " #" + std::to_string(known);
            text += (node.count() ? " " + std::to_string(node.count()) : "") + '\n';
            for (const Zq3dQvxNavTreeNode* const child : node.children())
                self(self, *child, margin + ' ');
        };
        describe(describe, *tree.rootNode(), "");
        return text;
    }

    Zq3dQvxConfig config;
};

TEST_F(Selection, containsEverythingThatCanBeExported)
{
    const std::string line = R"(from="0 0" to="1 0"/>)";
    const struct {
        const char* what;
        std::string blocks, model;
        const char* selected;
    } cases[] = {
        // Invisible entities are selected, too, but the export skips them later.
        {"entities on frozen layers, or layers that are not plotted, are left out", "",
            "<line handle=\"1\" " + line + "<line layer=\"Frozen\" " + line + "<line layer=\"Notes\" " + line +
                "<line handle=\"2\" visible=\"no\" " + line,
            "1@0 2@0 /"},
        {"a block reference counts as one entity, and is left out if its block is empty",
            "<block name=\"Empty\"/><block name=\"Nothing\"><insert block=\"Empty\" at=\"0 0\"/></block><block "
            "name=\"Post\"><line " +
                line + "<insert block=\"Nothing\" at=\"0 0\"/></block>",
            R"(<insert block="Nothing" at="0 0"/><insert handle="1" block="Post" at="0 0"/>)", "1@0 /"},
        {"a linked drawing is replaced by its visible entities, followed by the attributes of the reference", "",
            R"(<insert handle="a" block="Garden" at="0 0"><attribute handle="c" tag="T" at="0 0" height="1">x</attribute>
               <attribute tag="U" at="0 0" height="1" invisible="yes">x</attribute>
               <attribute layer="Frozen" tag="V" at="0 0" height="1">x</attribute></insert>
               <insert block="Garden" visible="no" at="0 0"/><line handle="b" )" +
                line,
            "1@1 1@2 6@3 C@3 B@0 //A//A/5//A/"},
    };
    for (const auto& [what, blocks, model, selected] : cases) {
        selectAll(config, open(blocks, model));
        EXPECT_EQ(selection(), selected) << what;
    }
}

TEST_F(Selection, skipsInfiniteLinesAndToleratesRecursiveBlocks)
{
    ZqDbDatabase& drawing = open("<block name=\"Round\"/>", R"(<insert handle="1" block="Round" at="0 0"/>)");
    const auto model = zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace);
    const ZqDbObjectId reference = model->entities[0];
    const auto round = zqdbOpen<ZqDbBlockTableRecord>(zqdbOpen<ZqDbBlockReference>(reference)->blockTableRecord);
    const ZqDbObjectId ray = drawing.contents().add(std::make_unique<ZqDbRay>());
    for (const auto& id : {ray, drawing.contents().add(std::make_unique<ZqDbXline>())}) {
        round->entities.push_back(id);
        model->entities.push_back(id);
    }
    selectAll(config, drawing);
    EXPECT_EQ(selection(), "/");
    round->entities.push_back(reference);
    selectAll(config, drawing);
    EXPECT_EQ(selection(), "1@0 /");
}

TEST_F(Selection, losesHiddenAndMissingEntitiesWhenRefreshed)
{
    ZqDbDatabase& drawing = open("<block name=\"Yard\"><insert handle=\"c\" block=\"Garden\" at=\"0 0\"/></block>",
        R"(<line handle="1" from="0 0" to="1 0"/><line handle="2" layer="Trees" from="0 0" to="1 0"/>
           <insert handle="a" block="Yard" at="0 0"/><line handle="3" from="0 0" to="1 0"/>)");
    const auto at = [&](ZqText handle) { return drawing.objectByHandle(handle); };
    selectPicked(config, {{at(u"c"), {at(u"a")}}, {at(u"1"), {}}, {at(u"2"), {}}, {{}, {}}, {at(u"3"), {}}});
    zqdbOpen<ZqDbLayerTableRecord>(zqdbOpen<ZqDbEntity>(at(u"2"))->layerId)->isFrozen = true;
    refreshSelection(config);
    EXPECT_EQ(selection(), "1@0 3@0 1@2 1@3 6@4 //A//A/C//A/C/5//A/C/");
}

TEST_F(Selection, isGroupedInATree)
{
    ZqDbDatabase& drawing = open(
        R"(<block name="Post"><circle handle="c" at="0 0" radius="1"/><line handle="d" from="0 0" to="1 0"/></block>)",
        R"(<line handle="1" from="0 0" to="1 0"/><line handle="2" layer="Trees" from="0 0" to="1 0"/>
               <insert handle="a" block="Post" at="0 0"/><insert handle="b" block="Garden" at="0 0"/>)");
    selectAll(config, drawing);
    EXPECT_EQ(treeOf({}), R"(noName 6
 0: 4
  Line [1] #1
  Block reference - Post #3
  Circle [1] #5
  Line [6] #6
 Trees: 2
  Line [2] #2
  Line [1] #4
)");
    EXPECT_EQ(treeOf({.byXref = true}), R"(noName 6
 0: 2
  Line [1] #1
  Block reference - Post #3
 Trees: 1
  Line [2] #2
 garden 3
  Trees: 1
   Line [1] #4
  gate 1
   0: 1
    Circle [1] #5
  0: 1
   Line [6] #6
)");
    const auto at = [&](ZqText handle) { return drawing.objectByHandle(handle); };
    selectPicked(config, {{at(u"c"), {at(u"a")}}, {at(u"d"), {at(u"a")}}, {at(u"1"), {}}});
    EXPECT_EQ(treeOf({.byLayer = false}), R"(noName 2
 Block reference - Post*
  Circle [C] #1
  Line [D] #2
 Line: 1
  Line [1] #3
)");
}

TEST(ClassNames, areReadable)
{
    struct Bench : ZqDbPolyline {
        ZqRxClass* isA() const override { return newZqRxClass(u"Bench", u"ZqDbPolyline"); }
    };
    const struct {
        const ZqRxClass* type;
        ZqText name;
    } classes[] = {
        {ZqDbPolyline::desc(), u"Polyline"},
        {ZqDbRay::desc(), u"Ray"},
        {newZqRxClass(u"ZqDbArcDimension", u"ZqDbEntity"), u"Arc length dimension"},
        {newZqRxClass(u"ZqDbPlaneSurface", u"ZqDbEntity"), u"Plane surface"},
        {newZqRxClass(u"ZqDbHelix", u"ZqDbEntity"), u"Helix"},
        {Bench().isA(), u"Bench"},
        {nullptr, u"NULL"},
    };
    for (const auto& [type, name] : classes)
        EXPECT_EQ(Zq3dPublishUtils::getClassDisplayName(type), name);

    ZqDbDatabase drawing(true);
    const auto layer = zqdbOpen<ZqDbLayerTableRecord>(drawing.layerZero);
    for (const auto& [whole, name] :
        std::initializer_list<std::pair<ZqText, ZqText>>{{u"Trees", u""}, {u"garden|Trees", u"Trees"},
            {u"*CVAN_SYSTEM_LIGHTS", u"*CVAN_SYSTEM_LIGHTS"}, {u"garden|", u""}, {u"|Trees", u""}}) {
        layer->name = whole;
        ZqString found = u"before";
        EXPECT_TRUE(Zq3dPublishUtils::getSymbolName(drawing.layerZero, found));
        EXPECT_EQ(found, whole);
        found.clear();
        EXPECT_EQ(Zq3dPublishUtils::getDependentSymbolName(*layer, found) == zqOk, !name.empty());
        EXPECT_EQ(found, name);
    }

    EXPECT_EQ(Zq3dPublishUtils::encodeBase64Name(u"abc"), "YWJj");
    EXPECT_EQ(Zq3dPublishUtils::encodeBase64Name(u"\u07FF?"), "378_"); // bytes 223, 191, 63
    EXPECT_EQ(Zq3dPublishUtils::encodeBase64Name(u""), "");
}
