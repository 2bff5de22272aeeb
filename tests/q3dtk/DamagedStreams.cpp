#include "DamagedStreams.h"

#include "Examples.h"
#include "Shapes.h"
#include "TestToolkit.h"

#include <gtest/gtest.h>

#include "TempFolder.h"
#include "qvx/q3dtk/Reader.h"
#include "qvx/q3dtk/Shell.h"

using namespace q3dtk;

void read_any_stream(std::string_view bytes, bool text)
{
    if (bytes.empty()) return;
    const int version = std::min(600 + 4 * static_cast<unsigned char>(bytes[0]), newest_version);
    bytes.remove_prefix(1);
    TestToolkit tk({version, text});
    bool input_given = false;
    const auto more = [&] {
        if (std::exchange(input_given, true)) return TK_Pending;
        return tk.give_input(bytes.data(), bytes.size());
    };
    static TestToolkit writers[] = {TestToolkit(), TestToolkit({newest_version, true})}; // slow to construct
    read_stream(tk, more, [&](BBaseOpcodeHandler& handler) {
        handler.rewind();
        for (TestToolkit& writer : writers) {
            writer.Restart();
            write(writer, handler);
        }
        return TK_Ok;
    });
}

// Writes a compressed shell with holes and normals, which would be too long for the examples.
static std::string compressed_shell()
{
    const Shape shape = sheet(5, 8, [](int row, int column) { return row != 2 || column % 3 != 1; });
    TK_Shell shell;
    shell.set_points(std::int32_t(shape.points.size() / 3), shape.points.data());
    shell.set_faces(std::int32_t(shape.faces.size()), shape.faces.data());
    shell.set_vertex_normals(std::vector<float>(shape.points.size(), 0.57735f).data());
    shell.suboptions = shell.edgebreaker | shell.compressed_points;
    return write(shell, {});
}

std::vector<std::string> example_streams(bool text)
{
    std::vector<std::string> streams;
    for (const Example& example : Examples::all())
        streams.push_back(
            '\xFF' + (text ? write(*example.make(), {newest_version, true}) : stream_bytes(example.bytes)));
    if (!text) streams.push_back('\xFF' + compressed_shell());
    return streams;
}

// The files contain streams that once caused errors.
TEST(DamagedStreams, areReadWithoutCrashing)
{
    for (const bool text : {false, true})
        for (const auto& file :
            std::filesystem::directory_iterator(text ? "tests/q3dtk/texts" : "tests/q3dtk/streams")) {
            const std::string bytes = readFile(file.path());
            ASSERT_FALSE(bytes.empty()) << file.path();
            read_any_stream(bytes, text);
        }
}
