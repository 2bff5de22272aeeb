#include "host/runtime/Text.h"

ZqString host::numberText(double number)
{
    char digits[400]; // the smallest numbers have the most
    const auto end = std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr;
    return {digits, end};
}
