#include "HostFixture.h"

#include <array>

class Entities : public HostFixture {
protected:
    // Returns a model space with these entities. They can refer to the blocks "Step" and "Stair".
    const ZqDbBlockTableRecord& model(const std::string& entities)
    {
        writeFile(folder / "plan.krt",
            "<drawing version=\"1\"><layer name=\"Off\" off=\"yes\"/><block name=\"Step\" base=\"1 0\"><line from=\"1 "
            "0\" to=\"3 1\"/>"
            "<attdef tag=\"A\" at=\"900 900\" height=\"9\">unseen</attdef>"
            "<line layer=\"Off\" from=\"0 0\" to=\"900 0\"/></block><block name=\"Stair\">"
            "<insert block=\"Step\" at=\"0 0\"/><insert block=\"Step\" at=\"2 1\"/></block>"
            "<layout name=\"Model\">" +
                entities + "</layout></drawing>");
        EXPECT_EQ(drawing.readKrtFile(path("plan.krt")), zqOk) << printed;
        return *zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace);
    }

    ZqDbDatabase drawing;
};

TEST_F(Entities, extentsIncludeEverythingThatIsDrawn)
{
    struct Case {
        const char* entity;
        double minX, minY, maxX, maxY;
        double tolerance = 1e-3;
    };
    const Case cases[] = {
        {"<line from=\"1 5\" to=\"3 2\"/>", 1, 2, 3, 5}, {"<circle at=\"5 5\" radius=\"2\"/>", 3, 3, 7, 7},
        {"<circle at=\"5 5\" radius=\"2\" normal=\"1 0 0\"/>", 5, 3, 5, 7}, // seen from its edge
        {"<arc at=\"0 0\" radius=\"10\" start=\"45\" end=\"180\"/>", -10, 0, 7.0710678, 10},
        {"<arc at=\"0 0\" radius=\"10\" start=\"270\" end=\"90\"/>", 0, -10, 10, 10},
        {"<arc at=\"0 0\" radius=\"10\" start=\"212\" end=\"572\"/>", -10, -10, 10, 10}, // a full turn
        {"<arc at=\"0 0\" radius=\"10\" start=\"462\" end=\"102\"/>", -10, -10, 10, 10},
        {"<polyline points=\"0 0 10 0\" width=\"2\"/>", 0, -1, 10, 1},
        {"<polyline points=\"0 0 10 0\" widths=\"0 4 0 0\"/>", 0, -2, 10, 2},
        {"<polyline points=\"0 0 10 0\" bulges=\"1 0\"/>", 0, -5, 10, 0},
        {"<polyline points=\"0 0 10 0\" bulges=\"-1 0\" width=\"2\"/>", -1, 0, 11, 6, 0.03},
        {"<polyline points=\"0 0 10 0 10 10\" width=\"2\"/>", 0, -1, 11, 10}, // including its sharp corner
        {"<polyline points=\"5 5 -5 5\" bulges=\"0.41421356 0\" width=\"4\"/>", -6.4142136, 3.5857864, 6.4142136,
            9.0710678, 0.03},
        {"<polyline points=\"0 0 4 0 4 4\" bulges=\"0 0 1\" closed=\"yes\"/>", -0.8284271, 0, 4, 4.8284271},
        {"<polyline points=\"3 5 103 47\" bulges=\"1e-15 0\"/>", 3, 5, 103, 47},
        {"<hatch points=\"0 0 10 0\" bulges=\"1 1\"/>", 0, -5, 10, 5},
        {"<hatch points=\"3 4 -3 -4\" bulges=\"-1 -1\" spacing=\"3\"/>", -5, -3, 5, 3}, // only as large as its lines
        {"<line from=\"0 0\" to=\"2 0\" normal=\"0 1 0\" thickness=\"3\"/>", 0, 0, 2, 3},
        {"<circle at=\"5 5\" radius=\"2\" normal=\"1 0 0\" thickness=\"-4\"/>", 1, 3, 5, 7},
        {"<mesh columns=\"2\" points=\"0 0; 4 0; 0 3 1; 5 3 1\"/>", 0, 0, 5, 3},
        {"<shell points=\"0 0; 4 0; 4 7 1; 90 90\" faces=\"0 1 2\"/>", 0, 0, 4, 7}, // no face uses the last point
        {"<insert block=\"Step\" at=\"10 10\"/>", 10, 10, 12, 11},
        {"<insert block=\"Step\" at=\"10 10\" scale=\"10 -1\" rotation=\"90\"/>", 10, 10, 11, 30},
        {"<insert block=\"Stair\" at=\"0 0\" scale=\"2\"/>", 0, 0, 8, 4},
        {"<insert block=\"Step\" at=\"1 1\" normal=\"0 0 -1\"/>", -1, 1, 1, 2}, // seen from behind
    };
    for (const auto& [entity, minX, minY, maxX, maxY, tolerance] : cases) {
        SCOPED_TRACE(entity);
        ZqGePoint3d min, max;
        ASSERT_TRUE(zqdbOpen<ZqDbEntity>(model(entity).entities.at(0))->getGeomExtents(min, max));
        EXPECT_NEAR(min.x, minX, tolerance);
        EXPECT_NEAR(min.y, minY, tolerance);
        EXPECT_NEAR(max.x, maxX, tolerance);
        EXPECT_NEAR(max.y, maxY, tolerance);
    }
    ZqGePoint3d min, max;
    const auto hidden = zqdbOpen<ZqDbEntity>(model("<circle at=\"5 5\" radius=\"2\" visible=\"no\"/>").entities.at(0));
    EXPECT_FALSE(hidden->getGeomExtents(min, max));
}

