#include "host/plot/Sheet.h"
#include "PlotFixture.h"
#include "host/drawing/Contents.h"

#include <algorithm>

class Sheet : public PlotFixture {};

TEST_F(Sheet, isPlacedOnPaperByItsPlotSettings)
{
    // Plots a filled area of 4 by 2 m. `width` and `height` are the size of the page, and `ink` is the place of the
    // area on it.
    struct Case {
        const char* setup;
        double width, height;
        PdfPage::Box ink;
    };
    const Case cases[] = {
        {R"(paper="297 210" plot="window" window="1000 1000 3000 2000" scale="1:20")", 297, 210, {0, 0, 100, 50}},
        {R"(paper="297 210" plot="window" window="0 0 6000 4000" scale="1:50" centered="yes")", 297, 210,
            {108.5, 85, 188.5, 125}},
        {R"(media="A4" rotation="90" plot="window" window="0 0 6000 4000" scale="1:50" origin="10 20")", 297, 210,
            {30, 40, 110, 80}},
        {R"(media="A4" rotation="180" plot="window" window="0 0 6000 4000" scale="1:50")", 210, 297,
            {110, 237, 190, 277}},
        {R"(media="A4" rotation="270" plot="window" window="6000 4000 0 0" scale="1:50")", 297, 210,
            {197, 150, 277, 190}},
        {R"(paper="297 210" paperunits="inches" plot="extents" scale="1:1000")", 297, 210, {0, 0, 101.6, 50.8}},
        {R"(media="A4" plot="extents" scale="fit")", 210, 297, {5, 5, 205, 105}},
        {R"(paper="300 200" plot="display" scale="fit")", 300, 200, {50, 50, 250, 150}},
    };
    for (const Case& expected : cases) {
        SCOPED_TRACE(expected.setup);
        open(std::string("<layout name=\"Model\" model=\"yes\" config=\"KRT To PDF.kpc\" ") + expected.setup +
            R"(><view target="3000 2000" height="4000"/><hatch points="1000 1000 5000 1000 5000 3000 1000 3000"/></layout>)");
        const std::string file = plot(u"Model");
        EXPECT_NEAR(pageSizes(file).at(0).first, expected.width, 0.01);
        EXPECT_NEAR(pageSizes(file).at(0).second, expected.height, 0.01);
        expectInk(PdfPage(file), {0, 0, expected.width, expected.height}, expected.ink);
    }
}

TEST_F(Sheet, layersOfLinkedDrawingsHaveUniqueNames)
{
    const std::string_view names[] = {"a/ground/plan", "a/first/plan", "b/first/plan", "site"};
    std::string links, inserts;
    for (const std::string_view name : names) {
        const std::string file = std::string(name) + ".krt";
        std::filesystem::create_directories(std::filesystem::path(folder / file).parent_path());
        writeFile(folder / file,
            R"(<drawing version="1"><layer name="Walls"/>
               <layout name="Model"><line layer="Walls" from="0 0" to="9 9"/></layout></drawing>)");
        links += "<block name=\"" + std::string(name) + "\" path=\"" + file + "\"/>";
        inserts += "<insert block=\"" + std::string(name) + "\" at=\"0 0\"/>";
    }
    open(links + "<layout name=\"Sheet\" config=\"KRT To PDF.kpc\" paper=\"100 100\">" + inserts + "</layout>");
    const auto layout = zqdbOpen<ZqDbLayout>(this->layout(u"Sheet"));
    const auto config = zqplPlotConfigManagerPtr()->config(layout->plotCfgName);
    host::DisplayList page;
    ASSERT_EQ(host::drawSheet(layout->objectId(), *layout, *config, nullptr, page), zqOk);
    for (const ZqText name : {u"ground/plan|Walls", u"a/first/plan|Walls", u"b/first/plan|Walls", u"site|Walls"})
        EXPECT_EQ(std::ranges::count(page.layers, name), 1) << QVXCore::toUtf8(name);
}

