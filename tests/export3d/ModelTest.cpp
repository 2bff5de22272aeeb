// Exports drawings, and checks what a viewer finds in the packages.
#include "Picture.h"
#include "SeenModel.h"
#include "export3d/App.h"
#include "export3d/ClassNames.h"
#include "export3d/ModelOutput.h"
#include "export3d/NavTree.h"
#include "export3d/ObjectStream.h"
#include "export3d/PackageOutput.h"
#include "publish/PublishFixture.h"

#include <functional>
#include <set>

using namespace publish;

namespace {

class Model : public PublishFixture {
protected:
    using Write = std::function<void(Zq3dQvxObjectStream&, ModelOutput&)>;

    std::string name = "model.qvx"; // file name of the package

    // Writes a package, and returns what a viewer finds in it.
    SeenModel written(const ZqDbDatabase& drawing, const Zq3dQvxInitialView& view, const Write& write)
    {
        PackageOutput package(path(name), u"Model", drawing, view);
        ModelOutput model(package.model());
        Zq3dQvxObjectStream objects(model);
        write(objects, model);
        package.finish([] { return true; });
        return SeenModel(folder / name);
    }

    // Exports a whole drawing, and returns what a viewer finds in the package.
    SeenModel exported(const std::string& file)
    {
        EXPECT_EQ(zqDocManagerPtr()->appContextOpenDocument(QVXCore::toUtf16(file)), zqOk) << printed;
        zqdbHostApplicationServices()->workingDatabase()->currentLayout =
            zqdbHostApplicationServices()->layoutManager()->findLayoutNamed(u"Model");
        answer({u"No"}); // the package is not opened
        export3dQVX(false, path(name), false);
        return SeenModel(folder / name);
    }
};

// Compares two pictures: 0 means that they are the same, and 1 that one is black and the other one white. Pictures of
// different sizes yield 1.
double differenceOf(const std::string& one, const std::string& other)
{
    const auto load = [](const std::string& path) {
        return host::CairoPtr<cairo_surface_t>(cairo_image_surface_create_from_png(path.c_str()));
    };
    const auto a = load(one), b = load(other);
    const int size = cairo_image_surface_get_stride(a.get()) * cairo_image_surface_get_height(a.get());
    if (size == 0 || size != cairo_image_surface_get_stride(b.get()) * cairo_image_surface_get_height(b.get()))
        return 1;
    double sum = 0;
    for (int i = 0; i < size; ++i)
        sum += std::abs(cairo_image_surface_get_data(a.get())[i] - cairo_image_surface_get_data(b.get())[i]);
    return sum / size / 255;
}

// Describes the tree: each path on a line, followed by the shapes of that entity.
std::string describe(const SeenModel& model)
{
    std::string text, last;
    const auto add = [&](const char* format, auto... values) {
        char part[200];
        std::snprintf(part, sizeof part, format, values...);
        text += part;
    };
    const auto rounded = [](double value) { return std::round(value * 1e4) / 1e4 + 0.0; };
    for (const SeenModel::Shape& shape : model.shapes) {
        if (shape.path != last) text += shape.path + '\n';
        last = shape.path;
        add(" %c ", shape.kind);
        for (const float part : shape.color)
            add("%02x", int(std::ceil(part * 256 - 0.01)));
        for (const ZqGePoint3d& p : shape.points)
            add(" %.4g,%.4g,%.4g", rounded(p.x), rounded(p.y), rounded(p.z));
        if (shape.opacity < 1) add(" clear %.2g", 1 - shape.opacity);
        if (!shape.edges.empty()) text += " edges " + shape.edges;
        if (!shape.image.empty()) text += " image " + shape.image;
        for (const ZqGePoint3d& p : shape.textureCoordinates)
            add(" %.4g,%.4g", rounded(p.x), rounded(p.y));
        if (!shape.pattern.empty()) text += " " + shape.pattern;
        if (shape.weight != 0) add(" weight %g", shape.weight);
        if (!shape.text.empty()) text += " " + QVXCore::toUtf8(shape.text);
        text += '\n';
    }
    return text;
}

// Returns a character for each place: '#' if a face covers it, seen from above, otherwise '.'.
std::string covered(const SeenModel& model, const std::vector<ZqGePoint2d>& places)
{
    const auto isIn = [](const SeenModel::Shape& face, const ZqGePoint2d& at) {
        bool in = false;
        for (size_t i = 0; i < face.points.size(); ++i) {
            const ZqGePoint3d &a = face.points[i], &b = face.points[(i + 1) % face.points.size()];
            if ((a.y > at.y) != (b.y > at.y) && at.x < a.x + (b.x - a.x) * (at.y - a.y) / (b.y - a.y)) in = !in;
        }
        return in;
    };
    std::string answer;
    for (const ZqGePoint2d& at : places)
        answer += std::ranges::any_of(model.shapes, [&](const auto& face) { return isIn(face, at); }) ? '#' : '.';
    return answer;
}

}