TEST_F(Entities, extentsOfModelSpaceIgnoreBlocksOnHiddenLayers)
{
    writeFile(folder / "plan.krt",
        R"(<drawing version="1"><layer name="Off" off="yes"/><layer name="Walls"/>
           <block name="Wall"><line layer="Walls" from="0 0" to="9 0"/></block><layout name="Model">
             <circle at="5 5" radius="2"/><insert layer="Off" block="Wall" at="99 0"/></layout></drawing>)");
    writeFile(folder / "site.krt",
        R"(<drawing version="1"><block name="Plan" path="plan.krt"/>
           <layout name="Model"><insert block="Plan" at="0 0"/></layout></drawing>)");
    for (const char* const file : {"plan.krt", "site.krt"}) {
        ASSERT_EQ(drawing.readKrtFile(path(file)), zqOk) << printed;
        ZqGePoint3d min, max;
        EXPECT_TRUE(drawing.getExtents(min, max));
        EXPECT_EQ(max.x, 7) << file;
    }
}

TEST_F(Entities, textIsAlignedAtItsPosition)
{
    const auto& entities = model("<text at=\"100 0\" height=\"10\">Hall</text>"
                                 "<text at=\"100 0\" height=\"10\" align=\"center\">Hall</text>"
                                 "<text at=\"100 0\" height=\"10\" align=\"right\" width=\"2\">Hall</text>")
                               .entities;
    ZqGePoint3d min[3], max[3];
    for (int i = 0; i < 3; ++i)
        ASSERT_TRUE(zqdbOpen<ZqDbText>(entities.at(i))->getGeomExtents(min[i], max[i]));
    const double width = max[0].x - min[0].x;
    EXPECT_NEAR(min[0].x, 100, 1e-6);
    EXPECT_NEAR(max[0].y, 10, 1);
    EXPECT_NEAR(min[1].x, 100 - width / 2, 1e-6);
    EXPECT_NEAR(min[2].x, 100 - 2 * width, 1e-6);
}

TEST_F(Entities, slantedTextIsAlignedByItsBaseline)
{
    const auto& entities = model("<text at=\"100 0\" height=\"10\" align=\"right\">HH</text>"
                                 "<text at=\"100 0\" height=\"10\" align=\"right\" oblique=\"45\">HH</text>"
                                 "<text at=\"100 0\" height=\"10\" align=\"right\" oblique=\"-45\">HH</text>")
                               .entities;
    ZqGePoint3d min[3], max[3];
    for (int i = 0; i < 3; ++i)
        ASSERT_TRUE(zqdbOpen<ZqDbText>(entities.at(i))->getGeomExtents(min[i], max[i]));
    EXPECT_NEAR(min[1].x, min[0].x, 1e-6);
    EXPECT_NEAR(max[1].x, max[0].x + 10, 1e-6);
    EXPECT_NEAR(min[2].x, min[0].x - 10, 1e-6);
    EXPECT_NEAR(max[2].x, max[0].x, 1e-6);
}