TEST_F(Sheet, isFittedToItsVisibleEntities)
{
    open(R"(
        <layer name="Off" off="yes"/><layer name="Aid" plot="no"/><layer name="Frozen" frozen="yes"/>
        <block name="Terrace">
          <hatch points="0 0 10 0 10 10 0 10"/><hatch layer="Aid" points="0 0 99 0 99 99"/>
        </block>
        <block name="Garden"><insert block="Terrace" at="0 0" rotation="45"/></block>
        <layout name="Model" config="KRT To PDF.kpc" paper="110 110">
          <view height="50" twist="-45"/>
          <insert block="Garden" at="0 0"/>
          <insert layer="Frozen" block="Garden" at="900 0"/><insert layer="Off" block="Garden" at="900 0"/>
        </layout>
        <layout name="Sheet" config="KRT To PDF.kpc" paper="110 110" plot="extents">
          <viewport layer="Aid" at="50 50" size="10 10" target="0 7.0711" twist="-45"/>
          <viewport layer="Frozen" at="500 50" size="10 10"/>
          <viewport at="900 50" size="10 10" on="no"/>
          <line layer="Off" from="0 0" to="900 900"/>
        </layout>)");
    for (const ZqText name : {u"Model", u"Sheet"})
        expectInk(PdfPage(plot(name)), {0, 0, 110, 110}, {5, 5, 105, 105});
}

TEST_F(Sheet, entitiesInheritTheirLookFromLayersAndBlocks)
{
    // Each line has its own y coordinate, by which it is found on the page.
    open(R"(
        <linetype name="Dashed" dashes="10 -5"/>
        <layer name="0" color="#000000"/>
        <layer name="Red" color="1" weight="100" linetype="Dashed"/>
        <layer name="Blue" color="#0000ff" weight="200" transparency="50"/>
        <layer name="Off" off="yes"/><layer name="Frozen" frozen="yes"/><layer name="Silent" plot="no"/>
        <block name="Inside">
          <line from="10 0" to="90 0"/>
          <line from="10 5" to="90 5" color="byblock" weight="byblock" linetype="ByBlock"/>
          <line from="10 10" to="90 10" layer="Blue"/>
        </block>
        <layout name="Sheet" config="KRT To PDF.kpc" paper="100 200" plot="layout" scale="1:1">
          <line layer="Red" from="10 10" to="90 10"/>
          <line layer="Red" from="10 20" to="90 20" color="3" weight="50" linetype="Continuous"/>
          <line layer="Red" from="10 30" to="90 30" ltscale="2"/>
          <line layer="Off" from="10 40" to="90 40"/>
          <line layer="Silent" from="10 42" to="90 42"/>
          <line from="10 44" to="90 44" visible="no"/>
          <insert block="Inside" at="0 50" layer="Red" color="5" weight="300"/>
          <insert block="Inside" at="0 70" layer="Off"/>
          <insert block="Inside" at="0 90" layer="Frozen"/>
          <polyline layer="Blue" transparency="0" points="10 110 90 110 90 120" width="4"/>
        </layout>)");
    const PdfPage page(plot(u"Sheet"));

    struct Line {
        double y;
        uint32_t color;
        double width;
        double firstDash; // x coordinate of its end; 90: the line is continuous
    };
    for (const Line& line :
        {Line{10, 0xFF0000, 1, 20}, {20, 0x00FF00, 0.5, 90}, {30, 0xFF0000, 1, 30}, {50, 0xFF0000, 1, 20},
            {55, 0xFF00FF, 3, 20}, {60, 0x8080FF, 2, 90}, {80, 0x8080FF, 2, 90}, {110, 0x0000FF, 4, 90}}) {
        SCOPED_TRACE(line.y);
        EXPECT_NEAR(page.color(15, line.y), line.color, 0x010101);
        const PdfPage::Box across = page.ink({15, line.y - 2.4, 16, line.y + 2.4});
        EXPECT_NEAR(across.top - across.bottom, line.width, 0.11);
        EXPECT_NEAR(page.ink({5, line.y - 0.1, line.firstDash + 2.5, line.y + 0.1}).right, line.firstDash, 2);
    }
    const auto isEmpty = [&](double bottom, double top) { return !(page.ink({0, bottom, 100, top}).left < 100); };
    EXPECT_TRUE(isEmpty(35, 48));
    EXPECT_TRUE(isEmpty(65, 78)); // in a block on a hidden layer, only entities with a layer of their own are visible
    EXPECT_TRUE(isEmpty(85, 105));
    EXPECT_EQ(page.color(91.8, 108.2), 0x0000FFu); // the corner of a wide polyline is sharp
}

