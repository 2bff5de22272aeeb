#pragma once

#include <string>
#include <string_view>
#include <vector>

// Reads arbitrary bytes as a 3D stream, and writes the opcodes that it finds. The first byte selects the version.
void read_any_stream(std::string_view bytes, bool text);

// Returns valid streams, one for each example, in the format that read_any_stream expects.
std::vector<std::string> example_streams(bool text);
