// Status codes that the stream toolkit returns, and the limits on what a stream may contain.
#pragma once

#include <cstdint>

enum TK_Status : std::uint32_t {
    TK_Ok = 0,
    TK_Fail = 1,           // handlers report the reason through Error
    TK_Paused = 2,         // the reader reached a pause
    TK_Pending = 4,        // output area full or input used up: provide more and repeat the call
    TK_Rescan = 5,         // success; the following bytes are read in another mode, such as compressed
    TK_Finished = 6,       // the reader reached the end of the stream
    TK_Too_New = 7,        // the stream is newer than this toolkit
    TK_Absent = 8,         // no such key, file or variant
    TK_Not_Applicable = 9, // nothing to do here
};

namespace q3dtk {

constexpr unsigned char end_opcode = 0x00, pause_opcode = 0x01;
constexpr int newest_version = 1555;
constexpr std::int64_t max_array_bytes = 1 << 30; // bytes
constexpr std::int32_t max_count = 0x1000000;     // elements, if a field has no limit of its own
constexpr int max_nesting_depth = 64;             // handlers within handlers
// The most parts (nested opcodes, trims and the like) that one opcode may have, at all depths together. Each takes more
// memory than its bytes in the stream, so a small file could otherwise use up all memory.
constexpr int max_parts = 1 << 18;
constexpr const char* no_memory = "out of memory";
constexpr const char* number_does_not_fit = "a number does not fit into its field";

}