TEST_F(Sheet, textsAreScaledRotatedAndSlanted)
{
    open(R"(<block name="Sign"><text at="10 0" height="10">HHHH</text></block>
        <layout name="Sheet" config="KRT To PDF.kpc" paper="200 200" plot="layout" scale="1:1">
          <text at="10 10" height="10">HHHH</text>
          <text at="10 40" height="10" width="0.5">HHHH</text>
          <text at="180 10" height="10" rotation="90">HHHH</text>
          <text at="10 70" height="10" oblique="45">HHHH</text>
          <insert block="Sign" at="0 100" scale="2 1"/>
        </layout>)");
    const PdfPage page(plot(u"Sheet"));
    const PdfPage::Box plain = page.ink({0, 5, 150, 30}), narrow = page.ink({0, 35, 150, 60}),
                       upright = page.ink({150, 0, 200, 100}), slanted = page.ink({0, 65, 150, 90}),
                       wide = page.ink({0, 95, 200, 120});
    const double length = plain.right - plain.left;
    EXPECT_NEAR(plain.bottom, 10, 0.3);
    EXPECT_NEAR(plain.top, 20, 0.3);
    EXPECT_NEAR(narrow.right - narrow.left, length / 2, 0.5);
    EXPECT_NEAR(upright.right, 180, 0.3);
    EXPECT_NEAR(upright.top - upright.bottom, length, 0.5);
    EXPECT_NEAR(slanted.right - slanted.left, length + 10, 0.5);
    EXPECT_NEAR(slanted.right, plain.right + 10, 0.5);
    EXPECT_NEAR(wide.right - wide.left, 2 * length, 0.5);
}

TEST_F(Sheet, dashedLinesHaveDashesAtEndsAndCorners)
{
    open(R"(
        <linetype name="Dashed" dashes="6 -3"/><layer name="0" color="7" linetype="Dashed" weight="50"/>
        <layout name="Sheet" config="KRT To PDF.kpc" paper="100 200" plot="layout" scale="1:1">
          <line from="10 10" to="18 10"/>
          <line from="10 20" to="57 20"/>
          <polyline points="10 30 50 30 50 53 10 53" closed="yes"/>
          <polyline points="10 60 50 60 50 83" width="4"/>
          <polyline points="10 100 60 100" bulges="1 0"/>
          <line from="10 140" to="50 140" transparency="50"/>
          <polyline points="10 150 50 150 50 173 10 173" closed="yes" transparency="50"/>
        </layout>)");
    const PdfPage page(plot(u"Sheet"));
    const struct {
        double x0, y0, x1, y1;
        bool hasGaps;
    } sides[] = {{10, 10, 18, 10, false}, {10, 20, 57, 20, true}, {10, 30, 50, 30, true}, {50, 30, 50, 53, true},
        {50, 53, 10, 53, true}, {10, 53, 10, 30, true}, {10, 60, 50, 60, true}, {50, 60, 50, 83, true},
        {10, 140, 50, 140, true}, {10, 150, 50, 150, true}, {50, 150, 50, 173, true}, {50, 173, 10, 173, true},
        {10, 173, 10, 150, true}};
    for (const auto& [x0, y0, x1, y1, hasGaps] : sides) {
        SCOPED_TRACE(testing::Message() << x0 << ' ' << y0 << " to " << x1 << ' ' << y1);
        const double length = std::hypot(x1 - x0, y1 - y0);
        int white = 0, changes = 0;
        bool wasWhite = true;
        for (double at = 0.2; at < length; at += 0.2) {
            const bool isWhite = page.color(x0 + (x1 - x0) * at / length, y0 + (y1 - y0) * at / length) == 0xFFFFFF;
            EXPECT_FALSE(isWhite && (at < 2 || at > length - 2)) << at;
            white += isWhite;
            changes += isWhite != std::exchange(wasWhite, isWhite);
        }
        EXPECT_EQ(white > 0, hasGaps);
        EXPECT_EQ(changes % 2, 1); // it begins and ends black
    }
    EXPECT_EQ(page.color(51.8, 58.2), 0u);               // the corner of a wide line is sharp
    EXPECT_EQ(page.color(50, 150), page.color(30, 140)); // a transparent corner is not drawn twice
    EXPECT_NE(page.color(10.1, 99.8), 0xFFFFFFu);
    EXPECT_NE(page.color(59.9, 99.8), 0xFFFFFFu); // an arc starts and ends with a dash
}

