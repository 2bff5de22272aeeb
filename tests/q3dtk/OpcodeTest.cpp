// Tests every example in the binary and the text form: with areas of all sizes, in all versions, and damaged.
#include "Examples.h"
#include "Memory.h"
#include "TestToolkit.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace {

// Each version that added a field or an opcode, and the version before it.
std::vector<int> versions()
{
    std::vector<int> all;
    for (const int v : {601, 610, 650, 702, 705, 706, 710, 805, 806, 905, 908, 1001, 1002, 1101, 1106, 1150, 1155, 1160,
             1165, 1170, 1175, 1200, 1201, 1205, 1210, 1215, 1220, 1305, 1310, 1315, 1325, 1335, 1340, 1345, 1401, 1405,
             1410, 1415, 1450, 1505, 1510, 1515, 1520, 1550, 1555})
        all.insert(all.end(), {v - 1, v});
    return all;
}

class Opcode : public testing::TestWithParam<Example> {};

// Removes the indentation, as in the examples.
std::string plain_lines(std::string text)
{
    std::erase_if(text, [](char c) { return c == '\t' || c == '\r'; });
    return text;
}

TEST_P(Opcode, matchesTheBytesOfItsExample)
{
    const auto sample = GetParam().make();
    const std::string bytes = stream_bytes(GetParam().bytes);
    EXPECT_EQ(write(*sample, {GetParam().version}), bytes);
    if (GetParam().text) {
        EXPECT_EQ(plain_lines(write(*GetParam().make(), {GetParam().version, true})), GetParam().text);
    }

    TestToolkit tk({GetParam().version});
    const Reading reading = read(tk, bytes);
    ASSERT_EQ(reading.opcodes, 1) << tk.message;
    EXPECT_EQ(write(*reading.last, {GetParam().version}), bytes);
}

TEST_P(Opcode, dependsOnTheVersionButNotOnTheAreaSize)
{
    for (const bool text : {false, true}) {
        std::string before; // the bytes of the previous version
        for (const int version : versions()) {
            SCOPED_TRACE("version " + std::to_string(version) + (text ? ", text" : ", binary"));
            const StreamFormat format{version, text};
            const auto sample = GetParam().make();
            const std::string whole = write(*sample, format);
            const int needed = sample->version();
            ASSERT_FALSE(whole.starts_with("failed")) << whole;
            if (whole.empty()) continue; // older than the opcode

            // The header of a stream declares the version that its handlers need, and readers use this version.
            for (const int declared : {version, std::min(version, std::max(1000, needed))}) {
                TestToolkit tk({declared, text});
                const Reading reading = read(tk, whole);
                ASSERT_EQ(reading.opcodes, 1) << tk.message << ", read as " << declared;
                ASSERT_EQ(write(*reading.last, format), whole) << "read as " << declared;
            }
            if (std::exchange(before, whole) == whole) continue;
            // Bytes that the previous version would write differently need a reader of this version. Every reader knows
            // version 1000.
            if (version > 1000) {
                EXPECT_GE(needed, version);
            }

            for (std::size_t size = 1; size <= 4096; size += size < 33 ? 1 : size)
                ASSERT_EQ(write(*sample, format, size), whole) << "areas of " << size;
            for (const std::size_t piece : {1, 2, 3, 5, 7, 16, 4096}) {
                TestToolkit tk(format);
                for (const char* handler : {"new", "used"}) {
                    const Reading reading = read(tk, whole, piece);
                    ASSERT_EQ(reading.opcodes, 1) << tk.message << ", pieces of " << piece << ", " << handler;
                    ASSERT_EQ(write(*reading.last, format), whole) << "pieces of " << piece << ", " << handler;
                }
            }
        }
    }
}