TEST_F(Model, containsEverythingInTheDrawing)
{
    const std::string longName(255, 'n');
    const std::string longLinetype =
        "<linetype name=\"" + longName + "\" dashes=\"3 -1\"/><layer name=\"Long\" linetype=\"" + longName + "\"/>";
    const std::string head = "<drawing version=\"1\">" + longLinetype + R"(
        <file name="Tiles" kind="image" source="tiles.png"/>
        <linetype name="Dash" dashes="2 -1"/><linetype name="Dots" dashes="0 -1"/><linetype name="ZigZag" dashes="1 -1"/>
        <material name="Glass" color="#40c0ff" transparency="60"/><material name="Tile" texture="Tiles" mapping="box 2"/>
        <layer name="A" color="#00aa00" linetype="Dash" weight="25"/>
        <layer name="Glazed" material="Glass"/><layer name="Tiled" material="Tile"/>
        <block name="Linked" path="linked.krt"/><block name="Part" path="part.krt"/>
        <block name="Sign"><text at="1 1" height="2">x</text><text at="1 1" height="2" rotation="45">y</text></block>
        <block name="Arm"><line layer="A" from="0 0" to="1 0"/><line color="byblock" from="0 0" to="0 1"/></block>
        <layout name="Model">)";
    const struct {
        const char *what, *entities, *seen;
    } cases[] = {
        {"lines",
            R"(<line layer="A" from="0 0" to="1 2 3"/>
               <line layer="A" from="0 0" to="1 0" color="#102030" weight="50" ltscale="2"/>
               <line from="0 0" to="1 0" linetype="Dots" weight="0"/><line from="0 0" to="1 0" linetype="ZigZag"/>
               <line thickness="2" from="0 0" to="1 0"/><line thickness="2" from="0 0 1" to="0 0 0" linetype="Dots"/>
               <line thickness="2" from="0 0" to="0 0" linetype="Dots"/>)",
            "0 (5)/Line [7]\n s 000000 0,0,0 1,0,0 1 pixel dash,1.000000 oru blank weight 1\n"
            "0 (5)/Line [8]\n s 000000 0,0,0 1,0,0 segmented,1.000000 oru ZIGZAG_GLYPH\n"
            "0 (5)/Line [9]\n f 000000 0,0,0 0,0,2 1,0,2 1,0,0\n"
            "0 (5)/Line [A]\n s 000000 0,0,0 0,0,3\n"
            "0 (5)/Line [B]\n s 000000 0,0,0 0,0,2\n"
            "A (2)/Line [5]\n s 00aa00 0,0,0 1,2,3 2.000000 oru dash,1.000000 oru blank weight 2.5\n"
            "A (2)/Line [6]\n s 102030 0,0,0 1,0,0 4.000000 oru dash,2.000000 oru blank weight 5\n"},
        {"different scales of a linetype with a long name",
            R"(<line layer="Long" from="0 0" to="1 0"/><line layer="Long" from="0 0" to="1 0" ltscale="2"/>)",
            "Long (2)/Line [5]\n s 000000 0,0,0 1,0,0 3.000000 oru dash,1.000000 oru blank\n"
            "Long (2)/Line [6]\n s 000000 0,0,0 1,0,0 6.000000 oru dash,2.000000 oru blank\n"},
        {"circles and arcs, also vertical ones",
            R"(<circle at="0 0" radius="1" normal="0 -1 0"/><arc at="0 0" radius="2" start="0" end="180"/>
               <arc at="0 0" radius="2" start="0" end="359.9999"/>
               <arc at="0 0" radius="2" start="45" end="45.0000001"/>)",
            "0 (4)/Circle [5]\n a 000000 1,0,0 0,0,1 -1,0,0\n a 000000 -1,0,0 0,0,-1 1,0,0\n"
            "0 (4)/Arc [6]\n a 000000 2,0,0 0,2,0 -2,0,0\n"
            "0 (4)/Arc [7]\n a 000000 2,0,0 0,2,0 -2,0,0\n a 000000 -2,0,0 0,-2,0 2,0,0\n"
            "0 (4)/Arc [8]\n s 000000 1.414,1.414,0 1.414,1.414,0\n"},
        {"linetypes of a linked drawing are scaled with it, and independent of those with the same name here",
            R"(<insert block="Part" at="0 0" scale="0.5" ltscale="3"/><line layer="A" from="0 0" to="1 0"/>)",
            "0 (2)/Line [1]\n s 000000 0,0,0 0.5,0,0 9.000000 oru dash,4.500000 oru blank\n"
            "0 (2)/Block reference - Bolt\n s 000000 0,0,0 1,0,0 9.000000 oru dash,4.500000 oru blank\n"
            "A (1)/Line [6]\n s 00aa00 0,0,0 1,0,0 2.000000 oru dash,1.000000 oru blank weight 2.5\n"},
        {"polylines",
            R"(<polyline points="0 0 2 0 2 2" bulges="0 1 0" elevation="3"/><polyline points="0 0 4 0" width="2"/>
               <polyline points="0 0 4 0" bulges="1e-7 0"/>)",
            "0 (3)/Polyline [5]\n s 000000 0,0,3 2,0,3\n a 000000 2,0,3 3,1,3 2,2,3\n"
            "0 (3)/Polyline [6]\n f 000000 0,1,0 0,-1,0 4,-1,0 4,1,0\n"
            "0 (3)/Polyline [7]\n s 000000 0,0,0 4,0,0\n"},
        {"surfaces: with a colour, a material or an image, and with repeated points",
            R"(<mesh transparency="50" columns="2" points="0 0; 1 0; 0 1 1; 1 1 1"/><shell layer="Glazed" points="0 0; 1 0; 1 1" faces="0 1 2"/>
               <shell layer="Tiled" points="0 0 0; 4 0 0; 4 0 2; 0 0 2" faces="0 1 2 3"/>
               <shell points="0 0; 1 0; 1 0; 1 1" faces="0 1 2; 0 1 2 3"/>)",
            "0 (2)/Mesh [5]\n f 000000 0,0,0 1,0,0 1,1,1 0,1,1\n"
            "0 (2)/3D solid [8]\n f 000000 0,0,0 1,0,0 1,1,0\n s 000000 0,0,0 1,0,0 weight 1\n"
            "Glazed (1)/3D solid [6]\n f 40c0ff 0,0,0 1,0,0 1,1,0 clear 0.6\n"
            "Tiled (1)/3D solid [7]\n f 000000 0,0,0 4,0,0 4,0,2 0,0,2 image VGlsZQ 0,0 2,0 2,1 0,1\n"},
        {"hatches: filled, with lines, and with a hole",
            R"(<hatch points="0 0 1 0 1 1"/><hatch points="0 0 2 0 2 2 0 2" angle="0" spacing="1"/>
               <hatch points="0 0 3 0 0 3 0 0 1 1 1 1.5 1.5 1 1 1"/>)",
            "0 (3)/Hatch [5]\n f 000000 0,0,0 1,0,0 1,1,0\n"
            "0 (3)/Hatch [6]\n s 000000 0,0,0 2,0,0\n s 000000 0,1,0 2,1,0\n"
            "0 (3)/Hatch [7]\n f 000000 0,0,0 3,0,0 0,3,0 0,0,0 1,1,0 1,1.5,0 1.5,1,0 1,1,0\n"},
        {"texts have the right position, direction and size",
            R"(<text at="1 1" height="2">Käse</text><text at="1 1" height="2" align="center" rotation="90">b</text>
               <text at="1 1" height="2" width="0.5" align="right" normal="0 -1 0" field="layout">before</text>)",
            "0 (3)/Text [5]\n t 000000 1,1,0 3,1,0 1,3,0 Käse\n"
            "0 (3)/Text [6]\n t 000000 1,1,0 1,3,0 -1,1,0 b\n"
            "0 (3)/Text [7]\n t 000000 1,1,0 2,1,0 1,1,2 Model\n"},
        {"a block reference and its attributes are one entity, and each part keeps its look",
            R"(<insert block="Arm" at="1 0" color="#ff0000" rotation="90" scale="2">
                 <attribute tag="T" at="5 5" height="1">7</attribute></insert>)",
            "0 (1)/Block reference - Arm\n t 000000 5,5,0 6,5,0 5,6,0 7\n"
            " s 00aa00 1,0,0 1,2,0 2.000000 oru dash,1.000000 oru blank weight 2.5\n s ff0000 1,0,0 -1,0,0\n"},
        {"texts in a mirrored and stretched block are mirrored and slanted",
            R"(<insert block="Sign" at="0 0" scale="-3 1 1"/>)",
            "0 (1)/Block reference - Sign\n t 000000 -3,1,0 -9,1,0 -3,3,0 x\n t 000000 -3,1,0 -7.243,2.414,0 "
            "1.246,2.413,0 y\n"},
        {"a linked drawing is replaced by its entities, and textures turn with it and with its blocks",
            R"(<insert block="Linked" at="5 0" rotation="90"/><insert block="Linked" at="0 0" scale="-2 1 1"/>)",
            "L (8)/Block reference - Fence\n f 0000cc 5,0,0 2.172,2.828,0 2.172,2.828,6 5,0,6 image VGlsZQ 0,0 2,0 2,1 "
            "0,1\n"
            "L (8)/Line [1]\n s 0000cc 5,0,0 5,1,0\nL (8)/Text [2]\n t 0000cc 4,1,0 4,2,0 3,1,0 x\n"
            "L (8)/3D solid [3]\n f 0000cc 5,0,0 5,4,0 5,4,2 5,0,2 image VGlsZQ 0,0 2,0 2,1 0,1\n"
            "L (8)/Block reference - Fence\n f 0000cc 0,0,6 -5.657,2.828,6 -5.657,2.828,0 0,0,0 image VGlsZQ 0,1 2,1 "
            "2,0 0,0\n"
            "L (8)/Line [1]\n s 0000cc 0,0,0 -2,0,0\nL (8)/Text [2]\n t 0000cc -2,1,0 -4,1,0 -2,2,0 x\n"
            "L (8)/3D solid [3]\n f 0000cc 0,0,2 -8,0,2 -8,0,0 0,0,0 image VGlsZQ 0,1 2,1 2,0 0,0\n"},
        {"attributes of a linked drawing are placed in this drawing, and \"by block\" is the colour of the reference",
            R"(<insert block="Linked" at="5 0" rotation="90" scale="2" color="#ff0000">
                 <attribute tag="T" at="7 7" height="1" align="center" color="byblock">7</attribute>
                 <attribute tag="U" at="7 7" height="1" invisible="yes">8</attribute></insert>)",
            "0 (1)/Attribute [6]\n t ff0000 7,7,0 8,7,0 7,8,0 7\n"
            "L (4)/Block reference - Fence\n f 0000cc 5,0,0 -0.6569,5.657,0 -0.6569,5.657,12 5,0,12 image VGlsZQ 0,0 "
            "2,0 2,1 0,1\n"
            "L (4)/Line [1]\n s 0000cc 5,0,0 5,2,0\nL (4)/Text [2]\n t 0000cc 3,2,0 3,4,0 1,2,0 x\n"
            "L (4)/3D solid [3]\n f 0000cc 5,0,0 5,8,0 5,8,4 5,0,4 image VGlsZQ 0,0 2,0 2,1 0,1\n"},
    };
    writeFile(folder / "tiles.png", readFile("docs/fair.png"));
    writeFile(folder / "linked.krt", R"(<drawing version="1"><file name="Tiles" kind="image" source="tiles.png"/>
        <material name="Tile" texture="Tiles" mapping="box 2"/><layer name="L" color="#0000cc"/>
        <block name="Fence"><shell handle="5" material="Tile" points="0 0 0; 4 0 0; 4 0 2; 0 0 2" faces="0 1 2 3"/></block>
        <layout name="Model"><insert handle="4" layer="L" block="Fence" at="0 0" rotation="45" scale="1 1 3"/>
        <line handle="1" layer="L" from="0 0" to="1 0"/><text handle="2" layer="L" at="1 1" height="1">x</text>
        <shell handle="3" layer="L" material="Tile" points="0 0 0; 4 0 0; 4 0 2; 0 0 2" faces="0 1 2 3"/>
        </layout></drawing>)");
    writeFile(folder / "part.krt", R"(<drawing version="1"><linetype name="Dash" dashes="6 -3"/>
        <block name="Bolt"><line linetype="Dash" from="0 0" to="1 0"/></block><layout name="Model">
        <line handle="1" linetype="Dash" from="0 0" to="1 0"/><insert block="Bolt" at="0 0" scale="2"/></layout></drawing>)");
    for (const auto& [what, entities, expected] : cases) {
        writeFile(folder / "drawing.krt", head + entities + "</layout></drawing>");
        name = name == "model.qvx" ? "model.qvxx" : "model.qvx"; // alternates between the formats
        const SeenModel model = exported(folder / "drawing.krt");
        EXPECT_EQ(describe(model), expected) << what;
        for (const auto& [name, file] : model.images)
            EXPECT_TRUE(file == readFile("docs/fair.png")) << name;
    }
}