// If a closed line ended with the start of another dash, this would form a corner with the first dash, with a long tip
// on wide lines.
TEST_F(Sheet, closedDashedLinesEndWithAGap)
{
    std::string circles;
    for (int radius = 10; radius < 60; ++radius)
        circles += "<circle at=\"100 100\" radius=\"" + std::to_string(radius) + "\" linetype=\"Dashed\"/>";
    open("<linetype name=\"Dashed\" dashes=\"6 -3\"/><layout name=\"Sheet\" config=\"KRT To PDF.kpc\" paper=\"200 "
         "200\">" +
        circles + "</layout>");
    const ZqPlPlotInfo info = validInfo(u"Sheet");
    host::DisplayList page;
    ASSERT_EQ(host::drawSheet(info.layout, *info.validatedSettings, *info.validatedConfig, nullptr, page), zqOk);
    ASSERT_EQ(page.items.size(), 50u);
    for (const auto& item : page.items) {
        const auto& dashes = page.dashes.at(size_t(item.pen.dashes));
        double length = 0;
        for (uint32_t i = 0; i < item.count; ++i) {
            const ZqGePoint2d &from = page.points[item.first + i], &to = page.points[item.first + (i + 1) % item.count];
            length += std::hypot(to.x - from.x, to.y - from.y);
        }
        EXPECT_GT(std::fmod(length, dashes[0] + dashes[1]), dashes[0]) << length;
    }
}

// Viewers are slow with dashes all over the sheet, and cairo with paths that have many dashes.
TEST_F(Sheet, onlyShortDashedLinesNearEachOtherAreJoinedToOnePath)
{
    open(R"(
        <linetype name="Dashed" dashes="2 -1"/>
        <layout name="Sheet" config="KRT To PDF.kpc" paper="400 400" plot="layout" scale="1:1">
          <line from="10 10" to="18 10" linetype="Dashed"/><line from="18.5 10" to="26.5 10" linetype="Dashed"/>
          <line from="300 300" to="308 300" linetype="Dashed"/>
          <line from="10 30" to="312 30" linetype="Dashed"/><line from="10 30.5" to="312 30.5" linetype="Dashed"/>
          <line from="10 40" to="90 40"/><line from="300 390" to="390 390"/>
        </layout>)");
    const ZqPlPlotInfo info = validInfo(u"Sheet");
    host::DisplayList page;
    ASSERT_EQ(host::drawSheet(info.layout, *info.validatedSettings, *info.validatedConfig, nullptr, page), zqOk);
    ZqArray<size_t> paths;
    for (std::span<const host::DisplayList::Item> items = page.items; !items.empty();) {
        paths.push_back(host::strokesOfPath(page, items, false, false));
        items = items.subspan(paths.back());
    }
    EXPECT_EQ(paths, (ZqArray<size_t>{2, 1, 1, 1, 2}));
}

// Viewers take very long to show millions of dashes.
TEST_F(Sheet, gapsThatNobodySeesAreNotDrawn)
{
    open(R"(
        <linetype name="Dashed" dashes="6 -3"/><linetype name="DashDot" dashes="6 -0.05 0 -3"/>
        <layout name="Sheet" config="KRT To PDF.kpc" paper="200 200" plot="layout" scale="1:1">
          <line from="10 10" to="90 10" linetype="Dashed" ltscale="0.03" weight="0"/>
          <line from="10 20" to="90 20" linetype="Dashed" ltscale="0.1" weight="100"/>
          <line from="10 30" to="90 30" linetype="DashDot"/>
          <polyline points="10 40 90 40" linetype="Dashed" ltscale="0.03" width="1"/>
        </layout>)");
    const ZqPlPlotInfo info = validInfo(u"Sheet");
    host::DisplayList page;
    ASSERT_EQ(host::drawSheet(info.layout, *info.validatedSettings, *info.validatedConfig, nullptr, page), zqOk);
    std::vector<bool> haveGaps;
    for (const auto& item : page.items)
        haveGaps.push_back(item.pen.dashes >= 0);
    EXPECT_EQ(haveGaps, (std::vector<bool>{false, true, true, true}));
}

