// Defines a fuzz target for 3D streams. It adds all examples to the first folder on the command line.
#pragma once

#include "../DamagedStreams.h"

#include <cstddef>
#include <cstdint>
#include <fstream>

inline int write_examples(int count, char** arguments, bool text)
{
    int number = 0;
    for (const std::string& stream : count > 1 ? example_streams(text) : std::vector<std::string>())
        std::ofstream(std::string(arguments[1]) + "/example" + std::to_string(number++), std::ios::binary) << stream;
    return 0;
}

#define FUZZ_STREAM(text)                                                              \
    extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments)                 \
    {                                                                                  \
        return write_examples(*count, *arguments, text);                               \
    }                                                                                  \
    extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) \
    {                                                                                  \
        read_any_stream({reinterpret_cast<const char*>(bytes), size}, text);           \
        return 0;                                                                      \
    }