// The faces of a body enclose it without gaps, and look outwards.
TEST_F(Model, solidsHaveNoGaps)
{
    const std::string lids = R"(<hatch points="10 0 -10 0" bulges="-1 -1"/><insert block="Lid" at="0 0 3"/>)";
    const struct {
        char precision;
        std::string entities;
        double volume;
    } cases[] = {
        {'2', R"(<polyline points="0 0 10 0 10 10" widths="2 2 3 3 0 0" thickness="3"/>)", 150}, // with a sharp corner
        {'2', R"(<polyline points="0 0 10 0 10 10" widths="2 2 3 3 0 0" thickness="-3"/>)", 150},
        {'2', R"(<polyline points="0 0 10 0 14 0" widths="2 2 4 0 0 0" thickness="1"/>)", 28}, // an arrow
        {'2', R"(<polyline points="0 0 10 0 10 10 0 10" width="2" closed="yes" thickness="1"/>)", 80},
        {'6', R"(<polyline points="0 0 10 0 10 8 2 8" bulges="0 0.7 0 0" widths="3 3 3 3 3 1 0 0" thickness="2"/>)",
            155.99},
        {'6', R"(<polyline points="0 0 0.00001 0" bulges="4e6 0" width="1" thickness="2"/>)", 125.6}, // nearly a ring
        {'6', R"(<polyline points="0 0 0.00001 0" bulges="4e6 0" widths="0.5 1.5 0 0" thickness="2"/>)", 125.6},
        {'2', R"(<insert block="Wall" at="0 0" scale="-2 1 1"/>)", 40},
        {'2', R"(<circle at="0 0" radius="10" thickness="3"/>)" + lids, 900}, // the circle has twelve sides
        {'2', R"(<polyline points="10 0 -10 0" bulges="1 1" closed="yes" thickness="3"/>)" + lids, 900},
        {'2',
            R"(<arc at="0 0" radius="10" start="0" end="90" thickness="3"/><arc at="0 0" radius="10" start="90" end="360" thickness="3"/>)" +
                lids,
            900},
    };
    for (const auto& [precision, entities, volume] : cases) {
        writeFile(folder / "body.krt",
            std::string(R"(<drawing version="1"><variable name="PREC3D" value=")") + precision +
                R"("/><block name="Lid"><hatch points="10 0 -10 0" bulges="1 1"/></block><block name="Wall">
            <polyline points="0 0 10 0" width="2" thickness="1"/></block><layout name="Model">)" +
                entities + "</layout></drawing>");
        std::map<std::array<long, 6>, int> edges; // two faces that share an edge use it in opposite directions
        double found = 0;
        for (const SeenModel::Shape& face : exported(folder / "body.krt").shapes)
            for (size_t i = 0; i < face.points.size(); ++i) {
                const ZqGePoint3d &a = face.points[0], &b = face.points[i],
                                  &c = face.points[(i + 1) % face.points.size()];
                found += (a - ZqGePoint3d()).dotProduct((b - a).crossProduct(c - a)) / 6;
                const auto at = [](double place) { return std::lround(place * 1000); };
                ++edges[{at(b.x), at(b.y), at(b.z), at(c.x), at(c.y), at(c.z)}];
                --edges[{at(c.x), at(c.y), at(c.z), at(b.x), at(b.y), at(b.z)}];
            }
        EXPECT_TRUE(std::ranges::all_of(edges, [](const auto& edge) { return edge.second == 0; })) << entities;
        EXPECT_NEAR(found / volume, 1, 0.001) << entities;
    }
}