TEST_F(Sheet, linesOfAllWidthsAndScalesAreDashed)
{
    writeFile(folder / "part.krt", // drawn in another unit
        R"(<drawing version="1"><linetype name="Dashed" dashes="6000 -3000"/>
             <layout name="Model"><line from="0 0" to="37000 0" linetype="Dashed"/></layout></drawing>)");
    open(R"(
        <block name="Part" path="part.krt"/>
        <linetype name="Dashed" dashes="6 -3"/><linetype name="Dot" dashes="0 -4"/>
        <linetype name="DashAtEnd" dashes="6 -3 2"/><linetype name="TinyGap" dashes="6 -0.01"/>
        <block name="Line"><polyline points="10 0 47 0" width="1" linetype="Dashed"/></block>
        <layout name="Sheet" config="KRT To PDF.kpc" paper="100 200" plot="layout" scale="1:1">
          <polyline points="10 10 52 10" width="2" linetype="Dot"/>
          <insert block="Line" at="0 20" scale="1 2"/>
          <polyline points="10 30 47 30" widths="4 2 0 0" linetype="Dashed"/>
          <polyline points="10 40 47 40 47 77" widths="4 2 4 2 0 0" linetype="Dashed" transparency="50"/>
          <polyline points="10 50 17 50 17 57 10 57" closed="yes" linetype="Dashed" weight="50"/>
          <circle at="30 60" radius="3" linetype="Dashed" ltscale="0.2"/>
          <insert block="Part" at="10 70" scale="0.001"/>
          <polyline points="10 80 90 80" width="2" linetype="DashAtEnd"/>
          <polyline points="10 90 90 90" width="2" linetype="TinyGap"/>
        </layout>)");
    ZqPlPlotInfo info = validInfo(u"Sheet");
    *info.validatedConfig->option(u"Hardcopy_Resolution") = 150;
    const PdfPage page(plot(info));
    const auto gaps = [&page](const auto& pointAt, double length) {
        int count = 0;
        bool wasWhite = true;
        for (double at = 0.1; at < length; at += 0.1) {
            const auto [x, y] = pointAt(at);
            const bool isWhite = page.color(x, y) == 0xFFFFFF;
            count += isWhite && !std::exchange(wasWhite, isWhite);
            wasWhite = isWhite;
        }
        return count;
    };
    const auto right = [](double y) { return [y](double at) { return std::pair(10 + at, y); }; };
    EXPECT_EQ(gaps(right(10), 42), 7);
    EXPECT_EQ(gaps(right(20), 37), 3);
    EXPECT_EQ(gaps(right(30), 37), 3);
    EXPECT_EQ(gaps(right(70), 36), 3);
    EXPECT_EQ(gaps(right(80), 80), 7);
    EXPECT_EQ(page.color(17, 90), 0u); // tiny gaps do not become as long as the line is wide
    EXPECT_EQ(gaps(right(40), 38), 3);
    EXPECT_NEAR(page.color(48.8, 39.2), 0x808080, 0x010101); // a dash around a corner is drawn as one line
    EXPECT_EQ(gaps(right(50), 7) + gaps([](double at) { return std::pair(17.0, 50 + at); }, 7), 1);
    const auto round = [](double at) { return std::pair(30 + 3 * std::cos(at / 3), 60 + 3 * std::sin(at / 3)); };
    EXPECT_GE(gaps(round, 18.8), 9);
}

TEST_F(Sheet, viewportsShowPartsOfVeryLargeEntities)
{
    open(R"(
        <linetype name="DashDot" dashes="60 -15 0 -15"/>
        <layout name="Model">
          <polyline points="0 0 -60000 0 -60000 9000 0 9000" closed="yes" width="240"/>
          <hatch points="0 -2000 6000000 -2000 6000000 2998000" color="1"/>
          <circle at="0 -80000" radius="60000" linetype="DashDot" weight="100" color="5"/>
          <polyline points="-90000 7650 90000 7650" width="15000" color="1"/>
          <polyline points="-90000 -900 90000 -900" width="1500" linetype="DashDot" color="1"/>
        </layout>
        <layout name="Sheet" config="KRT To PDF.kpc" paper="300 100" plot="layout" scale="1:1">
          <viewport at="50 50" size="90 90" scale="1:5"/>
          <viewport at="150 50" size="90 90" target="0 -2000" scale="1:5"/>
          <viewport at="250 50" size="90 90" target="0 -20000" scale="1:1"/>
        </layout>)");
    const PdfPage page(plot(u"Sheet"));
    EXPECT_EQ(page.color(73, 27), 0u);           // the corner of a wide line
    EXPECT_EQ(page.color(90, 90), 0xFF0000u);    // the edge of a line that is 3 m wide
    EXPECT_GT(page.ink({5, 5, 95, 22}).top, 19); // the edge of a dashed line that is 30 cm wide
    EXPECT_EQ(page.color(190, 69.5), 0xFF0000u);
    EXPECT_EQ(page.color(190, 70.5), 0xFFFFFFu);
    int dots = 0, dashes = 0;
    for (double x = 206, start = 0; x < 294; x += 0.1) {
        if (page.color(x, 50) == 0xFFFFFF) start = x;
        if (page.color(x, 50) != 0xFFFFFF && page.color(x + 0.1, 50) == 0xFFFFFF) ++(x - start < 2 ? dots : dashes);
    }
    EXPECT_GE(dots, 1);
    EXPECT_GE(dashes, 1);
}

