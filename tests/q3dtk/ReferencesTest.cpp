#include "TestToolkit.h"

#include <gtest/gtest.h>

#include "TempFolder.h"
#include "qvx/q3dtk/Dictionary.h"
#include "qvx/q3dtk/Framing.h"
#include "qvx/q3dtk/Payloads.h"
#include "qvx/q3dtk/Reader.h"
#include "qvx/q3dtk/References.h"
#include "qvx/q3dtk/Segments.h"

using namespace q3dtk;

namespace {

// Adds the keys of three objects.
void add_keys(TestToolkit& tk)
{
    for (const int i : {0, 1, 2})
        ASSERT_EQ(tk.add_key_index(i, 100 + i), TK_Ok);
}

TEST(Dictionary, storesTheOffsetsOfAllVariants)
{
    for (const bool text : {false, true})
        for (const int format : {0, 1, 2, 3}) {
            SCOPED_TRACE("format " + std::to_string(format) + (text ? ", text" : ""));
            TestToolkit writer({newest_version, text}), reader({newest_version, text});
            add_keys(writer);
            add_keys(reader);
            writer.dictionary_format = format;
            writer.pauses = {7, 8};
            ASSERT_EQ(writer.add_variant_offset(100, 0, 1000, 10), TK_Ok);
            ASSERT_EQ(writer.add_variant_offset(102, 2, 3000, 30), TK_Ok);
            ASSERT_EQ(writer.add_variant_offset(102, 7, 4000, 40), TK_Ok);
            auto& boxed = *writer.key_entry(2)->variants;
            boxed.flags = 1;
            boxed.bounding[5] = 6;

            TK_Dictionary dictionary;
            const std::string stream = write(writer, dictionary);
            ASSERT_EQ(read(reader, stream, 3).opcodes, 1) << reader.message;
            EXPECT_FALSE(reader.key_entry(1)->variants); // this object has no offset
            const auto& read = *reader.key_entry(2)->variants;
            EXPECT_EQ(read.places[2].offset, 3000u);
            EXPECT_EQ(read.places[7].length, format ? 40u : 0u);
            EXPECT_EQ(read.bounding[5], format ? 6 : 0);
            EXPECT_EQ(reader.pauses.size(), std::size_t(format == 0 ? 0 : format == 1 ? 1 : 2));
        }
}

TEST(Dictionary, letsReadersJumpToAnyObject)
{
    const TempFolder folder;
    const std::string path = folder / "model";
    {
        TestToolkit tk;
        tk.header_seen = false;
        tk.write_options = BStreamFileToolkit::has_dictionary | BStreamFileToolkit::tag_every_object;
        TK_Header header;
        std::string stream;
        const auto put = [&](BBaseOpcodeHandler& handler, std::int64_t key = 0) {
            tk.last_keys = {key};
            stream += write(tk, handler);
        };
        put(header);
        auto& open = static_cast<TK_Open_Segment&>(tk.handler('('));
        for (const char* name : {"floor", "wall", "roof"}) {
            ASSERT_TRUE(open.set_segment(name));
            put(open);
            put(tk.handler(')'), name[0]);
        }
        put(tk.handler('Z')); // a compressed part that is too long to be read at once
        auto& reopen = static_cast<TK_Reopen_Segment&>(tk.handler('s'));
        for (reopen.index = 0; reopen.index < 100; ++reopen.index)
            put(reopen);
        for (const unsigned char opcode : {'z', 'D', '\0'})
            put(tk.handler(opcode));
        writeFile(path, stream);
    }
    for (const bool jumps : {false, true}) {
        TestToolkit tk;
        tk.header_seen = false;
        ASSERT_EQ(tk.OpenFile(path.c_str(), false), TK_Ok);
        char area[64];
        const auto more = [&] {
            std::size_t amount;
            const TK_Status s = tk.ReadBytes(area, sizeof area, amount);
            return s == TK_Ok ? tk.give_input(area, amount) : s;
        };
        const auto read_to = [&](unsigned char opcode) {
            return read_stream(
                tk, more, [&](BBaseOpcodeHandler& h) { return h.opcode() == opcode ? TK_Paused : TK_Ok; });
        };
        ASSERT_EQ(read_to(jumps ? 'I' : 'D'), TK_Paused) << tk.message;
        if (jumps) {
            ASSERT_EQ(tk.LocateDictionary(), TK_Ok) << tk.message;
            ASSERT_EQ(read_to('D'), TK_Paused) << tk.message;
        }
        for (const auto& [index, name] : {std::pair(2, "roof"), {0, "floor"}, {1, "wall"}}) {
            ASSERT_EQ(tk.LocateEntity(index, 0), TK_Ok) << name;
            ASSERT_EQ(read_to('('), TK_Paused) << tk.message;
            EXPECT_STREQ(static_cast<TK_Open_Segment&>(tk.handler('(')).name.c_str(), name);
            ASSERT_EQ(read_to('s'), TK_Paused) << tk.message; // the next jump starts in the compressed part
        }
        EXPECT_EQ(tk.LocateEntity(3, 0), TK_Absent);
    }
}

TEST(Dictionary, rejectsUnknownObjects)
{
    TestToolkit tk;
    ASSERT_EQ(read(tk, std::string("D\2\0\0\1\0\0\0\5\0\0\0\0\0", 14)).status, TK_Fail);
    EXPECT_EQ(tk.message, "the dictionary names an object that is not there");
}

TEST(Bounding, setsTheWorldBoundsOfTheToolkit)
{
    TestToolkit tk;
    TK_Bounding model('B'), segment('b');
    segment.set_sphere({9, 9, 9}, 9);
    write(tk, segment);
    EXPECT_FALSE(tk.world_bounding);
    model.set_sphere({1, 2, 3}, 2);
    write(tk, model);
    EXPECT_EQ(tk.world_bounding, (std::array<float, 6>{-1, 0, 1, 3, 4, 5}));
}

TEST(ReferencedSegment, failsWithoutAName)
{
    TK_Referenced_Segment segment('<');
    EXPECT_EQ(write(segment, {}), "failed: a referenced segment needs a name");
    ASSERT_TRUE(segment.condition.assign("a"));
    EXPECT_EQ(write(segment, {}).size(), 5u);

    TestToolkit tk({newest_version, true});
    EXPECT_EQ(read(tk, "<TKE_Include_Segment>\n<String> \"a\" </String>\n").status, TK_Fail);
    EXPECT_EQ(tk.message, "TK_Referenced_Segment::expected Has_Condition_Length_Flag: or Length");
}

TEST(ExternalReference, isRelativeToTheFolderOfItsFile)
{
    const TempFolder folder;
    const struct {
        const char *reference, *path, *file = "models/sub/main.bsf";
    } cases[] = {
        {"x.bsf", "models/sub/x.bsf"},
        {"./x.bsf", "models/sub/x.bsf"},
        {"../x.bsf", "models/x.bsf"},
        {".././../x.bsf", "x.bsf"},
        {"../../../x.bsf", "../x.bsf"},
        {"/x.bsf", "/x.bsf"},
        {"C:x.bsf", "C:x.bsf"},
        {".x", "models/sub/.x"},
        {"", "models/sub/"},
        {"../x.bsf", "../x.bsf", "./main.bsf"},
        {"../x.bsf", "models/x.bsf", "models/sub/./main.bsf"},
        {"../x.bsf", "models/sub/../../x.bsf", "models/sub/../main.bsf"},
    };
    const auto before = std::filesystem::current_path();
    std::filesystem::create_directories(folder / "models/sub");
    std::filesystem::current_path(folder.path());
    for (const char* file : {"main.bsf", "models/main.bsf", "models/sub/main.bsf"})
        writeFile(file, "");
    for (const auto& expected : cases) {
        TestToolkit tk;
        ASSERT_EQ(tk.OpenFile(expected.file, false), TK_Ok);
        TK_External_Reference reference;
        ASSERT_TRUE(reference.string.assign(expected.reference));
        ASSERT_EQ(reference.Execute(tk), TK_Ok);
        EXPECT_EQ(tk.external_references.at(0).name, expected.path) << expected.reference << " in " << expected.file;
    }
    std::filesystem::current_path(before);
}

}