TEST_F(Entities, textWithoutHeightGetsADefaultHeight)
{
    ZqGePoint3d min, max;
    ASSERT_TRUE(zqdbOpen<ZqDbText>(model("<text at=\"20 30\">H</text>").entities.at(0))->getGeomExtents(min, max));
    EXPECT_NEAR(max.y - min.y, 2.5, 0.01);
}

namespace {

// Records what an entity draws, in the coordinates that the entity uses.
class DrawRecorder : public ZqGiWorldDraw {
public:
    struct Recording : ZqGiGeometry {
        explicit Recording(DrawRecorder& recorder) : recorder(recorder) {}

        void pushModelTransform(const ZqGeMatrix3d&) override {}
        void popModelTransform() override {}
        bool circle(const ZqGePoint3d&, double, const ZqGeVector3d&) override { return false; }
        bool circularArc(const ZqGePoint3d&, double, const ZqGeVector3d&, const ZqGeVector3d&, double) override
        {
            return false;
        }
        bool polyline(int, const ZqGePoint3d* points) override
        {
            lines.push_back({points[0].x, points[0].y, points[1].x, points[1].y});
            return false;
        }
        bool pline(const ZqDbPolyline&) override { return false; }
        bool polygon(int count, const ZqGePoint3d*) override { return corners += count, false; }
        bool textStyled(
            const ZqGePoint3d&, const ZqGeVector3d&, const ZqGeVector3d&, ZqText text, const ZqGiTextStyle&) override
        {
            texts += text;
            return false;
        }
        bool image(const ZqDbImage&) override { return false; }
        bool draw(const ZqGiDrawable* drawable) override { return drawable->worldDraw(&recorder), false; }

        DrawRecorder& recorder;
        ZqArray<std::array<double, 4>> lines;
        int corners = 0;
        ZqString texts;
    } recording{*this};

    ZqGiGeometry& geometry() override { return recording; }
    double deviation(const ZqGePoint3d&) const override { return 1; }
};

}

TEST_F(Entities, hatchesStayWithinTheirOutline)
{
    const std::string notched = "<hatch points=\"0 0 10 0 10 10 6 10 6 5 4 5 4 10 0 10\"";
    DrawRecorder lined, filled, dense;
    zqdbOpen<ZqDbEntity>(model(notched + " spacing=\"2.5\"/>").entities.at(0))->worldDraw(&lined);
    const ZqArray<std::array<double, 4>> expected{
        {0, 0, 10, 0}, {0, 2.5, 10, 2.5}, {0, 5, 4, 5}, {6, 5, 10, 5}, {0, 7.5, 4, 7.5}, {6, 7.5, 10, 7.5}};
    EXPECT_EQ(lined.recording.lines, expected);

    zqdbOpen<ZqDbEntity>(model(notched + "/>").entities.at(0))->worldDraw(&filled);
    EXPECT_EQ(filled.recording.corners, 8);
    zqdbOpen<ZqDbEntity>(model(notched + " spacing=\"1e-9\"/>").entities.at(0))->worldDraw(&dense);
    EXPECT_EQ(dense.recording.corners, 8); // so dense that it is drawn as a filled area
}

// Here, corners lie on lines of the hatch. The two sides that meet at a corner must agree on whether it is above or
// below the line.
TEST_F(Entities, hatchesWithCornersOnTheirLinesAreComplete)
{
    ZqDbHatch hatch;
    hatch.angle = 0.75 * std::numbers::pi;
    hatch.spacing = std::sqrt(0.5);
    const double area = 100 + 12.5 * std::numbers::pi; // a square and half a circle
    for (double x = 0; x < 10; ++x)
        for (double y = 0; y < 10; ++y) {
            hatch.boundary = {{x, y}, {x + 10, y, 1}, {x + 10, y + 10}, {x, y + 10}};
            DrawRecorder recorder;
            hatch.worldDraw(&recorder);
            double length = 0;
            for (const auto& [fromX, fromY, toX, toY] : recorder.recording.lines)
                length += std::hypot(toX - fromX, toY - fromY);
            EXPECT_NEAR(length * hatch.spacing, area, 0.1) << x << ' ' << y;
        }
}