TEST_F(Model, smoothSurfacesAreRoundWithAndWithoutAnImage)
{
    writeFile(folder / "tiles.png", readFile("docs/fair.png"));
    ZqArray<ZqGeVector3d> normals[2];
    for (const bool hasImage : {false, true}) {
        writeFile(folder / "roof.krt",
            std::string(R"(<drawing version="1"><file name="Tiles" kind="image" source="tiles.png"/>
            <material name="Plain" color="1"/><material name="Tiled" texture="Tiles"/><layout name="Model">
            <mesh smooth="yes" columns="2" points="0 0; 0 1; 1 0 1; 1 1 1; 2 0; 2 1" material=")") +
                (hasImage ? "Tiled" : "Plain") + "\"/></layout></drawing>");
        for (const SeenModel::Shape& face : exported(folder / "roof.krt").shapes)
            normals[hasImage].insert(normals[hasImage].end(), face.normals.begin(), face.normals.end());
    }
    ASSERT_EQ(normals[0].size(), 8u);
    ASSERT_EQ(normals[1].size(), 8u);
    for (size_t i = 0; i < 8; ++i)
        EXPECT_LT(normals[0][i].angleTo(normals[1][i]), 0.001) << i;
}

// For each joint, tests points on both sides of the line, before and after the joint: `inside` points are just within
// the width of the line, and `outside` points just beyond it.
TEST_F(Model, hasNoGapsWhereWideLinesMeetArcs)
{
    const struct {
        const char *what, *line;
        std::vector<ZqGePoint2d> inside, outside;
    } cases[] = {
        {"the arc continues the line", R"(points="0 0 10 0 15 5" bulges="0 0.41421 0" width="2")",
            {{9.99, 0.98}, {9.99, -0.98}, {10.01, 0.98}, {10.01, -0.98}},
            {{9.99, 1.02}, {9.99, -1.02}, {10.01, 1.02}, {10.01, -1.02}}},
        {"the arc continues the line, and both are widest at the joint",
            R"(points="0 0 10 0 15 -5 15 -9" bulges="0 -0.41421 0 0" widths="1 3 3 1 1 2 0 0")",
            {{9.99, 1.48}, {9.99, -1.48}, {10.01, 1.48}, {10.01, -1.48}, {14.52, -4.99}, {15.48, -5.01}},
            {{9.99, 1.52}, {9.99, -1.52}, {10.01, 1.52}, {10.01, -1.52}, {14.48, -4.99}, {15.52, -5.01}}},
        {"the arc starts and ends at a right angle to the lines",
            R"(points="0 0 10 0 20 0 30 0" bulges="0 1 0 0" width="2")",
            {{10.98, 0.98}, {10.9, -0.02}, {19.02, 0.98}, {19.1, -0.02}},
            {{10.98, 1.02}, {11.02, 0.98}, {18.98, 0.98}}},
        {"two arcs form a closed line", R"(points="0 0 10 0" bulges="0.41421 0.41421" closed="yes" width="2")",
            {{11.4, 0}, {-1.4, 0}, {5, 2.7}, {5, -2.7}}, {{11.43, 0}, {-1.43, 0}, {5, 0}}},
    };
    for (const auto& [what, line, inside, outside] : cases) {
        writeFile(folder / "line.krt",
            std::string("<drawing version=\"1\"><layout name=\"Model\"><polyline ") + line + "/></layout></drawing>");
        const SeenModel model = exported(folder / "line.krt");
        EXPECT_EQ(covered(model, inside), std::string(inside.size(), '#')) << "Gap in the line, where " << what;
        EXPECT_EQ(covered(model, outside), std::string(outside.size(), '.')) << "Line too wide, where " << what;
    }
}

