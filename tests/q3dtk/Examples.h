// The format by examples: one opcode each, as its bytes stand in a stream, beside the handler that stands for them.
// They are written down by hand from the format, never taken from our own writer. OpcodeTest.cpp drives them all, so a
// new opcode needs nothing but its example.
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

    // Two hex digits are a byte, 'text' stands for its characters, i5 is a 32-bit number, s5 one of 16 bits, and a
    // number with a point is a float.
    const char* bytes;
    std::function<std::unique_ptr<BBaseOpcodeHandler>()> make;

    // Where the two forms differ, and for each kind of field once: the same opcode as text, without indentation.
    const char* text = nullptr;
    int version = q3dtk::newest_version; // the one that it is written for
};

inline void PrintTo(const Example& example, std::ostream* out) { *out << example.name; } // for the test framework

std::string stream_bytes(std::string_view notation);

// The examples of a family: a static object in a file of its own under examples/.
class Examples {
public:
    Examples(std::vector<Example> examples);
    static const std::vector<Example>& all();
};

// For `make`: a handler, constructed from what follows the function, which fills it.
template<class Handler, class... From>
std::function<std::unique_ptr<BBaseOpcodeHandler>()> filled(void (*fill)(Handler&), From... from)
{
    return [=] {
        auto handler = std::make_unique<Handler>(from...);
        fill(*handler);
        return handler;
    };
}
