// The names of the 256 opcodes, as logs and the text form show them.
#pragma once

#include <string_view>

namespace q3dtk {

const char* opcode_name(unsigned char opcode);
int find_opcode(std::string_view name); // in any letter case; -1 when there is none
bool equals_ignoring_case(std::string_view a, std::string_view b);

// Code, character and name, for logs and messages.
struct OpcodeText {
    explicit OpcodeText(unsigned char opcode);
    char text[64];
};

}