// Earlier writers had an end tag for the box of a shell, none for opcodes among attributes, and a field for every bit.
// Other programs may write all bits or the whole length in the first field, and numbers as printf does.
TEST(TextForm, readsStreamsOfOtherWriters)
{
    const std::string longText(300, 'x');
    const struct {
        std::string text, bytes; // of the last opcode
        int opcodes = 1;
    } cases[] = {
        {"<TKE_Shell>\n<SubOptions> \"0x00000030\" </SubOptions>\n<LOD_Level> \"1\" </LOD_Level>\n"
         "<Bounding_Box> \"1 2 3 4 5 6\" </Bounding_Box>\n</TKE_Shell>\n<TKE_Close_Segment/>\n",
            "')'", 2},
        {"<TKE_Mesh>\n<SubOptions> \"0x00000008\" </SubOptions>\n<Rows> \"1\" </Rows>\n<Columns> \"1\" </Columns>\n"
         "<Points> \"1 2 3\" </Points>\n<Optional_Opcode> \"0x00000063\" </Optional_Opcode>\n"
         "<TKE_Text_Alignment>\n<Index> \"2\" </Index>\n</TKE_Text_Alignment>\n<TKE_Termination/>\n"
         "<Optional_Opcode> \"0x00000000\" </Optional_Opcode>\n</TKE_Mesh>\n",
            "'M' 08 i1 i1 1.0 2.0 3.0 63 '*' 02 00 00"},
        {"<TKE_Heuristics>\n<Mask_Extended> \"0x00008000\" </Mask_Extended>\n"
         "<Mask_Extended> \"0x00000100\" </Mask_Extended>\n<Value_Extended> \"0x00000000\" </Value_Extended>\n"
         "<Value_Extended> \"0x00000000\" </Value_Extended>\n<Extent_Mode> \"9\" </Extent_Mode>\n</TKE_Heuristics>\n",
            "'H' 00 80 00 01 i0 09"},
        {"<TKE_Rendering_Options>\n<Mask> \"0x80010000\" </Mask>\n<Extended_Mask> \"0x00020100\" </Extended_Mask>\n"
         "<Value> \"65536\" </Value>\n<Extended_Value> \"131328\" </Extended_Value>\n"
         "<Rendo_Second_Bit17> \"10\" </Rendo_Second_Bit17>\n"
         "<Rendo_Simple_Shadow_Mask> \"0x00000080\" </Rendo_Simple_Shadow_Mask>\n"
         "<Simple_Shadow_Extended> \"0x00000002\" </Simple_Shadow_Extended>\n"
         "<Simple_Shadow_Bit9> \"67.000000\" </Simple_Shadow_Bit9>\n<Rendo_First_Bit16> \"85\" </Rendo_First_Bit16>\n"
         "</TKE_Rendering_Options>\n",
            "'R' 00 00 01 80 i131328 i65536 i131328 i10 80 02 67.0 55"},
        {"<TKE_Visibility>\n<Mask> \"0x00002001\" </Mask>\n<Value> \"0x00002001\" </Value>\n</TKE_Visibility>\n",
            "'V' 81 01 20 00 20 00"},
        {"<TKE_URL>\n<Length> \"300\" </Length>\n<String> \"" + longText + "\" </String>\n</TKE_URL>\n",
            "15 FE s300 '" + longText + "'"},
        {"<TKE_Window>\n<Window> \"+1.5 1e-60 -1e-60 2\" </Window>\n</TKE_Window>\n", "'W' 1.5 0.0 -0.0 2.0"},
    };
    for (const auto& c : cases)
        for (const std::size_t piece : {1, 4096}) {
            TestToolkit tk({q3dtk::newest_version, true});
            const Reading reading = read(tk, c.text, piece);
            ASSERT_EQ(reading.opcodes, c.opcodes) << tk.message;
            EXPECT_EQ(write(*reading.last, {}), stream_bytes(c.bytes));
        }
}

// Cuts the stream at every byte, and puts extreme numbers in the place of every length, count and index.
TEST_P(Opcode, survivesDamage)
{
    const std::vector<std::string> numbers = {
        "-1", "0", "255", "16777217", "2147483647", "-2147483648", "4294967295", "99999999999", "0xFFFFFFFF", ""};
    const std::vector<std::string> bytes = {"\0"s, "\xFE", "\xFF", "\xFF\xFF", "\1\0\0\1"s, "\xFF\xFF\xFF\x3F",
        "\xFF\xFF\xFF\x7F", "\0\0\0\x80"s, "\xFF\xFF\xFF\xFF"};
    for (const bool text : {false, true}) {
        const StreamFormat format{GetParam().version, text};
        const std::string whole = write(*GetParam().make(), format);
        ASSERT_FALSE(whole.empty());
        const auto read_damaged = [&](const std::string& stream) {
            TestToolkit tk(format);
            const auto start = std::chrono::steady_clock::now();
            const std::size_t before = memory::allocated();
            const Reading reading = read(tk, stream);
            EXPECT_LT(memory::allocated() - before, 500000 + 4 * whole.size()) << testing::PrintToString(stream);
            EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2))
                << testing::PrintToString(stream);
            return reading;
        };
        const std::size_t last = text ? whole.rfind('>') : whole.size() - 1;
        for (std::size_t at = 0; at <= last; ++at) {
            const Reading reading = read_damaged(whole.substr(0, at));
            ASSERT_EQ(reading.status, TK_Pending) << "cut at " << at;
            ASSERT_EQ(reading.opcodes, 0) << "cut at " << at;
        }
        for (std::size_t at = 1; at < whole.size(); ++at) {
            if (text && whole[at - 1] != '"' && whole[at - 1] != ' ') continue; // no number begins here
            for (const std::string& extreme : text ? numbers : bytes) {
                std::string stream = whole;
                stream.replace(at, text ? whole.find_first_of("\" ", at) - at : extreme.size(), extreme);
                read_damaged(stream);
            }
        }
    }
}

#if MEMORY_RUNS_OUT
// Lets each allocation fail in turn. This must be reported as an error, and the handler must work again afterwards.
TEST_P(Opcode, survivesLackOfMemory)
{
    for (const bool text : {false, true}) {
        const StreamFormat format{GetParam().version, text};
        const auto sample = GetParam().make();
        const std::string whole = write(*sample, format, 16);
        bool enough = false;
        for (std::int64_t allocations = 0; !enough; ++allocations) {
            SCOPED_TRACE(std::to_string(allocations) + " allocations");
            TestToolkit writing(format), reading(format);
            const std::string written = write(writing, *sample, 16, allocations);
            const Reading done = read(reading, whole, 16, allocations);
            enough = written == whole && done.opcodes == 1;
            ASSERT_TRUE(written == whole || written.starts_with("failed"));
            ASSERT_TRUE(done.opcodes == 1 || done.status == TK_Fail);
            ASSERT_EQ(write(*sample, format, 16), whole);
        }
    }
}
#endif

INSTANTIATE_TEST_SUITE_P(Examples, Opcode, testing::ValuesIn(Examples::all()), [](const auto& info) {
    std::string name = info.param.name;
    std::ranges::replace_if(
        name, [](char c) { return !std::isalnum(static_cast<unsigned char>(c)); }, '_');
    return name;
});

}