TEST_F(Sheet, longLinesAndAreasAreCutOff)
{
    open(R"(
        <layout name="Model">
          <line from="-50000 -70000" to="50000 70000" transparency="50"/>
          <polyline points="0 -90000 0 90000 90000 90000" width="10"/>
          <hatch points="-90000 -90000 90000 90000 90000 -90000"/>
          <polyline points="-900 0 900 200 900 -200" closed="yes" transparency="50"/>
        </layout>
        <layout name="Detail" config="KRT To PDF.kpc" media="A4">
          <viewport at="105 148" size="210 296" scale="1:5"/>
        </layout>)");
    const ZqPlPlotInfo info = validInfo(u"Detail");
    host::DisplayList page;
    ASSERT_EQ(host::drawSheet(info.layout, *info.validatedSettings, *info.validatedConfig, nullptr, page), zqOk);
    ASSERT_EQ(page.items.size(), 4u);
    EXPECT_EQ(page.items[3].kind, host::DisplayList::closedStroke); // whole, because its parts would darken each other
    const double beside = 3; // millimetres; more than the width of the wide polyline
    for (const ZqGePoint2d& point : std::span(page.points).first(page.items[3].first)) {
        EXPECT_TRUE(point.x > -beside && point.x < 210 + beside) << point.x;
        EXPECT_TRUE(point.y > -beside && point.y < 297 + beside) << point.y;
    }
}

TEST_F(Sheet, viewportsHaveTheirOwnScaleViewAndLayers)
{
    open(R"(
        <layer name="Grid" color="1"/>
        <layout name="Model" model="yes">
          <hatch points="0 0 1000 0 1000 500 0 500"/>
          <line layer="Grid" from="-1e11 -100" to="1e11 -100" weight="100"/>
        </layout>
        <layout name="Sheet" config="KRT To PDF.kpc" paper="300 200" plot="layout" scale="1:1">
          <viewport at="50 50" size="60 60" target="500 250" scale="1:10"/>
          <viewport at="150 50" size="60 60" target="500 250" scale="1:50" frozen="Grid" twist="90"/>
          <viewport at="250 50" size="60 60" target="500 250" scale="1:50" on="no"/>
          <viewport at="50 150" size="60 60" target="500 250" scale="1:50" direction="0 -1 0"/>
          <viewport at="150 150" size="60 60" target="500 250" scale="1:20"/>
        </layout>)");
    const PdfPage page(plot(u"Sheet"));
    expectInk(page, {0, 0, 100, 100}, {20, 25, 80, 75}); // clipped at the edges of the viewport
    expectInk(page, {100, 0, 200, 100}, {145, 40, 155, 60});
    EXPECT_GT(page.ink({200, 0, 300, 100}).left, page.ink({200, 0, 300, 100}).right); // no ink, because it is off
    expectInk(page, {100, 100, 200, 200}, {120, 132, 180, 162.5});
    EXPECT_EQ(page.color(121, 132.5), 0xFF0000u); // a small part of an extremely long line
}

TEST_F(Sheet, filledHatchesHaveHolesThatRunInEitherDirection)
{
    const std::string outline = "10 10 90 10 90 90 10 90 10 10 ";
    for (const std::string hole : {"40 40 60 40 60 60 40 60 40 40", "40 40 40 60 60 60 60 40 40 40"}) {
        open("<layout name=\"Sheet\" config=\"KRT To PDF.kpc\" paper=\"100 100\" scale=\"1:1\"><hatch points=\"" +
            outline + hole + "\"/></layout>");
        const PdfPage page(plot(u"Sheet"));
        EXPECT_EQ(page.color(50, 50), 0xFFFFFFu);
        EXPECT_EQ(page.color(20, 50), 0u);
    }
}