TEST_F(Model, stretchedCirclesBecomeEllipses)
{
    const struct {
        const char* insert;
        ZqGeVector3d x, y; // the half axes of the ellipse
    } cases[] = {
        {R"(<insert block="Round" at="0 0" scale="30 10 10"/>)", {30, 0, 0}, {0, 10, 0}},
        {R"(<insert block="Turned" at="0 0" scale="0.2 0.1 -0.1"/>)", {0.12, 0.08, 0}, {-0.16, 0.06, 0}},
    };
    for (const auto& [insert, x, y] : cases) {
        writeFile(folder / "round.krt",
            std::string(R"(<drawing version="1"><block name="Round"><circle at="0 0" radius="1"/></block>
            <block name="Turned"><insert block="Round" at="0 0" rotation="53.13010235"/></block><layout name="Model">)") +
                insert + "</layout></drawing>");
        double length = 0, expected = 0;
        for (const SeenModel::Shape& shape : exported(folder / "round.krt").shapes) {
            ASSERT_EQ(shape.kind, 's');
            length += shape.points[0].distanceTo(shape.points[1]);
            const ZqGeVector3d out = shape.points[0] - ZqGePoint3d();
            const double across = x.crossProduct(y).z;
            EXPECT_NEAR(std::hypot(out.crossProduct(y).z, x.crossProduct(out).z) / across, 1, 1e-5) << insert;
        }
        constexpr int steps = 10'000;
        for (int i = 0; i < steps; ++i) {
            const double angle = 2 * std::numbers::pi * i / steps;
            expected += (y * std::cos(angle) - x * std::sin(angle)).length() * 2 * std::numbers::pi / steps;
        }
        EXPECT_NEAR(length / expected, 1, 0.001) << insert;
    }
}

