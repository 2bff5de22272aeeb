#include "host/api/Types.h"

#include <algorithm>

namespace {

// Handles Latin, Greek and Cyrillic letters. All other characters stay as they are.
char16_t lower(char16_t c)
{
    const auto within = [c](char16_t first, char16_t last) { return c >= first && c <= last; };
    if (within(u'A', u'Z') || (within(0xC0, 0xDE) && c != 0xD7)) return c + 0x20;
    if (within(0x391, 0x3A9) || within(0x410, 0x42F)) return c + 0x20; // Greek, Cyrillic
    if (within(0x400, 0x40F)) return c + 0x50;
    if (within(0x100, 0x137) || within(0x14A, 0x177)) return c | 1;
    if (within(0x139, 0x148) || within(0x179, 0x17E)) return c + (c & 1);
    return c == 0x178 ? 0xFF : c;
}

}

ZqString zqLower(ZqString text)
{
    std::transform(text.begin(), text.end(), text.begin(), lower);
    return text;
}

int zqStricmp(ZqText a, ZqText b)
{
    for (size_t i = 0; i < a.size() && i < b.size(); ++i)
        if (const int order = lower(a[i]) - lower(b[i])) return order;
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

ZqText zqTrim(ZqText text)
{
    const size_t first = text.find_first_not_of(u" \t");
    return first == text.npos ? ZqText() : text.substr(first, text.find_last_not_of(u" \t") + 1 - first);
}
