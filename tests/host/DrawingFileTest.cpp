#include "Damage.h"
#include "HostFixture.h"
#include "WriteLimit.h"
#include "host/drawing/Contents.h"
#include "host/drawing/Writer.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <sstream>

namespace {

// Everything that a drawing can contain, in exactly the form in which the host saves it.
constexpr std::string_view everything = R"(<drawing version="1" units="m">
  <variable name="ATTMODE" value="2"/>
  <variable name="CVPORT" value="2"/>
  <variable name="PREC3D" value="5"/>
  <linetype name="Dashed" dashes="12 -6"/>
  <textstyle name="Notes" font="DejaVu Serif" size="2.5" width="0.8" oblique="15"/>
  <file name="Logo" kind="image" source="logo.png"/>
  <file name="Scan" kind="pointcloud" source="/scans/1 &amp; 2.ply"/>
  <file name="Scan" kind="pdf" source="scan.pdf"/>
  <material name="Deck" color="#9a7b55" ambient="3" specular="#ffffff" gloss="80" transparency="12" refraction="1.33" texture="Logo" mapping="box 1.2"/>
  <material name="Post" mapping="cylinder 0.123456789"/>
  <layer name="0" color="#102030" material="Deck"/>
  <layer name="Walls" color="3" linetype="Dashed" weight="50" transparency="30" off="yes" frozen="yes" plot="no"/>
  <block name="Door" base="1 2 3">
    <attdef handle="1" tag="NO" invisible="yes" at="200 200" height="150">0</attdef>
  </block>
  <block name="Both">
    <insert handle="2" block="Door" at="0 0" scale="1 -1"/>
  </block>
  <block name="Site" base="5 5" path="site.krt"/>
  <pagesetup name="A3 sheet" config="KRT To PDF.kpc" media="A3" scale="1:1" centered="yes"/>
  <pagesetup name="Odd" model="yes" media="Roll" paper="500 3000" paperunits="inches" plot="window" window="1 2 3 4.5" scale="3:7" origin="-5 0.25" rotation="90" dpi="300"/>
  <layout name="Model" tab="0" model="yes" plot="display">
    <view target="4000 3000" height="7000" direction="1 0 0" twist="90" distance="30"/>
    <homeview target="0 0 5" height="9"/>
    <line handle="3" layer="Walls" color="byblock" linetype="ByBlock" ltscale="2" weight="byblock" transparency="byblock" visible="no" normal="0 0 -1" from="0 0" to="1 1 1"/>
    <polyline handle="4" points="0 0 900 0 0 900" bulges="0 0.4142 0" width="20" elevation="7" closed="yes"/>
    <polyline handle="5" color="200" points="0 0 900 0" widths="0 20 20 0"/>
    <circle handle="6" material="Deck" at="1 1" radius="0.1" thickness="-2"/>
    <mesh handle="E" columns="2" points="0 0; 1 0; 0 0 1; 1 0 1" closed="yes" smooth="yes"/>
    <shell handle="F" points="0 0; 1 0; 0 1; 0.5 0.5 2" faces="0 1 2; 0 1 3; 3 2 1 0"/>
    <arc handle="7" at="1 1" radius="3" start="33.3" end="270"/>
    <hatch handle="8" weight="default" points="0 0 5 0 5 5" bulges="1 0 0" angle="45" spacing="0.5"/>
    <insert handle="A" block="Both" at="2000 0" scale="2" rotation="30">
      <attribute handle="B" tag="NO" at="2200 200" height="150">12</attribute>
    </insert>
  </layout>
  <layout name="Ground" pagesetup="A3 sheet" current="yes" tab="1" selected="yes" media="A4" centered="no">
    <viewport handle="C" at="210 155" size="400 264" target="4000 3000" direction="0 -1 0" scale="1:50" twist="5" frozen="0;Walls" on="no"/>
    <text handle="9" at="10 8" height="5" rotation="90" width="0.5" oblique="-10" style="Notes" align="right" field="file"> a&lt;b &amp; c </text>
    <image handle="D" file="Logo" at="380 5" u="30 0" v="0 12"/>
    <extension>
      <pagesetup name="ZqPublish_PlotSettingsOverride" media="A4" plot="extents"/>
    </extension>
  </layout>
</drawing>
)";

class DrawingFile : public HostFixture {
protected:
    ZqStatus read(std::string_view text)
    {
        writeFile(folder / "plan.krt", text);
        return drawing.readKrtFile(path("plan.krt"));
    }

    ZqDbDatabase drawing;
};

}

TEST_F(DrawingFile, isSavedExactlyAsItWasRead)
{
    ASSERT_EQ(read(everything), zqOk) << printed;
    ASSERT_EQ(drawing.saveAs(path("copy.krt")), zqOk) << printed;
    EXPECT_EQ(readFile(folder / "copy.krt"), everything);
    EXPECT_EQ(drawing.dbmod, 0);
}

