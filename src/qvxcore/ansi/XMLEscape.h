// Characters in XML: which ones a name may contain, and how to escape a text.
#pragma once

#include <cstddef>

namespace QVXCore {

// Whether the character needs no escaping.
inline bool isPlainXML(char32_t c)
{
    return c >= 0x20 && c < 0x80 && c != U'<' && c != U'>' && c != U'&' && c != U'"' && c != U'\'';
}

// Whether a name may contain the character, at the beginning or after it.
bool isWideXMLNameCharacter(char16_t c, bool isFirst); // for characters outside ASCII
inline bool isXMLNameCharacter(char16_t c, bool isFirst)
{
    if ((c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || c == u'_' || c == u':') return true;
    if (c < 0x80) return !isFirst && ((c >= u'0' && c <= u'9') || c == u'-' || c == u'.');
    return isWideXMLNameCharacter(c, isFirst);
}

// Writes the character itself, its entity, or a numeric reference with the given number of hexadecimal digits (always 8
// beyond U+FFFF). Characters that XML does not allow become U+FFFD. Returns the number of bytes, at most 12.
std::size_t escapeXML(char32_t c, int digits, char* out);

}
