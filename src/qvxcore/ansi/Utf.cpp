#include "qvxcore/Utf.h"

#include <algorithm>

namespace QVXCore {
namespace {

constexpr char32_t replacement = 0xFFFD;

std::size_t sequenceLength(unsigned char first)
{
    if (first < 0x80) return 1;
    if (first < 0xC2) return 0;
    return first < 0xE0 ? 2 : first < 0xF0 ? 3 : first < 0xF5 ? 4 : 0;
}

// Removes the first character from `text` and returns it. Invalid bytes that look like the beginning of one character
// become a single U+FFFD.
char32_t takeCharacter(std::string_view& text)
{
    const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(text[i]); };
    const unsigned char first = byte(0);
    const std::size_t length = sequenceLength(first);
    if (length < 2) {
        text.remove_prefix(1);
        return length ? first : replacement;
    }
    const unsigned char lowest = first == 0xE0 ? 0xA0 : first == 0xF0 ? 0x90 : 0x80; // rejects overlong forms
    const unsigned char highest = first == 0xF4 ? 0x8F : 0xBF; // rejects characters beyond U+10FFFF
    char32_t c = first & (0x7F >> length);
    std::size_t i = 1;
    for (; i < length && i < text.size() && (byte(i) & 0xC0) == 0x80; ++i) {
        if (i == 1 && (byte(1) < lowest || byte(1) > highest)) break;
        c = c << 6 | (byte(i) & 0x3F);
    }
    text.remove_prefix(i);
    return i == length ? c : replacement;
}

}

char32_t takeCharacter(std::u16string_view& text)
{
    const char16_t first = text[0];
    if (isLeadSurrogate(first) && text.size() > 1 && isTrailSurrogate(text[1])) {
        const char32_t c = 0x10000 + ((first & 0x3FFu) << 10) + (text[1] & 0x3FFu);
        text.remove_prefix(2);
        return c;
    }
    text.remove_prefix(1);
    return first;
}

std::size_t encodeUtf8(char32_t c, char* out)
{
    const std::size_t length = c < 0x80 ? 1 : c < 0x800 ? 2 : c < 0x10000 ? 3 : 4;
    static constexpr char32_t leads[] = {0, 0xC0, 0xE0, 0xF0};
    for (std::size_t i = length; --i > 0; c >>= 6)
        out[i] = static_cast<char>(0x80 | (c & 0x3F));
    out[0] = static_cast<char>(leads[length - 1] | c);
    return length;
}

std::string toUtf8(std::u16string_view text)
{
    std::string bytes;
    bytes.reserve(text.size());
    while (!text.empty()) {
        char encoded[4];
        const char32_t c = takeCharacter(text);
        bytes.append(encoded, encodeUtf8(isSurrogate(c) ? replacement : c, encoded));
    }
    return bytes;
}

std::u16string toUtf16(std::string_view text)
{
    std::u16string wide;
    appendUtf16(wide, text);
    return wide;
}

void appendUtf16(std::u16string& to, std::string_view text)
{
    // One allocation is enough, because no byte yields more than one UTF-16 unit.
    const std::size_t used = to.size();
    to.resize(used + text.size());
    char16_t* out = to.data() + used;
    while (!text.empty()) {
        const std::size_t plain =
            std::find_if(text.begin(), text.end(), [](char c) { return c & 0x80; }) - text.begin();
        out = std::copy_n(reinterpret_cast<const unsigned char*>(text.data()), plain, out);
        text.remove_prefix(plain);
        if (text.empty()) break;
        const char32_t c = takeCharacter(text);
        if (c < 0x10000)
            *out++ = static_cast<char16_t>(c);
        else {
            *out++ = static_cast<char16_t>(0xD7C0 + (c >> 10));
            *out++ = static_cast<char16_t>(0xDC00 | (c & 0x3FF));
        }
    }
    to.resize(out - to.data());
}

std::u16string lowerCase(std::u16string_view text)
{
    std::u16string lower(text);
    for (char16_t& c : lower)
        if (c >= u'A' && c <= u'Z') c += u'a' - u'A';
    return lower;
}

bool isValidUtf16(std::u16string_view text)
{
    while (!text.empty())
        if (isSurrogate(takeCharacter(text))) return false;
    return true;
}

}