TEST_F(DrawingFile, errorsAreReportedWithFileAndLine)
{
    const std::pair<std::string_view, std::string_view> errors[] = {
        {"<line from=\"0 0\"/>", R"(missing attribute "to")"},
        {"<line from=\"0 0\" to=\"1 1\" colour=\"3\"/>", R"(unknown attribute "colour")"},
        {"<line\n\n from=\"0 0\"/>", R"(missing attribute "to")"}, // reported at the element's first line
        {"<line from=\"0\" to=\"1 1\"/>", R"(from="0": a number is missing)"},
        {"<line from=\"0 0 0 0\" to=\"1 1\"/>", R"(from="0 0 0 0": too many values)"},
        {"<line from=\"0 1,5\" to=\"1 1\"/>", R"(from="0 1,5": not a number)"},
        {"<line from=\"0 nan\" to=\"1 1\"/>", R"(from="0 nan": too large)"},
        {"<circle at=\"0 0\" radius=\"1e12\"/>", R"(radius="1e12": too large)"},
        {"<circle at=\"0 0\" radius=\"-1\"/>", R"(radius="-1": must not be negative)"},
        {"<circle at=\"0 0\" radius=\"1\" layer=\"Wals\"/>", R"(layer="Wals": this name is not defined above)"},
        {"<circle at=\"0 0\" radius=\"1\" color=\"256\"/>",
            R"(color="256": not a colour, such as 1 to 255 or #a0b0c0)"},
        {"<circle at=\"0 0\" radius=\"1\" color=\"xääääääääääääääääääää\"/>",
            R"(color="xäääääääääääääääääää...": not a colour, such as 1 to 255 or #a0b0c0)"},
        {"<circle at=\"0 0\" radius=\"1\" color=\"#12345g\"/>",
            R"(color="#12345g": not a colour, such as 1 to 255 or #a0b0c0)"},
        {"<circle at=\"0 0\" radius=\"1\" handle=\"xyz\"/>",
            R"(handle="xyz": not a hexadecimal number from 1 to FFFFFFFFFF)"},
        {"<circle at=\"0 0\" radius=\"1\" normal=\"0 0 0\"/>", R"(normal="0 0 0": a direction cannot be 0 0 0)"},
        {"<circle at=\"0 0\" radius=\"1\" handle=\"7\"/><circle at=\"0 0\" radius=\"1\" handle=\"7\"/>",
            "the handle 7 occurs twice"},
        {"<polyline points=\"0 0 1 1\" bulges=\"1\"/>", R"(bulges="1": a number is missing)"},
        {"<polyline points=\"0 0\"/>", R"(points="0 0": at least two points are needed)"},
        {"<text at=\"0 0\" field=\"time\">x</text>", R"(field="time": must be one of file, path, layout, date)"},
        {"<text at=\"0 0\"><line from=\"0 0\" to=\"1 1\"/></text>", R"("line" is not allowed here)"},
        {"<mesh columns=\"2\" points=\"0 0; 1 1; 2 2\"/>", R"(the number of points must be a multiple of "columns")"},
        {"<shell points=\"0 0; 1 1; 2 0\" faces=\"0 1\"/>", R"(faces="0 1": a face needs at least three corners)"},
        {"<shell points=\"0 0; 1 1; 2 0\" faces=\"0 1 3\"/>", R"(faces="0 1 3": there is no point 3)"},
        {"<shell points=\"0 0; 1 1; 2 0\" faces=\"0 1 -1\"/>", R"(faces="0 1 -1": there is no point -1)"},
        {"<circle at=\"0 0\" radius=\"1\" material=\"Gold\"/>", R"(material="Gold": this name is not defined above)"},
        {R"(</layout><file name="Plan" kind="pdf" source="plan.krt"/><material name="a" texture="plan"/><layout name="x">)",
            R"(texture="plan": only a file of the kind "image" can be used here)"},
        {"</layout><material name=\"ByLayer\"/><layout name=\"x\">", R"("ByLayer" is defined twice)"},
        {"</layout><material name=\"a\" gloss=\"101\"/><layout name=\"x\">",
            R"(gloss="101": not a whole number from 0 to 100)"},
        {"</layout><material name=\"a\" mapping=\"round\"/><layout name=\"x\">",
            R"(mapping="round": must be one of planar, box, cylinder, sphere)"},
        {"</layout><layout name=\"x\"><homeview/>", "only the layout \"Model\" can have a home view, and only one"},
        {"<homeview/><homeview/>", "only the layout \"Model\" can have a home view, and only one"},
        {"<nothing/>", R"(unknown element "nothing")"},
        {"stray", "text is not allowed here"},
        {"<insert block=\"Tree\" at=\"0 0\"/>", R"(block="Tree": this name is not defined above)"},
        {"<viewport at=\"0 0\" size=\"1 1\"/>", R"("viewport" is not allowed here)"},
        {"</layout><layer name=\"a;b\"/><layout name=\"x\">", R"("a;b": a name cannot be empty or contain ";")"},
        {"</layout><layer name=\"a\"/><layer name=\"A\"/><layout name=\"x\">", R"("A" is defined twice)"},
        {"</layout><layer name=\"a\" color=\"bylayer\"/><layout name=\"x\">",
            "a layer cannot have the value \"bylayer\" or \"byblock\""},
        {"</layout><linetype name=\"a\" dashes=\"0 0\"/><layout name=\"x\">",
            R"("dashes" must contain a length other than 0)"},
        {"</layout><variable name=\"ATTMODE\" value=\"-5\"/><layout name=\"x\">",
            R"(value="-5": not a whole number from 0 to 2)"},
        {"</layout><layout name=\"x\" tab=\"10000\">", R"(tab="10000": not a whole number from -1 to 9999)"},
        {"</layout><layout name=\"x\" scale=\"1/50\">", R"(scale="1/50": not a scale such as 1:50)"},
        {"</layout><layout name=\"x\" media=\"A33\">",
            R"(the size of the paper "A33" is not known; give it in "paper")"},
        {"</layout><pagesetup name=\"P\" media=\"A3\"/><layout name=\"x\" pagesetup=\"P\" media=\"A 3\">",
            R"(the size of the paper "A 3" is not known; give it in "paper")"},
        {"</layout><layout name=\"x\" model=\"yes\">",
            R"(the layout "Model" is model space, and no other layout can be)"},
        {"</layout><layout name=\"x\" current=\"yes\"/><layout name=\"y\" current=\"yes\">",
            "only one layout can be current"},
        {"<?php?>", "processing instructions are not allowed"},
        {"<line from=\"0 0\" to=\"1 1\">", "not valid XML: mismatched tag"},
        {"<line from=\"0 0\" & />", "not valid XML: not well-formed (invalid token)"},
        {"<text at=\"0 0\" height=\"1\">Bath &\n</text>", "not valid XML: not well-formed (invalid token)"},
        {"<text at=\"0 0\" height=\"1\">Pl\xE4ne</text>", "not UTF-8 text"},
        {"<text at=\"0 0\" height=\"1\">Plan\vA</text>", "control characters are not allowed"},
    };
    for (const auto& [error, message] : errors) {
        printed.clear();
        const std::string text =
            "<drawing version=\"1\">\n<layout name=\"Model\">\n" + std::string(error) + "\n</layout>\n</drawing>\n";
        EXPECT_EQ(read(text), zqFailed) << error;
        const size_t line = message.ends_with("mismatched tag") ? 4 : 3; // found at the next end tag
        EXPECT_EQ(printed, folder / "plan.krt:" + std::to_string(line) + ": " + std::string(message) + '\n');
    }
    EXPECT_EQ(zqdbOpen<ZqDbDictionary>(drawing.layoutDictionary)->entries.size(), 1u); // only "Model" is left
}

// Suspicious values cause a warning, but the drawing is still read.
TEST_F(DrawingFile, suspiciousValuesCauseWarningsWithFileAndLine)
{
    const std::pair<std::string_view, std::string_view> cases[] = {
        {R"(<linetype name="a" dashes="-3"/>)", "the pattern has only gaps, so its lines are invisible"},
        {R"(<textstyle name="a" width="0"/>)", "a width of 0 makes the characters invisible"},
        {R"(<textstyle name="a" oblique="90"/>)", "characters that are slanted by 90 degrees or more cannot be read"},
        {R"(<material name="a" ambient="byblock"/>)",
            "a material cannot have the colour \"byblock\"; \"bylayer\" is used instead"},
        {R"(<layer name="a" linetype="ByBlock"/>)",
            "a layer cannot have the linetype ByLayer or ByBlock; Continuous is used instead"},
        {R"(<variable name="PREC3D" value="3"/><variable name="prec3d" value="4"/>)",
            "\"prec3d\" is set twice; the last value applies"},
        {R"(<layout name="a" plot="window"/>)", "to plot a window, \"window\" must give its corners"},
        {R"(<layout name="a" media="A4" paper="9 9"/>)",
            "the size of the paper \"A4\" is known, so \"paper\" is ignored"},
        {R"(<pagesetup name="b" media="Banner" paper="9 9"/><layout name="a" pagesetup="b" media="Other"/>)",
            "the paper \"Other\" gets the size of \"Banner\", because \"paper\" is missing"},
        {R"(<layout name="a"><polyline points="0 0 1 1" width="1" widths="0 0 1 1"/></layout>)",
            "\"width\" is ignored, because \"widths\" is given"},
    };
    for (const auto& [suspicious, message] : cases) {
        printed.clear();
        EXPECT_EQ(read("<drawing version=\"1\">\n" + std::string(suspicious) + "\n</drawing>"), zqOk);
        EXPECT_EQ(printed, folder / "plan.krt:2: " + std::string(message) + '\n');

        // It can be saved and read again, too.
        ASSERT_EQ(drawing.saveAs(path("plan.krt")), zqOk);
        EXPECT_EQ(drawing.readKrtFile(path("plan.krt")), zqOk) << printed;
    }
}

TEST_F(DrawingFile, drawingsThatAreTooLargeToDrawAreRejected)
{
    const auto repeated = [](int times, auto&& line) {
        std::string text = "<drawing version=\"1\">\n<block name=\"0\"><circle at=\"0 0\" radius=\"1\"/></block>\n";
        for (int i = 1; i <= times; ++i)
            text +=
                line("\"" + std::to_string(i) + "\"", "<insert at=\"0 0\" block=\"" + std::to_string(i - 1) + "\"/>");
        return text + "</drawing>\n";
    };
    const auto doubling = [](const std::string& name, const std::string& inner) {
        return "<block name=" + name + ">" + inner + inner + "</block>\n";
    };
    const auto nesting = [](const std::string& name, const std::string& inner) {
        return "<block name=" + name + ">" + inner + "</block>\n";
    };

    EXPECT_EQ(read(repeated(10, doubling)), zqOk) << printed;
    EXPECT_EQ(read(repeated(60, doubling)), zqFailed);
    EXPECT_NE(printed.find("this block or layout shows more than 10 million strokes"), std::string::npos) << printed;
    EXPECT_EQ(read(repeated(64, nesting)), zqOk);
    EXPECT_EQ(read(repeated(65, nesting)), zqFailed);
    EXPECT_NE(printed.find(":67: too many blocks inside each other"), std::string::npos) << printed;

    std::string windows = "<drawing version=\"1\"><layout name=\"Sheet\">\n";
    for (int i = 0; i < 200; ++i)
        windows += "<viewport at=\"0 0\" size=\"1 1\"/>";
    windows +=
        "</layout><layout name=\"Model\"><hatch points=\"0 0 1e9 0 1e9 1e9\" spacing=\"0.001\"/></layout></drawing>";
    EXPECT_EQ(read(windows), zqFailed);
    EXPECT_NE(printed.find(":1: the viewports of this layout show more than 10 million strokes"), std::string::npos)
        << printed;

    std::string round = "<drawing version=\"1\"><layout name=\"Model\">";
    for (int i = 0; i < 200; ++i)
        round += "<hatch points=\"0 0 1 0\" bulges=\"1e6 0\" spacing=\"0.01\"/>";
    EXPECT_EQ(read(round + "</layout></drawing>"), zqFailed);
    EXPECT_TRUE(printed.ends_with(":1: this block or layout shows more than 10 million strokes\n")) << printed;

    // Ordinary arcs do not count as more to draw than straight lines.
    std::string points, bulges, inserts;
    for (int i = 0; i < 50; ++i)
        points += "0 0 1 0 ", bulges += "1 1 ";
    for (int i = 0; i < 10'000; ++i)
        inserts += "<insert block=\"Tree\" at=\"0 0\"/>";
    EXPECT_EQ(read("<drawing version=\"1\"><block name=\"Tree\"><hatch points=\"" + points + "\" bulges=\"" + bulges +
                  "\"/></block><layout name=\"Model\">" + inserts + "</layout></drawing>"),
        zqOk)
        << printed;

    EXPECT_EQ(read("<!DOCTYPE drawing [<!ENTITY a \"b\">]><drawing version=\"1\"/>"), zqFailed);
    EXPECT_NE(printed.find(":1: document type declarations are not allowed"), std::string::npos) << printed;

    std::filesystem::resize_file(folder / "plan.krt", 257 << 20);
    EXPECT_EQ(drawing.readKrtFile(path("plan.krt")), zqFailed);
    EXPECT_NE(printed.find("plan.krt: too large"), std::string::npos) << printed;
}

TEST_F(DrawingFile, layoutsKeepTheirPaperSizeWhenSaved)
{
    const std::string setup =
        R"(<drawing version="1"><pagesetup name="R" media="Banner" paper="2000 600"/><layout name="S" pagesetup="R" )";
    const struct {
        const char* media;
        double width;
        const char* saved;
    } cases[] = {
        {"", 2000, ""},
        {R"(media="Roll" paper="2000 600")", 2000, R"( media="Roll" paper="2000 600")"},
        {R"(media="Roll")", 2000, R"( media="Roll" paper="2000 600")"},
        {R"(media="A3")", 420, R"( media="A3")"},
        {R"(media="")", 0, R"( media="")"},
    };
    for (const auto& [media, width, saved] : cases) {
        ASSERT_EQ(read(setup + media + "/></drawing>"), zqOk) << printed;
        for (int i = 0; i < 2; ++i) {
            const ZqDbObjectId layout = zqdbOpen<ZqDbDictionary>(drawing.layoutDictionary)->at(u"S");
            EXPECT_EQ(zqdbOpen<ZqDbLayout>(layout)->paperWidth, width) << media;
            ASSERT_EQ(drawing.saveAs(path("plan.krt")), zqOk) << printed;
            EXPECT_NE(
                readFile(folder / "plan.krt").find("pagesetup=\"R\"" + std::string(saved) + "/>"), std::string::npos)
                << readFile(folder / "plan.krt");
            ASSERT_EQ(drawing.readKrtFile(path("plan.krt")), zqOk) << printed;
        }
    }
}

TEST_F(DrawingFile, largeDrawingsAreSavedWithoutIndentationAndRedundantHandles)
{
    const auto entities = [this] {
        std::string all;
        for (const ZqDbObjectId id : zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace)->entities)
            all += QVXCore::toUtf8(id.handle()) + ' ';
        return all;
    };
    // The handles of the entities in a drawing, and how many of them must be saved, so that all entities have the same
    // handle again when the drawing is read.
    const std::pair<std::string_view, int> cases[] = {
        {"1 2 3 4 5", 0}, {"3 1 2 4 5", 2}, {"2 3 5 6 7", 3}, {"5 4 3 2 1", 4}, {"9 1 A 2 B", 3}, {"FFFFFFFFFF 1", 2}};
    for (const auto& [handles, needed] : cases) {
        std::string text =
            "<drawing version=\"1\">\n  <layout name=\"Model\" tab=\"0\" model=\"yes\" plot=\"extents\">\n";
        std::istringstream list{std::string(handles)};
        for (std::string handle; list >> handle;)
            text += "    <circle handle=\"" + handle + "\" at=\"0 0\" radius=\"1\"/>\n";
        ASSERT_EQ(read(text + "  </layout>\n</drawing>\n"), zqOk) << printed;
        const std::string before = entities();

        ASSERT_EQ(drawing.saveAs(path("plan.krt")), zqOk);
        const uint64_t fullSize = std::filesystem::file_size(folder / "plan.krt");
        ASSERT_EQ(host::writeDrawing(drawing, path("plan.krt"), fullSize - 1), zqOk);
        const std::string unindented = readFile(folder / "plan.krt");
        EXPECT_EQ(unindented.find("  "), unindented.npos);
        EXPECT_NE(unindented.find("handle"), unindented.npos);
        const auto status = host::writeDrawing(drawing, path("plan.krt"), unindented.size() - 1);
        EXPECT_EQ(status, needed < std::ranges::count(handles, ' ') + 1 ? zqOk : zqFailed) << handles;
        const std::string smallest = readFile(folder / "plan.krt");
        int written = 0;
        for (size_t i = 0; (i = smallest.find("handle", i)) != smallest.npos; ++i)
            ++written;
        EXPECT_EQ(written, needed) << handles;
        ASSERT_EQ(drawing.readKrtFile(path("plan.krt")), zqOk) << printed;
        EXPECT_EQ(entities(), before);
    }
}

// Linked drawings can grow after they were linked, because other people work on them.
TEST_F(DrawingFile, linkedDrawingsThatGrewTooLargeAreLeftOut)
{
    const auto nested = [](int depth) {
        std::string text = "<drawing version=\"1\"><block name=\"0\"><circle at=\"0 0\" radius=\"1\"/></block>";
        for (int i = 1; i <= depth; ++i)
            text += "<block name=\"" + std::to_string(i) + "\"><insert at=\"0 0\" block=\"" + std::to_string(i - 1) +
                "\"/></block>";
        return text + "<layout name=\"Model\"><insert at=\"0 0\" block=\"" + std::to_string(depth) +
            "\"/></layout></drawing>";
    };
    const std::string large = R"(<drawing version="1"><layout name="Model">
        <hatch points="0 0 9000 0 9000 9000" spacing="0.1"/></layout></drawing>)";
    const std::string small =
        R"(<drawing version="1"><layout name="Model"><circle at="0 0" radius="1"/></layout></drawing>)";
    std::string trees;
    for (int i = 0; i < 40; ++i)
        trees += R"(<insert block="Row" at="0 0"/>)";
    const std::string park =
        R"(<drawing version="1"><block name="Tree" path="tree.krt"/><block name="Hut" path="hut.krt"/>
        <block name="Row"><insert block="Tree" at="0 0"/><insert block="Tree" at="9 0"/></block>
        <layout name="Model">)" +
        trees + R"(<insert block="Hut" at="0 0"/></layout>
        <layout name="Sheet"><viewport at="0 0" size="1 1"/><viewport at="0 0" size="1 1"/></layout></drawing>)";
    writeFile(folder / "hut.krt", small);
    writeFile(folder / "tree.krt", small);
    ASSERT_EQ(read(park), zqOk) << printed;
    EXPECT_EQ(zqdbGetHostKrtXrefGraph(&drawing).size(), 2u);
    EXPECT_EQ(printed, "");

    const std::string message = folder / "plan.krt: " + (folder / "tree.krt") +
        ": too large to be drawn here; the linked drawing is left out\n";
    for (const std::string& tree : {large, nested(62)}) {
        // If the drawing itself has unsaved changes, refresh() only reads the linked drawings again.
        for (const bool isChanged : {false, true}) {
            writeFile(folder / "tree.krt", small);
            ASSERT_EQ(drawing.refresh(), zqOk);
            drawing.dbmod = isChanged;
            writeFile(folder / "tree.krt", tree);
            ASSERT_EQ(drawing.refresh(), zqOk) << printed;
            EXPECT_EQ(zqdbGetHostKrtXrefGraph(&drawing).size(), 1u);
            drawing.dbmod = 0;
        }
    }
    EXPECT_EQ(printed, message); // only once, because the drawing itself did not change
}

