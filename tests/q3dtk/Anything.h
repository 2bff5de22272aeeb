// Reads any bytes as a stream, as a stranger's file may be, and writes again what came. The first byte tells the
// version.
#pragma once

#include <string>
#include <string_view>
#include <vector>

void read_anything(std::string_view bytes, bool text);

// All examples in that form, to start from.
std::vector<std::string> examples_of_anything(bool text);
