// Writes and reads opcodes as an owner does, with areas of any size.
#pragma once

#include "Memory.h"

#include <string>
#include <string_view>

#include "qvx/q3dtk/BaseOpcodeHandler.h"

struct Form {
    int version = q3dtk::newest_version;
    bool text = false;
};

// Keeps the last message.
class TestToolkit : public BStreamFileToolkit {
public:
    explicit TestToolkit(Form form = {});
    TK_Status Error(const char* message) override;

    std::string message;
};

constexpr std::size_t whole_area = 65536;

// The bytes that the handler writes, or "failed: " and the message. The handler is rewound. Only the toolkit's own
// allocations are limited.
std::string write(TestToolkit& tk, BBaseOpcodeHandler& handler, std::size_t area_size = whole_area,
    std::int64_t allocations = memory::unlimited);
std::string write(BBaseOpcodeHandler& handler, Form form, std::size_t area_size = whole_area);

// Reads all opcodes of a stream that comes in pieces.
struct Reading {
    TK_Status status; // TK_Pending when the stream ends without a termination
    int opcodes = 0;
    BBaseOpcodeHandler* last = nullptr; // the toolkit's, rewound, with what it has read
};
Reading read(TestToolkit& tk, std::string_view stream, std::size_t piece = whole_area,
    std::int64_t allocations = memory::unlimited);
