// How XML writes a character of text.
#pragma once

#include <cstddef>

namespace QVXCore {

// Whether the character stands for itself.
inline bool isPlainXML(char32_t c)
{
    return c >= 0x20 && c < 0x80 && c != U'<' && c != U'>' && c != U'&' && c != U'"' && c != U'\'';
}

// Whether a name may begin with the character, or go on with it.
bool isWideXMLName(char16_t c, bool begins); // for what is not ASCII
inline bool isXMLName(char16_t c, bool begins)
{
    if ((c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || c == u'_' || c == u':') return true;
    if (c < 0x80) return !begins && ((c >= u'0' && c <= u'9') || c == u'-' || c == u'.');
    return isWideXMLName(c, begins);
}

// Writes the character, its entity, or a reference with so many hexadecimal digits, but always 8 beyond U+FFFF. Returns
// the length, 12 at most. What XML cannot hold becomes U+FFFD.
std::size_t escapeXML(char32_t c, int digits, char* out);

}