// Each surface has its own material with an image.
TEST_F(Model, showsTheImagesThatCanBeFoundAndRead)
{
    const std::string picture = readFile("docs/fair.png");
    std::filesystem::create_directory(folder / "maps");
    for (const char* const name : {"here.png", "maps/there.png"})
        writeFile(folder / name, picture);
    writeFile(folder / "broken.png", picture.substr(0, 1000));
    for (const char* const name : {"photo.JPG", "photo.jpeg"})
        ASSERT_TRUE(zqConvertImage(path("here.png"), path(name), zqJpeg));
    ASSERT_EQ(zqedSetVar(u"RNDMAPS", u";" + path("nowhere") + u";;" + path("maps")), zqNormal);

    const struct {
        std::string material, file;
        bool isPng, isJpeg;
    } images[] = {
        {"a", "here.png", true, false}, {"b", "there.png", true, false}, {"c", "photo.JPG", false, true},
        {"d", "photo.jpeg", true, false}, // converted, because viewers know only the extension .jpg
        {"e", "broken.png", false, false}, {"f", "lost.png", false, false},
        {std::string(200, 'g'), "here.png", true, false}, // the name is shortened, because it is too long for a stream
    };
    const auto drawing = [](const std::string& material, const std::string& file) {
        return "<file name=\"" + material + "\" kind=\"image\" source=\"" + file + "\"/><material name=\"" + material +
            "\" texture=\"" + material + "\"/><layer name=\"" + material + "\" material=\"" + material + "\"/>";
    };
    const auto surface = [](const std::string& layer) {
        return "<shell layer=\"" + layer + "\" points=\"0 0; 1 0; 1 1\" faces=\"0 1 2\"/>";
    };
    std::string tables, entities;
    for (const auto& [material, file, isPng, isJpeg] : images) {
        tables += drawing(material, file);
        entities += surface(material);
    }
    writeFile(folder / "linked.krt",
        "<drawing version=\"1\">" + drawing("a", "maps/there.png") + "<layout name=\"Model\">" + surface("a") +
            "</layout></drawing>");
    writeFile(folder / "drawing.krt",
        "<drawing version=\"1\">" + tables + "<block name=\"L\" path=\"linked.krt\"/><layout name=\"Model\">" +
            entities + "<insert block=\"L\" at=\"0 0\"/></layout></drawing>");

    name = "model.qvxx";
    SeenModel model = exported(folder / "drawing.krt");
    EXPECT_EQ(model.shapes.size(), std::size(images) + 1);
    EXPECT_EQ(printed.find("there.png was not found"), printed.npos); // found in one of the RNDMAPS folders
    EXPECT_NE(printed.find("lost.png was not found"), printed.npos);
    EXPECT_NE(printed.find("Left out of the model: " + folder / "lost.png"), printed.npos);
    std::set<std::string> shown;
    for (const SeenModel::Shape& shape : model.shapes) {
        if (shape.image.empty()) continue;
        EXPECT_EQ(shape.textureCoordinates.size(), 3u);
        shown.insert(shape.image);
    }
    EXPECT_EQ(shown.size(), model.images.size());
    for (const auto& [material, file, isPng, isJpeg] : images) {
        const std::string image = Zq3dPublishUtils::encodeBase64Name(QVXCore::toUtf16(material)).substr(0, 240);
        const std::string bytes = shown.contains(image) ? model.images[image] : "";
        EXPECT_EQ(bytes.starts_with("\x89PNG"), isPng) << file;
        EXPECT_EQ(bytes.starts_with("\xFF\xD8"), isJpeg) << file;
    }
    EXPECT_EQ(shown.size(), 6u) << "Materials with the same name in two drawings must keep their own images";
}

