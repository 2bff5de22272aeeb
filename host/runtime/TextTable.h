// The texts of a text library, in the order of their numbers.
#pragma once

#include "host/api/Types.h"

#include <span>

namespace host {

struct NumberedText {
    unsigned id;
    const char16_t* text;
};

extern const std::span<const NumberedText> plotTexts;

}
