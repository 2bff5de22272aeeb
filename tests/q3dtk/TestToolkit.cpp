#include "TestToolkit.h"

#include <memory>
#include <vector>

#include "qvx/q3dtk/Reader.h"
#include "qvx/q3dtk/Writer.h"

using namespace q3dtk;

TestToolkit::TestToolkit(StreamFormat format)
{
    target_version = stream_version = format.version;
    ascii_mode = format.text;
    header_seen = true;
}

TK_Status TestToolkit::Error(const char* text)
{
    const memory::Limit none(memory::unlimited);
    message = text ? text : "";
    return BStreamFileToolkit::Error(text);
}

std::string write(BBaseOpcodeHandler& handler, StreamFormat format, std::size_t area_size)
{
    TestToolkit tk(format);
    return write(tk, handler, area_size);
}

std::string write(TestToolkit& tk, BBaseOpcodeHandler& handler, std::size_t area_size, std::int64_t allocations)
{
    std::vector<char> area(area_size);
    std::string stream;
    const std::function<TK_Status()> take = [&] {
        const memory::Limit none(memory::unlimited);
        stream.append(area.data(), tk.produced());
        tk.give_output(area.data(), area.size());
        return TK_Ok;
    };
    tk.give_output(area.data(), area.size());
    TK_Status s;
    {
        const memory::Limit limit(allocations);
        s = write_opcode(tk, handler, take);
        finish_writing(tk, take);
    }
    handler.rewind();
    return s == TK_Ok && tk.tab_level == 0 && tk.nesting == 0 ? stream : "failed: " + tk.message;
}

Reading read(TestToolkit& tk, std::string_view stream, std::size_t piece, std::int64_t allocations)
{
    Reading reading{};
    std::unique_ptr<std::string> area; // deleted when the toolkit asks for more, as owners may do
    const std::function<TK_Status()> more = [&] {
        const memory::Limit none(memory::unlimited);
        area.reset();
        if (stream.empty()) return TK_Pending;
        area = std::make_unique<std::string>(stream.substr(0, piece));
        stream.remove_prefix(area->size());
        return tk.give_input(area->data(), area->size());
    };
    const std::function<TK_Status(BBaseOpcodeHandler&)> found = [&](BBaseOpcodeHandler& handler) {
        handler.rewind();
        reading.last = &handler;
        ++reading.opcodes;
        return TK_Ok;
    };
    const memory::Limit limit(allocations);
    reading.status = read_stream(tk, more, found);
    return reading;
}
