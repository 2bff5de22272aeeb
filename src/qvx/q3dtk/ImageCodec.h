// How images are compressed: JPEG for colours, runs of equal bytes for everything of one byte a pixel.
#pragma once

#include "qvx/q3dtk/Array.h"

#include <string_view>

namespace q3dtk {

enum class Coding { done, failed, no_memory };

Coding encode_jpeg(const char* rgb, int width, int height, int quality, BArray<char>& jpeg);

// The image must have the size that is expected of it.
Coding decode_jpeg(std::string_view jpeg, int width, int height, BArray<char>& rgb);

// A count from 1 to 127 stands before so many bytes as they are; any other is 3 less the number of times that the next
// byte comes.
[[nodiscard]] bool encode_runs(std::string_view bytes, BArray<char>& coded); // false: no memory

// Makes exactly n bytes. Answers what is wrong with the coded ones, or null.
const char* decode_runs(std::string_view coded, std::size_t n, BArray<char>& bytes);

}