TEST_F(Model, warnsIfItIsTooFarFromTheOrigin)
{
    const struct {
        const char *line, *warning;
    } cases[] = {
        {R"(from="4500000 5400000" to="4500010 5400000")", "details below 0.5 are lost"},
        {R"(from="0 0" to="4500000 5400000")", ""},
        {R"(from="0 0" to="0 0")", ""},
    };
    for (const auto& [line, warning] : cases) {
        writeFile(folder / "drawing.krt",
            std::string(R"(<drawing version="1"><layout name="Model"><line )") + line + "/></layout></drawing>");
        printed.clear();
        exported(folder / "drawing.krt");
        EXPECT_EQ(printed.find("far from the origin") != printed.npos, *warning != 0) << line << printed;
        EXPECT_NE(printed.find(warning), printed.npos) << line << printed;
    }

    // Only a small object of a large drawing is exported.
    writeFile(
        folder / "drawing.krt", R"(<drawing version="1"><layout name="Model"><line from="0 0" to="4500000 5400000"/>
        <line handle="A" from="4500000 5400000" to="4500010 5400000"/></layout></drawing>)");
    exported(folder / "drawing.krt");
    Zq3dQvxConfig& selection = CZq3dPublishApp::instance().get3dQvxPublishOptions();
    selection.allObjects = false;
    selectPicked(selection, {{zqdbHostApplicationServices()->workingDatabase()->objectByHandle(u"A"), {}}});
    printed.clear();
    answer({u"No"});
    export3dQVX(false, path(name), false);
    EXPECT_NE(printed.find("details below 0.5 are lost"), printed.npos) << printed;
}