TEST_F(DrawingFile, refreshDoesNotLoadLinksThatReadingSkipped)
{
    const std::string plan = R"(<drawing version="1"><block name="Tree" path="tree.krt"/></drawing>)";
    writeFile(folder / "tree.krt", R"(<drawing version="1"/>)");
    drawing.readsLinks = false;
    ASSERT_EQ(read(plan), zqOk) << printed;
    writeFile(folder / "plan.krt", plan + '\n');
    ASSERT_EQ(drawing.refresh(), zqOk) << printed;
    EXPECT_TRUE(zqdbGetHostKrtXrefGraph(&drawing).empty());
}

TEST_F(DrawingFile, blocksThatContainThemselvesAreLeftOut)
{
    writeFile(folder / "a.krt", "<drawing version=\"1\"><block name=\"B\" path=\"b.krt\"/></drawing>");
    writeFile(folder / "b.krt", "<drawing version=\"1\"><block name=\"A\" path=\"a.krt\"/></drawing>");
    ASSERT_EQ(
        read("<drawing version=\"1\"><block name=\"A\" path=\"a.krt\"/><block name=\"B\" path=\"b.krt\"/></drawing>"),
        zqOk);
    // The two links in this drawing, and one in each of the linked drawings.
    EXPECT_EQ(zqdbGetHostKrtXrefGraph(&drawing).size(), 4u);

    ASSERT_EQ(read("<drawing version=\"1\">\n<block name=\"Snake\"><circle at=\"0 0\" radius=\"1\"/>\n"
                   "<insert block=\"Snake\" at=\"100 0\"/></block>\n"
                   "<layout name=\"Model\"><insert block=\"Snake\" at=\"5 0\"/></layout></drawing>"),
        zqOk);
    EXPECT_NE(printed.find(":3: the block \"Snake\" contains itself, and is left out there"), std::string::npos);
    const auto model = zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace);
    ZqGePoint3d min, max;
    ASSERT_TRUE(zqdbOpen<ZqDbEntity>(model->entities.at(0))->getGeomExtents(min, max));
    EXPECT_EQ(max.x, 6);
}

