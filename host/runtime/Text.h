// Takes texts apart, and reads and writes numbers alike in every locale.
#pragma once

#include "host/api/Types.h"

#include <algorithm>
#include <charconv>

namespace host {

// Takes the first part off the rest, and the divider behind it.
template<class Char> std::basic_string_view<Char> takePart(std::basic_string_view<Char>& rest, Char divider)
{
    const auto part = rest.substr(0, rest.find(divider));
    rest.remove_prefix(std::min(part.size() + 1, rest.size()));
    return part;
}

// False when the text is anything else than a number that fits. A whole number may have another base than 10.
template<class Number, class... Base> bool readNumber(std::string_view text, Number& number, Base... base)
{
    const char* const end = text.data() + text.size();
    return std::from_chars(text.data(), end, number, base...) == std::from_chars_result{end, std::errc()};
}

// As XML holds it. Its line breaks are kept, or become blanks. What XML cannot hold becomes U+FFFD.
void appendEscaped(std::string& to, std::string_view text, bool keepsBreaks);

ZqString numberText(double number); // with all its digits, never with an exponent

ZqString whyItFailed(); // from the exception that is being handled

}
