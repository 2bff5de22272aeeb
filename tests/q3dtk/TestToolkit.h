// Writes and reads opcodes as the owner of a toolkit does, with input and output areas of any size.
#pragma once

#include "Memory.h"

#include <string>
#include <string_view>

#include "qvx/q3dtk/BaseOpcodeHandler.h"

struct StreamFormat {
    int version = q3dtk::newest_version;
    bool text = false;
};

// Stores the last error message.
class TestToolkit : public BStreamFileToolkit {
public:
    explicit TestToolkit(StreamFormat format = {});
    TK_Status Error(const char* message) override;

    std::string message;
};

constexpr std::size_t whole_area = 65536;

// Returns the bytes that the handler writes, or "failed: " and the error message. Rewinds the handler. The limit only
// applies to allocations of the toolkit, not to those of the test.
std::string write(TestToolkit& tk, BBaseOpcodeHandler& handler, std::size_t area_size = whole_area,
    std::int64_t allocations = memory::unlimited);
std::string write(BBaseOpcodeHandler& handler, StreamFormat format, std::size_t area_size = whole_area);

// Reads all opcodes of a stream that arrives in pieces.
struct Reading {
    TK_Status status; // TK_Pending if the stream has no termination
    int opcodes = 0;
    BBaseOpcodeHandler* last = nullptr; // owned by the toolkit, rewound; has the data
};
Reading read(TestToolkit& tk, std::string_view stream, std::size_t piece = whole_area,
    std::int64_t allocations = memory::unlimited);
