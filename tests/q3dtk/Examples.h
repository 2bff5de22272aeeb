// Examples of opcodes: the bytes in the stream, and the handler with the same data. The bytes are written by hand from
// the description of the format, never copied from the output of our writer. OpcodeTest.cpp tests all examples, so to
// test a new opcode, just add an example.
#pragma once

#include <functional>
#include <memory>
#include <ostream>
#include <string>
#include <string_view>
#include <vector>

#include "qvx/q3dtk/BaseOpcodeHandler.h"

struct Example {
    const char* name;

    // Two hex digits are a byte, 'text' stands for its characters, i5 is a 32-bit integer, s5 a 16-bit integer, and a
    // number with a point is a float.
    const char* bytes;
    std::function<std::unique_ptr<BBaseOpcodeHandler>()> make;

    // The same opcode in the text form, without indentation. Only needed if its fields differ from the binary form, or
    // if no other example has this kind of field. Null: the text is not compared.
    const char* text = nullptr;
    int version = q3dtk::newest_version; // of the stream
};

inline void PrintTo(const Example& example, std::ostream* out) { *out << example.name; } // for the test framework

std::string stream_bytes(std::string_view notation); // converts the notation of Example::bytes

// Registers the examples of a family of opcodes. Each file in examples/ has one static object of this class.
class Examples {
public:
    Examples(std::vector<Example> examples);
    static const std::vector<Example>& all();
};

// Returns a function for Example::make. It constructs a handler from the arguments after `fill`, and then calls `fill`.
template<class Handler, class... From>
std::function<std::unique_ptr<BBaseOpcodeHandler>()> filled(void (*fill)(Handler&), From... from)
{
    return [=] {
        auto handler = std::make_unique<Handler>(from...);
        fill(*handler);
        return handler;
    };
}
