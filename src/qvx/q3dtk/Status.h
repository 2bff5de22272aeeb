// The answers of the stream toolkit's operations, and the most that a stream may ask of its reader.
#pragma once

#include <cstdint>

enum TK_Status : std::uint32_t {
    TK_Ok = 0,
    TK_Fail = 1,           // Error has been called
    TK_Paused = 2,         // a reader met a pause
    TK_Pending = 4,        // no room in the output area, or no input left: see to that and make the same call again
    TK_Rescan = 5,         // the rest is to be read in another way
    TK_Finished = 6,       // a reader met the end of the stream
    TK_Too_New = 7,        // the stream is newer than this toolkit
    TK_Absent = 8,         // no such key, file or variant
    TK_Not_Applicable = 9, // nothing to do here
};

namespace q3dtk {

constexpr unsigned char end_opcode = 0x00, pause_opcode = 0x01;
constexpr int newest_version = 1555;
constexpr std::int64_t largest_array = 1 << 30;   // bytes
constexpr std::int32_t largest_count = 0x1000000; // elements, where a field does not say otherwise
constexpr int deepest_nesting = 64;               // handlers within handlers
constexpr int most_parts = 1 << 18;               // of one opcode, at any depth: each takes more memory than its bytes
constexpr const char* no_memory = "out of memory";
constexpr const char* misfit = "a number does not fit into its field";

}
