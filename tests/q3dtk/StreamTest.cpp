// Tests whole streams, and the toolkit that reads and writes them.
#include "Examples.h"
#include "TestToolkit.h"

#include <sstream>

#include <gtest/gtest.h>
#include <zlib.h>

#include "TempFolder.h"
#include "qvx/q3dtk/Definitions.h"
#include "qvx/q3dtk/Framing.h"
#include "qvx/q3dtk/Geometry.h"
#include "qvx/q3dtk/Nurbs.h"
#include "qvx/q3dtk/OpcodeNames.h"
#include "qvx/q3dtk/Payloads.h"
#include "qvx/q3dtk/Reader.h"
#include "qvx/q3dtk/Segments.h"
#include "qvx/q3dtk/Text.h"
#include "qvx/q3dtk/Writer.h"
#include "qvxcore/Exception.h"
#include "qvxcore/SharedFile.h"

using namespace q3dtk;
using namespace std::string_literals;

namespace {

// Writes a stream with the given number of segments, each followed by a tag.
std::string write_model(StreamFormat format, std::size_t area, int segments)
{
    TestToolkit tk(format);
    tk.header_seen = false;
    tk.write_options = BStreamFileToolkit::tag_every_object;
    TK_Header header;
    std::string stream = write(tk, header, area);
    const auto put = [&](unsigned char opcode) { stream += write(tk, tk.handler(opcode), area); };
    put('Z');
    auto& open = static_cast<TK_Open_Segment&>(tk.handler('('));
    for (int i = 0; i < segments; ++i) {
        if (!open.set_segment(("segment " + std::to_string(i * i)).c_str())) return {};
        put('(');
        tk.last_keys = {1000 + i};
        put(')');
    }
    put('z');
    put(0);
    return stream;
}

TEST(Stream, canBeReadAndWrittenWithAreasOfAnySize)
{
    for (const bool text : {false, true}) {
        const StreamFormat format{newest_version, text};
        constexpr int segments = 3000;
        const std::string whole = write_model(format, whole_area, segments);
        for (const std::size_t size : {1, 7, 4096}) {
            SCOPED_TRACE(std::to_string(size) + (text ? ", text" : ", binary"));
            EXPECT_TRUE(write_model(format, size, segments) == whole);
            TestToolkit tk(format);
            tk.header_seen = false;
            const Reading reading = read(tk, whole, size);
            EXPECT_EQ(reading.status, TK_Finished) << tk.message;
            EXPECT_EQ(reading.opcodes, 2 + 2 + 3 * segments);
            EXPECT_EQ(tk.stream_version, newest_version);
            EXPECT_EQ(tk.write_options, BStreamFileToolkit::tag_every_object);
            EXPECT_EQ(tk.next_tag_index, segments);
            EXPECT_EQ(tk.segment_depth, 0);
        }
    }
}

TEST(Stream, hasAHeaderAndACompressedPart)
{
    const std::string binary = write_model({}, whole_area, 1);
    const std::string head = ";; BSF V15.55 \nI\x20\0\0\0Z"s;
    ASSERT_EQ(binary.substr(0, head.size()), head);
    EXPECT_EQ(binary.back(), '\0');

    // The compressed part is one zlib stream, and 'z' is its last byte.
    std::string plain(1000, '\0');
    uLongf size = plain.size();
    const auto* const packed = reinterpret_cast<const Bytef*>(binary.data() + head.size());
    ASSERT_EQ(uncompress(reinterpret_cast<Bytef*>(plain.data()), &size, packed, binary.size() - head.size() - 1), Z_OK);
    EXPECT_EQ(plain.substr(0, size), "(\x09segment 0)qz");

    EXPECT_EQ(write_model({905, true}, whole_area, 1),
        "<BSX>\r\n\t<TKE_Comment>; BSF V9.05 \t</TKE_Comment>\r\n"
        "\t<TKE_File_Info>\r\n\t\t<Flags> \"0x00000020\" </Flags>\r\n\t</TKE_File_Info>\r\n"
        "\t<TKE_Start_Compression/>\r\n"
        "\t<TKE_Open_Segment>\r\n\t\t<Length> \"9\" </Length>\r\n\t\t<String> \"segment 0\" </String>\r\n"
        "\t</TKE_Open_Segment>\r\n\t<TKE_Close_Segment/>\r\n\t<TKE_Tag/>\r\n"
        "\t<TKE_Stop_Compression/>\r\n\t<TKE_Termination/>\r\n</BSX>\r\n");
}

TEST(Stream, matchesTheExampleInTheDocs)
{
    std::ifstream page("docs/stream.md");
    std::string line, stream;
    while (std::getline(page, line) && line != "```") {}
    while (std::getline(page, line) && line != "```") {
        std::istringstream bytes(line.substr(0, 47));
        for (int byte; bytes >> std::hex >> byte;)
            stream += char(byte);
    }
    TestToolkit tk;
    tk.header_seen = false;
    const Reading reading = read(tk, stream);
    EXPECT_EQ(reading.status, TK_Finished) << tk.message;
    EXPECT_EQ(tk.stream_version, newest_version);
    EXPECT_EQ(tk.next_tag_index, 1);
    EXPECT_STREQ(static_cast<TK_Open_Segment&>(tk.handler('(')).name.c_str(), "wall");
    const auto& drawn = static_cast<TK_Line&>(tk.handler('l'));
    EXPECT_EQ(std::vector(drawn.points, drawn.points + 6), (std::vector<float>{0, 0, 0, 1, 0, 2}));
}

TEST(Stream, hasItsVersionInTheFirstComment)
{
    const struct {
        std::string stream;
        TK_Status status;
        int version;
        std::string message;
        std::uint32_t options = 0;
    } cases[] = {
        {";; BSF V9.05 \n", TK_Pending, 905, ""},
        {";; BSF V15.55 \n;; BSF V99.99 \n", TK_Pending, 1555, ""},
        {";; BSF V15.56 \n", TK_Too_New, 1556, ""},
        {";; BSF V15.56 \n", TK_Pending, 1556, "", BStreamFileToolkit::accept_newer},
        {";; BSF V15.55\n", TK_Fail, 0, "error reading version number"},
        {";; BSF V99999999999 \n", TK_Fail, 0, "error reading version number"},
        {";; DXF V15.55 \n", TK_Fail, 0, "file does not appear to be BSF format"},
        {"\x0F", TK_Fail, 0, "unhandled opcode 0x0F        [Rsrv:Complex_Clip]  read"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.stream);
        TestToolkit tk;
        tk.header_seen = false;
        tk.stream_version = 0;
        tk.read_options = c.options;
        EXPECT_EQ(read(tk, c.stream).status, c.status);
        EXPECT_EQ(tk.stream_version, c.version);
        EXPECT_EQ(tk.message, c.message);
    }
}

TEST(Stream, mayHaveCommentsOfAnyLength)
{
    TestToolkit tk;
    EXPECT_EQ(read(tk, ';' + std::string(3000000, 'x') + '\n', 4096).opcodes, 1) << tk.message;
}

TEST(Stream, commentsInTextMayContainLineFeedsAndEndTags)
{
    const std::pair<std::string, std::string> cases[] = {
        {"a\nb\n\t", "a b"}, {"a </TKE_Comment> b\t\t", "a </TKE_Comment> b\t"}};
    for (const auto& [written, comment] : cases) {
        TestToolkit tk({newest_version, true});
        const Reading reading = read(tk, "<TKE_Comment>" + written + "</TKE_Comment>\r\n", 1);
        ASSERT_EQ(reading.opcodes, 1);
        EXPECT_EQ(static_cast<TK_Comment*>(reading.last)->text(), comment);
    }
}

TEST(Stream, writesAndReadsSingleOpcodesAsText)
{
    TestToolkit tk;
    char area[100];
    tk.give_output(area, sizeof area);
    auto& reopen = static_cast<TK_Reopen_Segment&>(tk.handler('s'));
    reopen.index = 5;
    ASSERT_EQ(reopen.WriteAscii(tk), TK_Ok);
    ASSERT_EQ(tk.put_bytes(")", 1), TK_Ok);
    reopen = {};
    tk.give_input(area, tk.produced());
    EXPECT_EQ(tk.default_handler().ReadAscii(tk), TK_Ok);
    EXPECT_EQ(reopen.index, 5);
    EXPECT_EQ(tk.default_handler().Read(tk), TK_Ok);
    EXPECT_EQ(tk.current_handler->opcode(), ')');
}

TEST(Stream, reportsInvalidElementsInText)
{
    const std::pair<std::string, std::string> cases[] = {
        {"<TKE_Nothing>", "unknown opcode <TKE_Nothing>"},
        {"<TKE_Close_Segments/>", "unknown opcode <TKE_Close_Segments/>"},
        {"<Close_Segment/>", " error, expected <OPCODE\n"},
        {"<" + std::string(2000, 'x'), "an element is too long"},
        {"<TKE_Reopen_Segment>\n<index> \"1\" </index>\n", "expected Index not found"},
        {"<TKE_Reopen_Segment>\n<Index> \"1 2\" </Index>\n</TKE_Reopen_Segment>\n", ""},
        {"<TKE_Reopen_Segment>\n<Index> \"+-1\" </Index>\n</TKE_Reopen_Segment>\n", ""},
        {"<TKE_Mesh>\n<SubOptions> \"0x00000008\" </SubOptions>\n<Rows> \"1\" </Rows>\n<Columns> \"2\" </Columns>\n"
         "<Points> \"1 2 3 4 5 6\" </Points>\n<Optional_Opcode> \"0x0000001A\" </Optional_Opcode>\n"
         "<Vertex_Marker_Sizes>\n<Compression_Scheme> \"4\" </Compression_Scheme>\n<Size_Count> \"1\" </Size_Count>\n"
         "<Progress> \"256\" </Progress>\n",
            "invalid vertex index during read vertex marker sizes"},
    };
    for (const auto& [stream, message] : cases) {
        TestToolkit tk({newest_version, true});
        read(tk, stream);
        EXPECT_EQ(tk.message, message);
    }
    TestToolkit tk({newest_version, true});
    tk.header_seen = false; // comment lines do not count as a header
    EXPECT_EQ(read(tk, ";a <comment>\r\n<bsx>\r\n<tke_close_segment />\r\n<BSX>\n</BSX>", 1).opcodes, 1);
    EXPECT_FALSE(tk.header_seen);
}

TEST(Stream, buffersFieldsThatAreLongerThanTheArea)
{
    BStreamFileToolkit tk;
    char area[4096];
    const std::string field(10000, 'x');
    tk.give_output(area, sizeof area);
    EXPECT_EQ(tk.put_bytes(field.data(), field.size()), TK_Ok);
    EXPECT_EQ(tk.total(), 10000);
    EXPECT_EQ(tk.put_bytes("y", 1), TK_Pending);
    tk.give_output(area, sizeof area);
    EXPECT_EQ(tk.flush(), TK_Pending);
    tk.give_output(area, sizeof area);
    EXPECT_EQ(tk.flush(), TK_Ok);
    EXPECT_EQ(tk.produced(), 1808);

    EXPECT_EQ(tk.stop_compression(), TK_Fail);
    EXPECT_EQ(tk.start_compression(), TK_Ok);
    EXPECT_EQ(tk.start_compression(), TK_Fail);
    EXPECT_EQ(tk.start_decompression(), TK_Fail);
}

TEST(Stream, failsIfItsCompressedPartIsDamaged)
{
    std::string stream = write_model({}, whole_area, 3000);
    stream.replace(stream.size() / 2, 8, 8, '\xFF');
    for (const std::size_t size : {1, 4096}) {
        TestToolkit tk;
        EXPECT_EQ(read(tk, stream, size).status, TK_Fail);
        EXPECT_EQ(tk.message, "the compressed part of the stream is damaged");
    }
}

TEST(Stream, writesNothingOfInvalidOpcodes)
{
    for (const bool text : {false, true}) {
        TestToolkit tk({newest_version, text});
        TK_Open_Segment open;
        ASSERT_TRUE(open.set_segment(std::string(256, 'x').c_str()));
        EXPECT_EQ(write(tk, open), "failed: a text is too long for its length field");
        TK_Polypoint polygon('G');
        ASSERT_TRUE(polygon.set_point_count(-1));
        EXPECT_EQ(write(tk, polygon), "failed: bad Polypoint count");
        TK_NURBS_Surface surface;
        surface.optionals = surface.has_trims;
        surface.new_trim(SV_NURBS_Trim::polyline)->count = 1;
        EXPECT_EQ(write(tk, surface), "failed: bad NURBS Surface count");

        TK_User_Data data;
        TK_XML xml;
        TK_URL url;
        TK_Text note('T');
        TK_Texture texture;
        const std::pair<BBaseOpcodeHandler&, BArray<char>&> too_long[] = {
            {data, data.data}, {xml, xml.data}, {url, url.string}, {note, note.string}, {texture, texture.image}};
        for (const auto& [handler, bytes] : too_long) {
            ASSERT_TRUE(bytes.reserve(max_array_bytes + 1));
            bytes.set_size(max_array_bytes + 1);
            EXPECT_EQ(write(tk, handler), "failed: a text is too long for its length field");
            bytes = {};
        }
        EXPECT_EQ(tk.total(), 0);
    }
}

TEST(Stream, smallInputsCannotUseMuchMemory)
{
    // A collection with a text that has almost as many parts as one opcode may have.
    const std::string crowded =
        stream_bytes("'S' 90 01 00 00 'T' 0.0 0.0 0.0 00 02 i262140") + std::string(2 * 262140, '\0');
    const std::string mesh = stream_bytes("'M' 08 i1500 i1500") + std::string(12 * 1500 * 1500, '\0');
    const std::pair<std::string, const char*> cases[] = {
        {crowded + "))))", "an opcode contains too many others"},
        {crowded + stream_bytes("'T' 0.0 0.0 0.0 00 02 i3"), "bad Text attribute count"},
        {crowded + stream_bytes("'A' 04 00 00 i0 i0 01 00 i0 01 00 i0 01 00 i0"), "too many trims"},
        {crowded + stream_bytes("10 04 15 i16384"), "too many points without coordinates"},
        {mesh + "\x1B\x7F", "invalid vertex parameter width"},
    };
    for (const auto& [stream, message] : cases) {
        TestToolkit tk;
        EXPECT_EQ(read(tk, stream).status, TK_Fail) << message;
        EXPECT_EQ(tk.message, message);
    }
}

TEST(Stream, handlersAreClonedWithoutTheirData)
{
    TestToolkit tk;
    std::unique_ptr<BBaseOpcodeHandler> copy;
    static_cast<TK_Renumber&>(tk.handler('k')).key = 5;
    ASSERT_EQ(tk.handler('k').clone(tk, copy), TK_Ok);
    EXPECT_EQ(write(*copy, {}), "k\0\0\0\0"s);
    EXPECT_EQ(tk.handler('q').clone(tk, copy), TK_Fail);
    EXPECT_EQ(copy, nullptr);
}

#if MEMORY_RUNS_OUT
TEST(Stream, handlersAreNotClonedWithoutMemory)
{
    TestToolkit tk;
    std::unique_ptr<BBaseOpcodeHandler> copy;
    TK_Status status;
    {
        const memory::Limit limit(0);
        status = tk.handler('(').clone(tk, copy);
    }
    EXPECT_EQ(status, TK_Fail);
    EXPECT_EQ(tk.message, "memory allocation inTK_Open_Segment::clone failed");
}
#endif

TEST(Stream, handlersMustBeResetBeforeTheyWriteAgain)
{
    TestToolkit tk;
    char area[100];
    tk.give_output(area, sizeof area);
    TK_Reopen_Segment reopen;
    TK_Close_Segment close;
    EXPECT_EQ(reopen.Write(tk), TK_Ok);
    EXPECT_EQ(reopen.Write(tk), TK_Fail);
    EXPECT_EQ(close.Write(tk), TK_Ok);
    EXPECT_EQ(close.Write(tk), TK_Ok);
    EXPECT_EQ(tk.produced(), 7);
}

TEST(Stream, keysAreFoundByTheirFirstIndex)
{
    TestToolkit tk;
    std::int32_t index = -1;
    EXPECT_EQ(tk.key_to_index(7, index), TK_Absent);
    EXPECT_EQ(tk.add_key_index(5000, 7), TK_Ok);
    EXPECT_EQ(tk.add_key_index(5001, 7), TK_Ok);
    EXPECT_EQ(tk.key_table().size(), 9096);
    EXPECT_EQ(tk.used_indices(), 5002);
    EXPECT_EQ(tk.key_to_index(7, index), TK_Ok);
    EXPECT_EQ(index, 5000);
    EXPECT_EQ(tk.add_key_index(0, 8), TK_Ok);
    EXPECT_EQ(tk.add_key_index(0, 9), TK_Ok);
    EXPECT_EQ(tk.key_to_index(8, index), TK_Absent) << "index 0 now belongs to key 9";
    EXPECT_EQ(tk.add_key_index(-1, 7), TK_Fail);
    EXPECT_EQ(tk.add_key_index(1 << 28, 7), TK_Fail);
    EXPECT_EQ(tk.add_variant_offset(7, 8, 1, 1), TK_Fail);
    EXPECT_EQ(tk.add_variant_offset(8, 0, 1, 1), TK_Absent);
    tk.Restart();
    EXPECT_EQ(tk.key_to_index(7, index), TK_Absent);
}

TEST(Stream, knowsWhereTaggedObjectsBegin)
{
    TestToolkit tk;
    tk.write_options = BStreamFileToolkit::tag_every_object;
    std::string stream = write(tk, tk.handler(1));
    const auto put = [&](unsigned char opcode, std::int64_t key) {
        tk.last_keys = {key};
        stream += write(tk, tk.handler(opcode));
    };
    auto& open = static_cast<TK_Open_Segment&>(tk.handler('('));
    ASSERT_TRUE(open.set_segment("outer"));
    put('(', 0);
    ASSERT_TRUE(open.set_segment("inner"));
    put('(', 0);
    put(')', 1);
    put('&', 2);
    put(')', 3);
    put('Z', 0);
    put('&', 4);
    for (const auto& [key, start] : {std::pair(1, "(\5inner"), {2, "&"}, {3, "(\5outer"}}) {
        const std::size_t place = tk.key_entry(key - 1)->variants->places[0].offset;
        EXPECT_TRUE(stream.substr(place).starts_with(start)) << key << " at " << place;
    }
    EXPECT_FALSE(tk.key_entry(3)->variants) << "objects in the compressed part have no offset";
}

TEST(Stream, locatesEntitiesInItsFile)
{
    const TempFolder folder;
    const std::string path = folder / "model";
    TestToolkit tk;
    ASSERT_EQ(tk.OpenFile(path.c_str(), true), TK_Ok);
    ASSERT_EQ(tk.WriteBytes("0123D\x04\0\0\0\x1", 10), TK_Ok);
    ASSERT_EQ(tk.PositionFile(-1), TK_Ok);
    ASSERT_EQ(tk.WriteBytes("\0", 1), TK_Ok);
    ASSERT_EQ(tk.PositionFile(0), TK_Ok);
    std::uint64_t size;
    EXPECT_EQ(tk.GetFileSize(size), TK_Ok);
    EXPECT_EQ(size, 10);
    EXPECT_FALSE(std::filesystem::exists(path)) << "the file must not appear before CloseFile";
    ASSERT_EQ(tk.CloseFile(), TK_Ok);
    ASSERT_EQ(tk.OpenFile(path.c_str(), false), TK_Ok);

    EXPECT_EQ(tk.LocateDictionary(), TK_Fail);
    EXPECT_EQ(tk.message, "file not generated with dictionary");
    tk.write_options = BStreamFileToolkit::has_dictionary;
    char byte = 0;
    std::size_t amount;
    EXPECT_EQ(tk.LocateDictionary(), TK_Ok) << tk.message;
    EXPECT_EQ(tk.ReadBytes(&byte, 1, amount), TK_Ok);
    EXPECT_EQ(byte, 'D');

    tk.add_key_index(0, 7);
    EXPECT_EQ(tk.LocateEntity(7, 0), TK_Absent);
    tk.add_variant_offset(7, 2, 3, 1);
    EXPECT_EQ(tk.LocateEntity(7, 2), TK_Ok);
    EXPECT_EQ(tk.ReadBytes(&byte, 1, amount), TK_Ok);
    EXPECT_EQ(byte, '3');
    tk.file_table = {{folder / "elsewhere", 0}};
    EXPECT_EQ(tk.LocateEntity(7, 2), TK_Fail);
    EXPECT_EQ(tk.message, "locate entity cannot select file");

    writeFile(path, "0123D\x09xxxx");
    ASSERT_EQ(tk.OpenFile(path.c_str(), false), TK_Ok);
    EXPECT_EQ(tk.LocateDictionary(), TK_Fail);
    EXPECT_EQ(tk.message, "file does not end correctly");
}

// The destructor of a toolkit completes a written file, except during an exception.
TEST(Stream, completesItsFileUnlessAnExceptionIsThrown)
{
    const TempFolder folder;
    const std::string first = folder / "first", second = folder / "second", third = folder / "third";
    {
        TestToolkit tk;
        ASSERT_EQ(tk.OpenFile(first.c_str(), true), TK_Ok);
        ASSERT_EQ(tk.WriteBytes("1", 1), TK_Ok);
        ASSERT_EQ(tk.OpenFile(second.c_str(), true), TK_Ok);
        ASSERT_EQ(tk.WriteBytes("2", 1), TK_Ok);
    }
    try {
        TestToolkit tk;
        ASSERT_EQ(tk.OpenFile(third.c_str(), true), TK_Ok);
        throw 0;
    } catch (int) {
    }
    EXPECT_EQ(readFile(first), "1");
    EXPECT_EQ(readFile(second), "2");
    EXPECT_FALSE(std::filesystem::exists(third));
}

TEST(Stream, continuesWhenMoreInputArrives)
{
    const std::string stream = stream_bytes("'l' 0.0 0.0 0.0 1.0 0.0 2.0 'X' 1.0 2.0 3.0 00");
    TestToolkit tk;
    std::string opcodes;
    std::size_t given = 0;
    bool waits = false;
    TK_Status s;
    do
        s = read_stream(
            tk,
            [&] {
                if (waits = !waits; waits || given == stream.size()) return TK_Pending;
                return tk.give_input(&stream[given++], 1);
            },
            [&](BBaseOpcodeHandler& handler) { return opcodes += char(handler.opcode()), TK_Ok; });
    while (s == TK_Pending && given < stream.size());
    EXPECT_EQ(s, TK_Finished) << tk.message;
    EXPECT_EQ(opcodes, "lX");
}

TEST(Stream, reportsErrorsOfAnExternalInput)
{
    struct Broken : QVXCore::QVXInputStream {
        std::uint64_t left = 1;
        std::uint64_t available() override { return left; }
        std::uint64_t read(void*, std::uint64_t) override { throw QVXCore::QVXIOException(u"broken", "", u"", 0); }
        std::int64_t seek(int, std::int64_t) override { throw std::bad_alloc(); }
    } input;
    TestToolkit tk;
    tk.SetExternalInput(input);
    char byte;
    std::size_t amount;
    EXPECT_EQ(tk.ReadBytes(&byte, 1, amount), TK_Fail);
    EXPECT_EQ(tk.message, "QVXException occured - i/o error");
    EXPECT_EQ(tk.PositionFile(0), TK_Fail);
    EXPECT_EQ(tk.message, "QVXException - i/o error");
    input.left = 0;
    EXPECT_EQ(tk.ReadBytes(&byte, 1, amount), TK_Fail);
    EXPECT_EQ(tk.message, "end of stream");

    const TempFolder folder;
    const std::string path = folder / "shrinks";
    writeFile(path, "12");
    QVXCore::SharedFileStream shrinks(std::make_shared<QVXCore::SharedFile>(QVXCore::QVXFile(path.c_str())));
    tk.SetExternalInput(shrinks);
    std::filesystem::resize_file(path, 1);
    EXPECT_EQ(tk.ReadBytes(&byte, 1, amount), TK_Ok);
    tk.message.clear();
    EXPECT_EQ(tk.ReadBytes(&byte, 1, amount), TK_Fail);
    EXPECT_EQ(tk.message, "end of stream");
}

TEST(Stream, reportsOpcodesThatCannotBeExecuted)
{
    TestToolkit tk;
    tk.read_options = BStreamFileToolkit::report_missing_execute;
    tk.last_keys = {7}; // data opcodes must not remove the object's key
    EXPECT_EQ(read(tk, stream_bytes("18 i1 'x' '[' i0 ']' 'D' 00 i0 i0")).opcodes, 3) << tk.message;
    EXPECT_EQ(tk.last_keys.size(), 1u);
    EXPECT_EQ(read(tk, ")").status, TK_Fail);
    EXPECT_EQ(tk.message, "Execute function not implemented for opcode 0x29 ())    Close_Segment       ");
    EXPECT_TRUE(tk.last_keys.empty());
}

TEST(Stream, logsEachOpcode)
{
    const TempFolder folder;
    TestToolkit tk;
    ASSERT_EQ(tk.open_log((folder / "log").c_str()), TK_Ok);
    read(tk, "(\4wall)s\1\0\0\0qI\x20\0\0\0\1\x99"s);
    tk.Restart();
    EXPECT_EQ(readFile(folder / "log"),
        "     1: 0x28 (()    Open_Segment        (wall)\n"
        "     2: 0x29 ())    Close_Segment       \n"
        "     3: 0x73 (s)    Reopen_Segment      [1]\n"
        "     4: 0x71 (q)    Tag                 [0]\n"
        "     5: 0x49 (I)    File_Info           00000020\n"
        "     6: 0x01        Pause               \n"
        "     7: 0x99        -- 0x99 --          \nTK_Error.  unhandled opcode 0x99        -- 0x99 --           read");
}

TEST(Stream, everyOpcodeHasAName)
{
    const std::pair<int, const char*> cases[] = {{0x02, "-- 0x02 --"}, {0x11, "-- 0x011 --"}, {0x27, "-- ' --"},
        {0x31, "-- 1 --"}, {0x3A, "Geometry_Attibutes"}, {0x79, "-- y --"}, {0x9F, "-- 0x9F --"}, {0xA0, "-< 0xA0 >-"},
        {0xE0, "Q3D_Image"}, {0xEF, "-< 0xEF >-"}, {0xF0, "-- 0xF0 --"}};
    for (const auto& [opcode, name] : cases) {
        EXPECT_STREQ(opcode_name(static_cast<unsigned char>(opcode)), name);
        EXPECT_EQ(find_opcode(name), opcode);
    }
}

}