TEST_F(DrawingFile, pathsOfLinkedDrawingsAreRelativeToTheDrawing)
{
    std::filesystem::create_directory(folder / "site");
    writeFile(folder / "site/trees.krt",
        "<drawing version=\"1\"><block name=\"Plan\" path=\"../plan.krt\"/>\n"
        "<layout name=\"Model\"><circle at=\"0 0\" radius=\"1\"/></layout></drawing>");
    ASSERT_EQ(read("<drawing version=\"1\"><block name=\"Trees\" path=\"site/trees.krt\"/>\n"
                   "<block name=\"Gone\" path=\"gone.krt\"/>\n"
                   "<block name=\"Endless\" path=\"/dev/zero\"/>\n"
                   "<layout name=\"Model\"><insert block=\"Trees\" at=\"5 0\"/></layout></drawing>"),
        zqOk);
    EXPECT_NE(printed.find("plan.krt is left out here, because it would contain itself"), std::string::npos) << printed;
    EXPECT_NE(printed.find("gone.krt: No such file or directory; the linked drawing is left out"), std::string::npos);
    EXPECT_NE(printed.find("/dev/zero: not a regular file; the linked drawing is left out"), std::string::npos);

    const auto links = zqdbGetHostKrtXrefGraph(&drawing);
    ASSERT_EQ(links.size(), 1u);
    const auto trees = zqdbOpen<ZqDbBlockTableRecord>(links[0]);
    EXPECT_EQ(zqdbOriginalXrefFullPathFor(trees->externalDatabase.get()), path("site/trees.krt"));

    // Saving to another folder adjusts the relative paths, even the path of a drawing that is missing at the moment.
    ASSERT_EQ(drawing.saveAs(path("site/copy.krt")), zqOk);
    const std::string copy = readFile(folder / "site/copy.krt");
    EXPECT_NE(copy.find("path=\"trees.krt\""), std::string::npos) << copy;
    EXPECT_NE(copy.find("path=\"../gone.krt\""), std::string::npos) << copy;
    EXPECT_NE(copy.find("path=\"/dev/zero\""), std::string::npos) << copy;
    std::filesystem::create_directories(folder / "disk/2024");
    std::filesystem::create_directory_symlink("../disk/2024", folder / "site/jobs");
    ASSERT_EQ(drawing.saveAs(path("site/jobs/copy.krt")), zqOk);
    EXPECT_NE(readFile(folder / "site/jobs/copy.krt").find("path=\"../../site/trees.krt\""), std::string::npos);

    // Temporary copies contain absolute paths.
    const ZqString temporary = zqTempFileName(u"copy", u"krt");
    ASSERT_EQ(drawing.saveAs(temporary), zqOk);
    EXPECT_NE(readFile(zqNativePath(temporary)).find("path=\"" + folder / "site/trees.krt"), std::string::npos);

    // In a temporary copy, links back to the original drawing are left out. They would show the state that was saved
    // before.
    ZqDbDatabase changed;
    ASSERT_EQ(changed.readKrtFile(temporary), zqOk);
    EXPECT_EQ(zqdbGetHostKrtXrefGraph(&changed).size(), 1u);
}

