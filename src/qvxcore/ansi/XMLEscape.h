// How XML writes a character of text.
#pragma once

#include <cstddef>

namespace QVXCore {

// Whether the character stands for itself.
inline bool isPlainXML(char32_t c)
{
    return c >= 0x20 && c < 0x80 && c != U'<' && c != U'>' && c != U'&' && c != U'"' && c != U'\'';
}

// Writes the character, its entity, or a reference with so many hexadecimal digits, but always 8 beyond U+FFFF. Returns
// the length, 12 at most. What XML cannot hold becomes U+FFFD.
std::size_t escapeXML(char32_t c, int digits, char* out);

}