TEST_F(Sheet, solidsAndSurfacesAreDrawnAsEdges)
{
    open(R"(
        <layout name="Model">
          <polyline points="0 0 50 0 50 50" thickness="20"/>
          <circle at="80 0" radius="10" thickness="-20"/>
          <polyline points="70 0 90 0" width="4" elevation="20" thickness="10"/>
          <shell points="100 0; 140 0; 120 0 30" faces="0 1 2"/>
          <mesh columns="2" points="150 0; 190 0; 150 0 10; 190 0 10; 150 0 20; 190 0 20"/>
        </layout>
        <layout name="Sheet" config="KRT To PDF.kpc" paper="200 200" plot="layout" scale="1:1">
          <viewport at="100 50" size="200 100" target="100 0" direction="0 -1 0"/>
          <viewport at="100 150" size="200 100" target="100 0"/>
        </layout>)");
    constexpr double thin = 0.31; // half the width of a line, and the pixels that it touches
    const PdfPage page(plot(u"Sheet"));
    expectInk(page, {0, 0, 60, 100}, {0, 50, 50, 70}, thin); // seen from the side, the polyline is a wall
    EXPECT_NE(page.color(50, 60), 0xFFFFFFu);                // its corner
    EXPECT_EQ(page.color(25, 60), 0xFFFFFFu);
    expectInk(page, {65, 0, 95, 60}, {70, 30, 90, 50}, thin);
    EXPECT_EQ(page.color(80, 40), 0xFFFFFFu); // a round wall has no edges
    for (const double side : {70, 90})
        EXPECT_NE(page.color(side, 40), 0xFFFFFFu) << side;
    expectInk(page, {65, 60, 95, 100}, {70, 70, 90, 80}, thin); // a wide line with a thickness is a solid
    EXPECT_EQ(page.color(80, 75), 0xFFFFFFu);
    expectInk(page, {98, 0, 145, 100}, {100, 50, 140, 80}, thin);
    expectInk(page, {148, 0, 195, 100}, {150, 50, 190, 70}, thin);
    EXPECT_NE(page.color(170, 60), 0xFFFFFFu);                     // the edge between two rows
    expectInk(page, {65, 100, 95, 200}, {70, 140, 90, 160}, thin); // seen from above, the cylinder is only a circle
}

TEST_F(Sheet, reactorsAreNotifiedOfEachEntityAndCanSetItsNode)
{
    struct Reactor : ZqQXRReactor {
        void OnSheetMetadata(ZqQXRSheetInfo& sheet) override { sheet.isExcluded = excluded; }
        void OnEntityMetadata(ZqQXREntityInfo& info) override
        {
            notifiedIds += info.uniqueId + u' ';
            if (zqrxCast<ZqDbLine>(info.entity)) info.addToNode(info.entity->objectId(), info.path, info.nextNodeId());
        }
        bool excluded = false;
        ZqString notifiedIds;
    } reactor;
    open(R"(
        <layer name="Off" off="yes"/>
        <block name="Door">
          <line handle="1" from="0 0" to="9 0"/>
          <attdef handle="2" tag="NO" at="0 0" height="2">0</attdef>
        </block>
        <layout name="Sheet" media="A4" scale="1:1">
          <circle handle="A" at="50 50" radius="9"/>
          <insert handle="B" block="Door" at="10 10"><attribute handle="C" tag="NO" at="0 0" height="2">12</attribute></insert>
          <insert handle="D" block="Door" at="50 10"/>
        </layout>)");
    const auto sheet = zqdbOpen<ZqDbLayout>(layout(u"Sheet"));
    const auto config = zqplPlotConfigManagerPtr()->config(u"KRT To PDF.kpc");
    host::DisplayList page;
    ZqGlobAddQXRReactor(&reactor);
    ASSERT_EQ(host::drawSheet(sheet->objectId(), *sheet, *config, nullptr, page), zqOk);
    EXPECT_EQ(reactor.notifiedIds, u"A B B-1 B-C D D-1 ");
    ZqArray<int> nodes;
    for (const auto& item : page.items)
        nodes.push_back(item.node);
    EXPECT_EQ(nodes, (ZqArray<int>{0, 1, 0, 2}));

    reactor.notifiedIds.clear();
    reactor.excluded = true;
    EXPECT_EQ(host::drawSheet(sheet->objectId(), *sheet, *config, nullptr, page), zqOk);
    EXPECT_EQ(reactor.notifiedIds, u"");
    ZqGlobRemoveQXRReactor(&reactor);
}