// If a folder was opened through a symbolic link, "../library" may mean the neighbour of the link, not of the real
// folder.
TEST_F(DrawingFile, relativePathsWorkThroughSymbolicLinks)
{
    for (const char* place : {"home/library", "disk/jobs/work"})
        std::filesystem::create_directories(folder / place);
    std::filesystem::create_directory_symlink("../disk/jobs/work", folder / "home/work");
    // The number of layers tells which drawing was loaded.
    const auto write = [this](const std::string& name, int layerCount) {
        std::string text = "<drawing version=\"1\">";
        for (int i = 1; i < layerCount; ++i)
            text += "<layer name=\"" + std::to_string(i) + "\"/>";
        writeFile(folder / name, text + "</drawing>");
    };
    write("home/library/door.krt", 2);
    writeFile(folder / "home/library/logo.png", "");
    writeFile(folder / "home/work/plan.krt",
        "<drawing version=\"1\"><block name=\"Door\" path=\"../library/door.krt\"/>"
        "<file name=\"Logo\" kind=\"image\" source=\"../library/logo.png\"/></drawing>");
    const auto layers = [this] {
        const auto links = zqdbGetHostKrtXrefGraph(&drawing);
        return links.empty()
            ? 0
            : zqdbOpen<ZqDbBlockTableRecord>(links[0])->externalDatabase->contents().tables[host::Kind::layers].size();
    };
    ASSERT_EQ(drawing.readKrtFile(path("home/work/plan.krt")), zqOk);
    EXPECT_EQ(printed, "");
    EXPECT_EQ(layers(), 2u);

    // Saving writes paths that also work from the real folder.
    ASSERT_EQ(drawing.saveAs(path("home/work/copy.krt")), zqOk);
    ASSERT_EQ(drawing.readKrtFile(path("disk/jobs/work/copy.krt")), zqOk);
    EXPECT_EQ(printed, "");
    EXPECT_EQ(layers(), 2u);

    std::filesystem::create_directory(folder / "disk/jobs/library");
    write("disk/jobs/library/door.krt", 3); // a file next to the real folder takes precedence
    ASSERT_EQ(drawing.readKrtFile(path("home/work/plan.krt")), zqOk);
    EXPECT_EQ(layers(), 3u);
}

