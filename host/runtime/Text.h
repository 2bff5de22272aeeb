// Splits and escapes text, and converts numbers in the same way in every locale.
#pragma once

#include "host/api/Types.h"

#include <algorithm>
#include <charconv>

namespace host {

// Returns the text before the first divider, and removes it and the divider from `rest`.
template<class Char> std::basic_string_view<Char> takePart(std::basic_string_view<Char>& rest, Char divider)
{
    const auto part = rest.substr(0, rest.find(divider));
    rest.remove_prefix(std::min(part.size() + 1, rest.size()));
    return part;
}

// Returns false unless the whole text is a number that fits into the type. Integers can have another base than 10.
template<class Number, class... Base> bool readNumber(std::string_view text, Number& number, Base... base)
{
    const char* const end = text.data() + text.size();
    return std::from_chars(text.data(), end, number, base...) == std::from_chars_result{end, std::errc()};
}

// Appends text in the form that it has in XML. Tabs and line breaks are kept or become blanks. Characters that XML does
// not allow become U+FFFD.
void appendEscaped(std::string& to, std::string_view text, bool keepsBreaks);

ZqString numberText(double number); // with all its digits, never with an exponent

ZqString currentExceptionMessage();

}
