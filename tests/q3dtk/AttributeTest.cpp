// Covers what examples cannot show: attributes that are rejected, left out, or converted from older streams.
#include "Examples.h"
#include "TestToolkit.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/Attributes.h"
#include "qvx/q3dtk/Colors.h"
#include "qvx/q3dtk/Definitions.h"
#include "qvx/q3dtk/Payloads.h"
#include "qvx/q3dtk/RenderingOptions.h"
#include "qvx/q3dtk/Text.h"

using namespace q3dtk;
using namespace std::string_literals;

namespace {

TEST(Color, onlyItsDiffuseChannelMayHaveALongName)
{
    TK_Color color;
    color.mask = Geometry::face;
    ASSERT_TRUE(color.set_specular_name(std::string(255, 's').c_str()));
    EXPECT_EQ(write(color, {}).substr(0, 5), "\"\1\2\xFFs");
    ASSERT_TRUE(color.set_specular_name(std::string(256, 's').c_str()));
    EXPECT_EQ(write(color, {}), "failed: >255 specular texture not yet supported");
    ASSERT_TRUE(color.set_specular_name(nullptr) && color.set_diffuse_name("a,b"));
    EXPECT_EQ(write(color, {1449}), "\"\1\1\3a,b");
    EXPECT_EQ(color.version(), 0);
    write(color, {});
    EXPECT_EQ(color.version(), 1450);
}

TEST(Color, isNotWrittenForGeometryThatTheVersionLacks)
{
    TK_Color_RGB color;
    color.mask = Geometry::simple_reflection;
    EXPECT_EQ(write(color, {1549}), "");
}

TEST(Geometry, masksSetTheBitsThatAnnounceFurtherBytes)
{
    TK_Color color;
    color.set_geometry(~0u);
    EXPECT_EQ(color.mask, 0x1FFFFFFu);
    TK_Visibility visibility;
    visibility.set_geometry(Geometry::edge_contrast);
    EXPECT_EQ(visibility.mask, 0x10080u);
}

TEST(LineStyle, shortensLongNamesLikeItsPattern)
{
    std::string name;
    while (name.size() < 400)
        name += "\xC3\xA4";
    TK_Line_Style style;
    TK_Named pattern('-');
    ASSERT_TRUE(style.set_name(name.c_str()) && pattern.set_name(name.c_str()));
    EXPECT_EQ(style.name.view(), name.substr(0, 254));
    EXPECT_EQ(pattern.name.view(), style.name.view());
}

TEST(ClipRegion, writesNothingIfItsPointsAreMissing)
{
    TestToolkit tk;
    TK_Clip_Region region;
    region.count = 1;
    EXPECT_EQ(write(tk, region), "failed: bad Clip Region count");
    EXPECT_EQ(tk.total(), 0u);
}

TEST(ColorMap, mayBeAString)
{
    TK_Color_Map map;
    map.format = map.text;
    ASSERT_TRUE(map.string.assign("red,green"));
    EXPECT_EQ(write(map, {1344}), "failed: String Color Maps not supported in this file version");
    EXPECT_EQ(write(map, {}), "\x0C\1\x9\0\0\0red,green"s);
    for (const bool text : {false, true}) {
        TestToolkit tk({newest_version, text});
        const Reading reading = read(tk, write(map, {newest_version, text}));
        ASSERT_EQ(reading.opcodes, 1) << tk.message;
        EXPECT_EQ(static_cast<TK_Color_Map&>(*reading.last).string.view(), "red,green");
    }
    TestToolkit tk;
    EXPECT_EQ(read(tk, stream_bytes("0C 00 i257")).status, TK_Fail);
    EXPECT_EQ(tk.message, "bad Color Map length");
}

TEST(Color, toleratesRoundingErrors)
{
    TK_Color_RGB color;
    color.mask = Geometry::face;
    color.rgb[0] = 1.000005f;
    color.rgb[1] = -1.000005f;
    EXPECT_EQ(write(color, {}), "~\1\xFF\0\0"s);
}

TEST(Attributes, failToWriteNumbersThatDoNotFitTheirFields)
{
    TK_Named symbol('@'), pattern('-');
    symbol.index = 300;
    pattern.index = 40000;
    TK_Selectability selectability;
    selectability.mask = 1;
    selectability.down = 512;
    TK_Text_Font font;
    font.mask = font.has_renderers;
    font.renderers[1] = 15;
    for (BBaseOpcodeHandler* handler :
        std::initializer_list<BBaseOpcodeHandler*>{&symbol, &pattern, &selectability, &font})
        EXPECT_EQ(write(*handler, {}), "failed: a number does not fit into its field") << handler->opcode();

    // Older streams have one number for both renderers. There, too, -1 means none.
    font.renderers[1] = -1;
    TestToolkit tk({1300});
    const Reading reading = read(tk, write(tk, font));
    ASSERT_EQ(reading.opcodes, 1) << tk.message;
    EXPECT_EQ(static_cast<TK_Text_Font&>(*reading.last).renderers[0], -1);
}

TEST(UserOptions, writeTheirNestedOpcodes)
{
    for (const char* options : {"node", ""})
        for (const std::size_t area : {1, 100}) {
            TK_User_Options user;
            ASSERT_TRUE(user.set_options(options));
            user.nested[0] = std::make_unique<TK_User_Value>();
            user.nested[1] = std::make_unique<TK_Named>('@');
            const std::string before = *options ? "U\4\0node"s : ""s;
            for (int times = 0; times < 2; ++times)
                EXPECT_EQ(write(user, {}, area), before + "v\0\0\0\0@\0"s);
            EXPECT_EQ(user.version(), 1160);
        }
}

TEST(RenderingOptions, keepTheLockOfTextContrastFromOldStreams)
{
    // Before version 1555, bit 0x100000 locks the contrast of texts, and since version 1220 the edges of cuts, too.
    // Newer streams have a bit for each.
    TestToolkit tk({1500});
    const std::string old = stream_bytes("'R' i1048576 i1048576 i4 i4 i1048576 i1048576 s1 s2 s3 s4");
    const Reading reading = read(tk, old);
    ASSERT_EQ(reading.opcodes, 1) << tk.message;
    EXPECT_EQ(write(*reading.last, {1500}), old);
    EXPECT_EQ(write(*reading.last, {}), stream_bytes("'R' i1048576 i1048576 i4 i4 i17825792 i17825792 s1 s2 s3 s4"));
}

TEST(RenderingOptions, lockAllChannelsIfReadFromOldStreams)
{
    // The mask contains faces, lines and the contrast of texts, which had another bit then. Faces and texts are locked.
    TestToolkit tk({1100});
    const Reading reading = read(tk, stream_bytes("'R' i1048576 i1048576 i4 i4 05 00 10 00 01 00 10 00"));
    ASSERT_EQ(reading.opcodes, 1) << tk.message;
    const auto& locks = static_cast<TK_Rendering_Options&>(*reading.last).color_locks;
    const std::uint16_t all = 0xFFFF;
    const std::pair<int, TK_Rendering_Options::Lock> expected[] = {
        {0, {all, all}}, {1, {0, 0}}, {3, {all, 0}}, {11, {all, all}}};
    for (const auto& [kind, lock] : expected) {
        EXPECT_EQ(locks[kind].mask, lock.mask) << kind;
        EXPECT_EQ(locks[kind].value, lock.value) << kind;
    }
}

TEST(RenderingOptions, setTheBitThatAnnouncesTheSecondMask)
{
    TK_Rendering_Options options;
    options.mask[1] = options.value[1] = 0x4000;
    options.general_displacement = 5;
    EXPECT_EQ(write(options, {}), stream_bytes("'R' 00 00 00 80 i16384 i0 i16384 i5"));
    EXPECT_EQ(write(options, {1300}), stream_bytes("'R' i0 i0"));
}

}
