#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

using namespace QVXCore;

TEST(Utf, everyCharacterSurvivesAConversionToUtf8AndBack)
{
    for (char32_t c = 0; c < 0x110000; ++c) {
        if (c == 0xD800) c = 0xE000;
        std::u16string text;
        if (c < 0x10000)
            text += static_cast<char16_t>(c);
        else
            text = {static_cast<char16_t>(0xD7C0 + (c >> 10)), static_cast<char16_t>(0xDC00 | (c & 0x3FF))};
        ASSERT_EQ(toUtf16(toUtf8(text)), text) << std::hex << static_cast<unsigned>(c);
        ASSERT_TRUE(isValidUtf16(text));
    }
    EXPECT_EQ(toUtf8(u"aé€😀"), "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80");
}

TEST(Utf, replacesInvalidSequences)
{
    const struct {
        std::string_view bytes;
        std::u16string text;
    } cases[] = {
        {"a\x80z", u"a\uFFFDz"},            // continuation byte without a start
        {"a\xE2\x82", u"a\uFFFD"},          // cut off
        {"\xE2\x82z", u"\uFFFDz"},          // the next character is kept
        {"\xC0\x80", u"\uFFFD\uFFFD"},      // encoded with too many bytes
        {"\xED\xA0\xBD\xED\xB8\x80", u"😀"}, // separately encoded surrogates are accepted
        {"\xF5\x80", u"\uFFFD\uFFFD"},      // beyond the last character
    };
    for (const auto& c : cases)
        EXPECT_EQ(toUtf16(c.bytes), c.text);

    const std::u16string alone = {u'a', 0xD83D, u'b'};
    EXPECT_EQ(toUtf8(alone),
        "a\xEF\xBF\xBD"
        "b");
    EXPECT_FALSE(isValidUtf16(alone));
}
