#include "qvxcore/ansi/XMLEscape.h"

#include "qvxcore/Utf.h"

#include <string_view>

namespace QVXCore {
namespace {

std::string_view entity(char32_t c)
{
    switch (c) {
    case U'<':
        return "&lt;";
    case U'>':
        return "&gt;";
    case U'&':
        return "&amp;";
    case U'"':
        return "&quot;";
    case U'\'':
        return "&apos;";
    default:
        return {};
    }
}

// Whether XML allows the character, at least as a numeric reference.
bool isXMLCharacter(char32_t c)
{
    return c >= 0x20 ? !isSurrogate(c) && c != 0xFFFE && c != 0xFFFF : c == '\t' || c == '\n' || c == '\r';
}

}

// Characters beyond U+FFFF arrive as surrogates and are rejected, because not every parser accepts them in names.
bool isWideXMLNameCharacter(char16_t c, bool isFirst)
{
    static constexpr char16_t starts[][2] = {{0xC0, 0xD6}, {0xD8, 0xF6}, {0xF8, 0x2FF}, {0x370, 0x37D}, {0x37F, 0x1FFF},
        {0x200C, 0x200D}, {0x2070, 0x218F}, {0x2C00, 0x2FEF}, {0x3001, 0xD7FF}, {0xF900, 0xFDCF}, {0xFDF0, 0xFFFD}};
    for (const auto& [first, last] : starts)
        if (c >= first && c <= last) return true;
    return !isFirst && (c == 0xB7 || (c >= 0x300 && c <= 0x36F) || c == 0x203F || c == 0x2040);
}

std::size_t escapeXML(char32_t c, int digits, char* out)
{
    if (isPlainXML(c)) {
        *out = static_cast<char>(c);
        return 1;
    }
    if (const std::string_view name = entity(c); !name.empty()) return name.copy(out, name.size());
    if (!isXMLCharacter(c)) {
        c = 0xFFFD;
        digits = 4;
    }
    if (c > 0xFFFF) digits = 8;
    out[0] = '&', out[1] = '#', out[2] = 'x';
    for (int i = 0; i < digits; ++i)
        out[3 + i] = "0123456789ABCDEF"[c >> 4 * (digits - 1 - i) & 0xF];
    out[3 + digits] = ';';
    return 4 + digits;
}

}