TEST_F(DrawingFile, failedSaveKeepsTheOldFile)
{
    ASSERT_EQ(read(everything), zqOk);
    const size_t files = folder.files();
    {
        const WriteLimit full(1000);
        EXPECT_EQ(drawing.saveAs(path("plan.krt")), zqFailed);
    }
    EXPECT_EQ(readFile(folder / "plan.krt"), everything);
    EXPECT_EQ(drawing.saveAs(path("nowhere/plan.krt")), zqNotWritable);
    EXPECT_EQ(folder.files(), files);

    zqdbOpen<ZqDbCircle>(drawing.objectByHandle(u"6"), zqForWrite)->radius = std::nan("");
    EXPECT_EQ(drawing.saveAs(path("plan.krt")), zqFailed); // such a file could not be read again
    EXPECT_EQ(readFile(folder / "plan.krt"), everything);
    EXPECT_NE(printed.find("plan.krt: not saved: a number is too large"), std::string::npos) << printed;
}

TEST_F(DrawingFile, objectsThatCannotBeSavedAreReportedAndLeftOut)
{
    ASSERT_EQ(read("<drawing version=\"1\"/>"), zqOk);
    const auto named = zqdbOpen<ZqDbDictionary>(drawing.namedObjectsDictionary);
    const auto model = zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace);
    const auto add = [&](ZqText name, std::unique_ptr<ZqDbObject> object) {
        ZqDbObjectId id;
        EXPECT_EQ(named->add(name, std::move(object), id), zqOk);
        return id;
    };
    model->entities = {add(u"A", std::make_unique<ZqDbXline>()), add(u"B", std::make_unique<ZqDbCircle>()),
        add(u"C", std::make_unique<ZqDbViewport>())};
    add(u"Empty", std::make_unique<ZqDbDictionary>());
    EXPECT_EQ(drawing.saveAs(path("copy.krt")), zqMissingPart);
    EXPECT_EQ(printed,
        folder / "copy.krt: saved, except for ZqDbXline 1, ZqDbViewport 3, which drawing files cannot contain\n");

    ZqDbDatabase copy;
    ASSERT_EQ(copy.readKrtFile(path("copy.krt")), zqOk) << printed;
    EXPECT_TRUE(zqdbOpen<ZqDbCircle>(copy.objectByHandle(u"2")));
}