TEST(Array, canBeAssignedAPartOfItself)
{
    BArray<char> path;
    ASSERT_TRUE(path.assign("?Include Library/door"));
    ASSERT_TRUE(path.assign(path.view().substr(1)));
    EXPECT_EQ(path.view(), "Include Library/door");
}

TEST(Writer, tagsEachObjectWithAreasOfAnySize)
{
    for (std::size_t area = 1; area < 20; ++area) {
        TestToolkit tk;
        std::vector<char> bytes(area);
        std::string stream;
        const std::function<TK_Status()> full = [&] {
            stream.append(bytes.data(), tk.produced());
            tk.give_output(bytes.data(), area);
            return TK_Ok;
        };
        const auto put = [&](unsigned char opcode, std::int64_t key) {
            EXPECT_EQ(write_opcode(tk, tk.handler(opcode), full, key), TK_Ok);
            tk.handler(opcode).Reset();
        };
        for (int key = 10; key < 13; ++key) {
            put('(', key);
            put('U', 100 + key); // not written without options, so it gets no tag
            put(')', 0);
        }
        EXPECT_EQ(finish_writing(tk, full), TK_Ok);
        EXPECT_EQ(stream, "(\0q)(\0q)(\0q)"s);
        std::int32_t index = -1;
        EXPECT_EQ(tk.key_to_index(12, index), TK_Ok);
        EXPECT_EQ(index, 2);
    }
}