TEST_F(Entities, shellsAreDrawnAsEdgesOfFacesAndHoles)
{
    const ZqGePoint3d points[] = {{0, 0, 0}, {9, 0, 0}, {0, 9, 0}, {1, 1, 0}, {3, 1, 0}, {1, 3, 0}};
    // One face uses a point that does not exist, and the list ends in the middle of the last face.
    const int faces[] = {3, 0, 1, 2, -3, 3, 4, 5, 3, 0, 1, 6, 4, 0};
    DrawRecorder recorder;
    recorder.geometry().shell(6, points, int(std::size(faces)), faces);
    EXPECT_EQ(recorder.recording.lines.size(), 6u);
}

TEST_F(Entities, attributesAreVisibleAccordingToAttmode)
{
    const auto& insert =
        model("<insert block=\"Step\" at=\"0 0\"><attribute tag=\"A\" at=\"0 0\" height=\"1\">a</attribute>"
              "<attribute tag=\"B\" at=\"0 0\" height=\"1\" invisible=\"yes\">b</attribute></insert>");
    const ZqText shown[] = {u"", u"a", u"ab"};
    for (drawing.attmode = 0; drawing.attmode < 3; ++drawing.attmode) {
        DrawRecorder recorder;
        zqdbOpen<ZqDbEntity>(insert.entities.at(0))->worldDraw(&recorder);
        EXPECT_EQ(recorder.recording.texts, shown[drawing.attmode]);
    }
}

TEST_F(Entities, linkedDrawingsUseTheFieldsAndAttmodeOfTheSheet)
{
    writeFile(folder / "title.krt",
        R"(<drawing version="1"><variable name="ATTMODE" value="2"/><block name="B"><text at="0 0" field="layout">old</text></block>
           <layout name="Model"><text at="0 0" field="file">old</text><insert block="B" at="0 0">
           <attribute tag="A" at="0 0">a</attribute></insert></layout></drawing>)");
    writeFile(folder / "plan.krt",
        R"(<drawing version="1"><variable name="ATTMODE" value="0"/><block name="Title" path="title.krt"/>
           <layout name="One"><insert block="Title" at="0 0"/></layout><layout name="Two"/></drawing>)");
    ASSERT_EQ(drawing.readKrtFile(path("plan.krt")), zqOk) << printed;
    const auto layouts = zqdbOpen<ZqDbDictionary>(drawing.layoutDictionary);
    const auto one = zqdbOpen<ZqDbLayout>(layouts->at(u"One"));
    for (const ZqText sheet : {u"One", u"Two"}) {
        drawing.evaluateFields(ZqDbDatabase::whenPublishing, layouts->at(sheet));
        DrawRecorder recorder;
        zqdbOpen<ZqDbEntity>(zqdbOpen<ZqDbBlockTableRecord>(one->blockTableRecordId)->entities.at(0))
            ->worldDraw(&recorder);
        EXPECT_EQ(recorder.recording.texts, u"plan.krt" + ZqString(sheet));
    }
}

TEST_F(Entities, fieldsAreUpdatedWhenPublishing)
{
    const auto& entities =
        model("<text at=\"0 0\" field=\"file\">old</text><text at=\"0 0\" field=\"layout\">old</text>"
              "<text at=\"0 0\">old</text><insert block=\"Step\" at=\"0 0\">"
              "<attribute tag=\"A\" at=\"0 0\" field=\"date\">old</attribute></insert>")
            .entities;
    const auto textOf = [](ZqDbObjectId id) { return zqdbOpen<ZqDbText>(id)->text; };
    drawing.evaluateFields(2); // the drawing does not update its fields on this occasion
    EXPECT_EQ(textOf(entities[0]), u"old");
    drawing.evaluateFields(ZqDbDatabase::whenPublishing);
    EXPECT_EQ(textOf(entities[0]), u"plan.krt");
    EXPECT_EQ(textOf(entities[1]), u"Model");
    EXPECT_EQ(textOf(entities[2]), u"old");
    EXPECT_EQ(textOf(zqdbOpen<ZqDbBlockReference>(entities[3])->attributes.at(0)).size(), 10u);
    EXPECT_EQ(drawing.dbmod, 0);
}