TEST_F(DrawingFile, canBeReopenedWithTheLargestHandle)
{
    ASSERT_EQ(
        read("<drawing version=\"1\"><layout name=\"Model\"><circle handle=\"FFFFFFFFFF\" at=\"0 0\" radius=\"1\"/>"
             "<circle at=\"0 0\" radius=\"2\"/><circle handle=\"1\" at=\"0 0\" radius=\"3\"/></layout></drawing>"),
        zqOk);
    ASSERT_EQ(drawing.saveAs(path("plan.krt")), zqOk) << printed;
    ASSERT_EQ(drawing.readKrtFile(path("plan.krt")), zqOk) << printed;
    EXPECT_EQ(zqdbOpen<ZqDbCircle>(drawing.objectByHandle(u"2"))->radius, 2);
}

TEST_F(DrawingFile, failedReadLeavesAnEmptyDrawing)
{
    EXPECT_EQ(
        read("<drawing version=\"1\" units=\"m\"><layout name=\"Model\"><homeview height=\"9\"/></drawing>"), zqFailed);
    ASSERT_EQ(drawing.saveAs(path("plan.krt")), zqOk);
    ZqDbDatabase empty;
    ASSERT_EQ(empty.saveAs(path("empty.krt")), zqOk);
    EXPECT_EQ(readFile(folder / "plan.krt"), readFile(folder / "empty.krt"));
}