// Entities of other modules can draw things that the host's own entities never contain.
TEST_F(Model, containsShapesAndPropertiesOfOtherModules)
{
    const ZqDbDatabase drawing;
    const SeenModel model = written(drawing, {{{1, 2, 3}, {4, 5, 6}, {0, 1, 0}, 7, 8}, {0, 0, 0}, {10, 20, 30}},
        [](Zq3dQvxObjectStream& objects, ModelOutput& model) {
            const ZqDbLine line;
            const ZqArray<ZqDbObjectId> noPath;
            objects.addProperty(u"Door", u"Width", u"0.8");
            objects.beginEntity(&line, noPath);
            objects.addProperty(u"Door", u"Width", u"0.9");
            objects.addPropertyAttribute(u"Width", u"Door", {u"ui", u"urn:ui", u"hint", u"narrow"});
            objects.addPropertyAttribute(u"Width", u"Door", {u"ui", u"urn:other", u"unit", u"m"});
            objects.addPropertyAttribute(u"Width", u"Door", {u"ui", u"urn:ui", u"empty", u""});
            objects.addPropertyAttribute(u"Height", u"Door", {u"ui", u"urn:ui", u"of", u"nobody"});

            const ZqGePoint3d points[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {1, 1, 0}};
            const int list[] = {3, 0, 1, 2, 4, 0, 2, 4, 3};
            const uint8_t edges[] = {1, 0, 0, 1, 1, 0, 1}; // if two faces disagree about an edge, the first one wins
            objects.shell({points, list, nullptr, edges}, {});

            const ZqGePoint3d nowhere[] = {{std::nan(""), 0, 0}};
            objects.polygon(nowhere, {0, 0, 1}, nullptr, nullptr, {});

            for (bool ZqGiTextStyle::*const way :
                {&ZqGiTextStyle::isVertical, &ZqGiTextStyle::isUpsideDown, &ZqGiTextStyle::isBackward}) {
                ZqGiTextStyle style;
                style.textSize = 1;
                style.*way = true;
                objects.text(u"a", {}, {0, 0, 1}, {0, 1, 0}, style, {});
            }
            objects.endEntity();

            Zq3dQvxPropNav tree({});
            tree.addEntity(objects.header());
            model.writeTree(*tree.rootNode());
        });
    EXPECT_EQ(describe(model),
        "Line []\n t 000000 0,0,0 1,0,0 0,1,0 a\n t 000000 0,0,0 0,1,0 1,0,0 a\n t 000000 0,0,0 0,-1,0 -1,0,0 a\n"
        " f 000000 0,0,0 1,0,0 1,1,0 edges 100\n f 000000 0,0,0 1,1,0 0,1,0 edges 010\n");
    EXPECT_NE(model.library.find(R"(name="Width" value="0.9" category="Door" ui:hint="narrow" ui:unit="m"/>)"),
        std::string::npos)
        << model.library;
    EXPECT_NE(model.library.find(R"(xmlns:ui="urn:ui")"), std::string::npos);

    EXPECT_TRUE(model.view.position.isEqualTo({1, 2, 3}));
    EXPECT_EQ(model.view.fieldHeight, 8);
    EXPECT_NEAR(model.max.z, 30, 1e-5);
}

// If a picture changes on purpose, replace the one in docs/. The message of the failed test names the new picture.
TEST_F(Model, looksLikeThePicturesInTheDocs)
{
    for (const std::string name : {"lighthouse.png", "fair.png"}) {
        const std::string now = folder / name, kept = testing::TempDir() + name;
        Picture(exported("samples/" + name.substr(0, name.find('.')) + ".krt")).save(now);
        if (differenceOf("docs/" + name, now) < 0.0002) continue;
        std::filesystem::copy_file(now, kept, std::filesystem::copy_options::overwrite_existing);
        ADD_FAILURE() << "The model no longer looks like docs/" << name << ". See " << kept;
    }
}
