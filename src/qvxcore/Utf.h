// Converts between UTF-16, the internal form of all text, and UTF-8 for files, terminals and the system.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace QVXCore {

// Unpaired surrogates become U+FFFD.
std::string toUtf8(std::u16string_view text);

// Invalid bytes become U+FFFD. Surrogates that were encoded separately, as by QVXString::EncodeUTF8, are accepted.
std::u16string toUtf16(std::string_view text);
void appendUtf16(std::u16string& to, std::string_view text);

std::u16string lowerCase(std::u16string_view text); // ASCII letters only

// Encodes one character and returns the number of bytes, at most 4. A surrogate is encoded separately, in 3 bytes.
std::size_t encodeUtf8(char32_t c, char* out);

// Removes the first character from `text` and returns it. An unpaired surrogate is returned as it is.
char32_t takeCharacter(std::u16string_view& text);

// The two halves of a character beyond U+FFFF, in their order.
constexpr bool isLeadSurrogate(char32_t c) { return c >= 0xD800 && c < 0xDC00; }
constexpr bool isTrailSurrogate(char32_t c) { return c >= 0xDC00 && c < 0xE000; }
constexpr bool isSurrogate(char32_t c) { return isLeadSurrogate(c) || isTrailSurrogate(c); }

// False if there is an unpaired surrogate.
bool isValidUtf16(std::u16string_view text);

}