// A damaged file is either rejected or read. Neither may crash the host, and entities that were read can be measured.
TEST_F(DrawingFile, damagedFilesAreReadOrRejected)
{
    Damage damage;
    int opened = 0;
    for (int i = 0; i < 2000; ++i) {
        if (read(damage(std::string(everything))) != zqOk) continue;
        ++opened;
        ZqGePoint3d min, max;
        for (const ZqDbObjectId id : zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace)->entities)
            zqdbOpen<ZqDbEntity>(id)->getGeomExtents(min, max);
    }
    EXPECT_GT(opened, 100);
}

TEST_F(DrawingFile, examplesInTheDocsCanBeRead)
{
    const std::string page = readFile("docs/drawing.md");
    constexpr std::string_view fence = "```";
    int examples = 0;
    for (size_t start = 0; (start = page.find("```xml\n", start)) != page.npos; ++examples) {
        start += 7;
        const size_t end = page.find(fence, start);
        EXPECT_EQ(read(std::string_view(page).substr(start, end - start)), zqOk) << printed;
        start = end + fence.size();
    }
    EXPECT_EQ(examples, 3);
}

TEST_F(DrawingFile, samplesStayTheSameWhenSaved)
{
    const auto countElements = [](const std::string& text) {
        int count = 0;
        for (size_t i = 0; (i = text.find('<', i)) != text.npos; ++i)
            count += text[i + 1] != '/' && text[i + 1] != '!';
        return count;
    };
    for (const char* sample : {"samples/house.krt", "samples/flange.krt", "samples/lighthouse.krt"}) {
        ASSERT_EQ(drawing.readKrtFile(QVXCore::toUtf16(sample)), zqOk);
        ASSERT_EQ(drawing.saveAs(path("once.krt")), zqOk);
        const std::string once = readFile(folder / "once.krt");
        EXPECT_EQ(countElements(once), countElements(readFile(sample)));

        ASSERT_EQ(drawing.readKrtFile(path("once.krt")), zqOk);
        ASSERT_EQ(drawing.saveAs(path("twice.krt")), zqOk);
        EXPECT_EQ(readFile(folder / "twice.krt"), once);
    }
    EXPECT_EQ(printed, "");
}
