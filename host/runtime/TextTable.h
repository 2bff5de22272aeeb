// A text library: texts by number, in ascending order.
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
