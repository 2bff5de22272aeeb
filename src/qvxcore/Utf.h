// Converts between UTF-16, which all text is inside, and UTF-8, which files, terminals and the system take.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace QVXCore {

// Invalid text becomes U+FFFD.
std::string toUtf8(std::u16string_view text);

// The same, but takes surrogates that were encoded one by one, as QVXString::EncodeUTF8 does.
std::u16string toUtf16(std::string_view text);
void appendUtf16(std::u16string& to, std::string_view text);

std::u16string lowerCase(std::u16string_view text); // ASCII letters only

// Writes the bytes of one character, 4 at most, and returns how many. A surrogate gets 3 of its own.
std::size_t encodeUtf8(char32_t c, char* out);

// Takes one character from the front. A surrogate that stands alone comes as it is.
char32_t takeCharacter(std::u16string_view& text);

// The two halves of a character beyond U+FFFF, in their order.
constexpr bool isLeadSurrogate(char32_t c) { return c >= 0xD800 && c < 0xDC00; }
constexpr bool isTrailSurrogate(char32_t c) { return c >= 0xDC00 && c < 0xE000; }
constexpr bool isSurrogate(char32_t c) { return isLeadSurrogate(c) || isTrailSurrogate(c); }

// False when a surrogate stands alone.
bool isValidUtf16(std::u16string_view text);

}
