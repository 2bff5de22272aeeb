// Compresses images: JPEG for colours, run-length encoding for everything with one byte per pixel.
#pragma once

#include "qvx/q3dtk/Array.h"

#include <string_view>

namespace q3dtk {

enum class Coding { done, failed, no_memory };

Coding encode_jpeg(const char* rgb, int width, int height, int quality, BArray<char>& jpeg);

// Fails if the image does not have the given size.
Coding decode_jpeg(std::string_view jpeg, int width, int height, BArray<char>& rgb);

// Run-length encoding. Each run begins with a signed byte. If it is a number n from 1 to 127, n literal bytes follow.
// Otherwise one byte follows, which is repeated 3 - n times.
[[nodiscard]] bool encode_runs(std::string_view bytes, BArray<char>& coded); // false: no memory

// Decodes exactly n bytes. Returns an error message, or null on success.
const char* decode_runs(std::string_view coded, std::size_t n, BArray<char>& bytes);

}