TEST_F(Sheet, isDrawnWithoutEntitiesThatFail)
{
    struct Endless : ZqDbEntity {
        bool worldDraw(ZqGiWorldDraw* draw) const override
        {
            draw->geometry().draw(this);
            return draw->geometry().draw(this);
        }
    };
    struct Bad : ZqDbEntity {
        int pushes; // transforms that are pushed before it throws; -1: one too many is popped
        explicit Bad(int pushes) : pushes(pushes) {}
        bool worldDraw(ZqGiWorldDraw* draw) const override
        {
            ZqGeMatrix3d aside;
            if (pushes > 0) draw->geometry().pushModelTransform(aside.setToTranslation({50, 0, 0}));
            if (pushes < 0) draw->geometry().popModelTransform();
            throw 7;
        }
    };
    open(R"(<layout name="Sheet" config="KRT To PDF.kpc" paper="100 100" scale="1:1">
              <hatch points="10 10 20 10 20 20 10 20"/></layout>)");
    const auto sheet = zqdbOpen<ZqDbBlockTableRecord>(zqdbOpen<ZqDbLayout>(layout(u"Sheet"))->blockTableRecordId);
    for (const int pushes : {0, 1, -1})
        sheet->entities.insert(sheet->entities.begin(), drawing->contents().add(std::make_unique<Bad>(pushes)));
    sheet->entities.insert(sheet->entities.begin(), drawing->contents().add(std::make_unique<Endless>()));
    expectInk(PdfPage(plot(u"Sheet")), {0, 0, 100, 100}, {10, 10, 20, 20});
    EXPECT_EQ(std::ranges::count(printed, '\n'), 4) << printed; // a warning for each
    EXPECT_NE(printed.find("An entity was left out"), printed.npos) << printed;
}

TEST_F(Sheet, containsNothingOutsideItsViewport)
{
    open(R"(
        <layer name="Secret"/><file name="Photo" kind="image" source="plan.krt"/><file name="Lost" kind="image" source="lost.png"/>
        <layout name="Model">
          <line from="0 0" to="9 9"/><line layer="Secret" from="0 900" to="9 900"/>
          <line layer="Secret" from="0 60" to="60 0"/><text layer="Secret" at="26 0" height="5">patient</text>
          <hatch layer="Secret" points="-40 -40 40 -40 40 -30 -30 -30 -30 40 -40 40"/>
          <text layer="Secret" at="0 60" height="5" rotation="-45">patient in the next room</text>
          <image file="Photo" at="5 5" u="0 5" v="-5 0"/><image file="Photo" at="55 5" u="-50 50" v="5 5"/>
          <image file="Photo" at="900 0" u="5 0" v="0 5"/><image file="Lost" at="0 900" u="5 0" v="0 5"/>
        </layout>
        <layout name="Sheet" config="KRT To PDF.kpc" media="A4" scale="1:1"><viewport at="50 50" size="50 50"/></layout>)");
    const ZqPlPlotInfo info = validInfo(u"Sheet");
    host::DisplayList page;
    printed.clear();
    ASSERT_EQ(host::drawSheet(info.layout, *info.validatedSettings, *info.validatedConfig, nullptr, page), zqOk);
    EXPECT_EQ(page.images.size(), 1u);
    EXPECT_EQ(page.layers, ZqArray<ZqString>{u"0"});
    EXPECT_EQ(printed, "");
}

TEST_F(Sheet, pointsAndDashesOfHugeLinesAreLimited)
{
    std::string points, bulges;
    for (int i = 0; i < 3000; ++i) {
        points += i % 2 == 0 ? "0 0 " : "8000 0 ";
        bulges += "1 ";
    }
    open("<file name=\"Photo\" kind=\"image\" source=\"plan.krt\"/>"
         "<layout name=\"Model\" paper=\"8000 8000\" plot=\"window\" window=\"0 -4000 8000 4000\" scale=\"1:1\">"
         "<image file=\"Photo\" at=\"0 0\" u=\"1e6 0\" v=\"0 1e6\"/><polyline points=\"" +
        points + "\" bulges=\"" + bulges + "\"/></layout>");
    host::DisplayList page;
    const auto draw = [&] {
        const auto model = zqdbOpen<ZqDbLayout>(layout(u"Model"));
        const auto config = zqplPlotConfigManagerPtr()->config(u"KRT To PDF.kpc");
        return host::drawSheet(model->objectId(), *model, *config, nullptr, page);
    };
    ASSERT_EQ(draw(), zqOk);
    EXPECT_NEAR(double(page.points.size()), 1e6, 1e4); // the arcs get fewer points
    EXPECT_EQ(page.images.size(), 0u);
    EXPECT_NE(printed.find("plan.krt (an image of more than 100 m)"), printed.npos) << printed;

    open("<linetype name=\"Fine\" dashes=\"0.01 -0.75\"/>"
         "<layout name=\"Model\" media=\"A0\"><polyline linetype=\"Fine\" weight=\"0\" points=\"" +
        points + "\"/></layout>");
    EXPECT_EQ(draw(), zqFailed); // viewers would take too long to show so many dashes
}
