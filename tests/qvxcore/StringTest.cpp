#include "qvxcore/String.h"

#include "MessageOf.h"
#include "PrintString.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace QVXCore;

namespace {

std::string encodeXML(std::u16string_view text)
{
    const std::u16string in(text);
    const std::size_t size = QVXString::EncodeXML(in.c_str(), 2 * in.size(), nullptr, 0);
    std::u16string out(size / 2 + 1, u'?');
    EXPECT_EQ(QVXString::EncodeXML(in.c_str(), 2 * in.size(), out.data(), 2 * out.size()), size);
    EXPECT_EQ(out.back(), u'\0');
    return std::string(out.begin(), out.end() - 1);
}

}

TEST(String, convertsToNullIfEmpty)
{
    QVXString text;
    EXPECT_EQ(static_cast<const char16_t*>(text), nullptr);
    EXPECT_TRUE(text == u"" && text == static_cast<const char16_t*>(nullptr) && text < QVXString(u"a"));
    text = u"a";
    EXPECT_FALSE(text < QVXString());
    text = u"";
    EXPECT_EQ(static_cast<const char16_t*>(text), nullptr);
    EXPECT_TRUE(std::u16string_view(text).empty() && std::u16string(text).empty());
}

TEST(String, isOrderedByItsText)
{
    // In mixed order, so that comparing addresses would not pass.
    const QVXString texts[] = {u"b", u"a", u"ab", u"b"};
    EXPECT_TRUE(texts[0] > texts[1] && texts[0] >= texts[3] && texts[3] <= texts[0]);
    EXPECT_TRUE(texts[1] <= texts[2] && texts[2] > texts[1] && !(texts[1] > texts[2]));
}

TEST(String, canBeAssignedAndAppendedToItself)
{
    QVXString text = u"abcdefghijklmnopqrstuvwxyz";
    text.append(text);
    EXPECT_EQ(text.length(), 52u);
    text = static_cast<const char16_t*>(text) + 50;
    EXPECT_EQ(text, u"yz");
    text.append(static_cast<const char16_t*>(text));
    text.append("é");
    EXPECT_EQ(text, u"yzyzé");
    EXPECT_EQ(QVXString("abcd").substring(2, 100), u"cd");
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([] { QVXString().substring(0); }), u"Invalid starting position");
}

TEST(String, encodesSurrogatesSeparatelyButDecodesBothForms)
{
    const QVXString face = u"é😀";
    char* bytes = nullptr;
    EXPECT_EQ(face.getUTF8(&bytes), 8u);
    EXPECT_STREQ(bytes, "\xC3\xA9\xED\xA0\xBD\xED\xB8\x80");
    EXPECT_EQ(QVXString(bytes), face);
    EXPECT_EQ(QVXString("é😀"), face);
    delete[] bytes;

    char small[3];
    EXPECT_EQ(QVXString::EncodeUTF8(u"é", 2, nullptr, 0), 2u);
    EXPECT_EQ(QVXString::EncodeUTF8(u"é", 2, small, 3), 2u);
    EXPECT_EQ(messageOf<QVXOverflowException>([&] { QVXString::EncodeUTF8(u"é", 2, small, 2); }), u"Buffer too small");
    char16_t wide[2];
    EXPECT_EQ(QVXString::DecodeUTF8("é", 2, wide, 4), 2u);
    EXPECT_EQ(messageOf<QVXOverflowException>([&] { QVXString::DecodeUTF8("ab", 2, wide, 4); }), u"Buffer too small.");
}

TEST(String, encodesBase64)
{
    const unsigned char bytes[] = {0xFF, 0xEF, 0xBE, 0xFF};
    const struct {
        std::size_t size;
        bool padded;
        std::string_view text;
    } cases[] = {{4, true, "/+++/w=="}, {4, false, "_+++_w"}, {2, true, "/+8="}, {3, false, "_+++"}, {0, true, ""}};
    for (const auto& c : cases) {
        char out[8];
        EXPECT_EQ(QVXString::EncodeBase64(bytes, c.size, nullptr, 0, c.padded), c.text.size());
        EXPECT_EQ(std::string_view(out, QVXString::EncodeBase64(bytes, c.size, out, 8, c.padded)), c.text);
        if (c.text.empty()) continue;
        EXPECT_THROW(QVXString::EncodeBase64(bytes, c.size, out, c.text.size() - 1, c.padded), QVXOverflowException);
    }
}

TEST(String, escapesForXML)
{
    EXPECT_EQ(encodeXML(u"a<\">&'\n"), "a&lt;&quot;&gt;&amp;&apos;&#x000A;");
    EXPECT_EQ(encodeXML(u"é😀"), "&#x00E9;&#x0001F600;");
    EXPECT_EQ(encodeXML(u"\u0001\uFFFF"), "&#xFFFD;&#xFFFD;"); // XML does not allow these characters
    const char16_t alone[] = {0xD800, 0};
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { QVXString::EncodeXML(alone, 2, nullptr, 0); }),
        u"Not a valid Unicode string");

    char narrow[8];
    EXPECT_EQ(QVXString::EncodeXML("A\n", 2, narrow, 8), 7u);
    EXPECT_STREQ(narrow, "A&#x0A;");
    EXPECT_THROW(QVXString::EncodeXML("A\n", 2, narrow, 7), QVXOverflowException);
}

TEST(String, readsNumbersWithDecimalPointOrComma)
{
    const struct {
        const char16_t* text;
        double value;
    } cases[] = {
        {u"1e+020", 1e20},
        {u"1.5e-003", 0.0015},
        {u"2,5", 2.5},
        {u"-0.25", -0.25},
        {u".5", 0.5},
        {u"7.", 7},
        {u"", 0},
        {u"1.2.3", 1.2},
        {u"1e5", 1e5},
        {u"0.1", 0.1},
        {u"123456789012345678901234567890", 123456789012345678901234567890.0},
        {u"1e999999999999", HUGE_VAL},
        {u"-1e999", -HUGE_VAL},
        {u"1e-999", 0},
        {u"0.00001e308", 1e303},
        {u"0e999", 0},
        {u" \n4", 4},
        {u"+4,5", 4.5},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(QVXString::StringToDouble(c.text), c.value)
            << std::string(c.text, c.text + QVXString(c.text).length());
        const std::u16string_view wide = c.text;
        EXPECT_EQ(QVXString::StringToDouble(std::string(wide.begin(), wide.end()).c_str()), c.value);
    }
    char16_t numbers[] = u"2,5 1e+020 3;25 ,5";
    EXPECT_EQ(std::u16string(QVXString::RepairDecimalSeparators(numbers)), u"2.5 1e+020 3.25 ,5");
}

TEST(String, findsCharactersAndSubstrings)
{
    EXPECT_EQ(QVXString::Find(u"abca", u'a', 1, true), 0);
    EXPECT_EQ(QVXString::Find(u"abca", u'a', 1, false), 3);
    EXPECT_EQ(QVXString::Find(u"abca", u'a', 4, false), -1);
    EXPECT_EQ(QVXString::Find(u"abc", u""), -1);
    EXPECT_EQ(QVXString::Find(u"ababc", u"abc"), 2);
    EXPECT_EQ(QVXString::FindLast(u"abca", u'a'), 3);
    EXPECT_EQ(QVXString::FindLast(nullptr, u'a'), -1);
    EXPECT_THROW(QVXString(u"a").find(u'a', -1), QVXInvalidArgumentException);
}
