#include "qvxcore/UUID.h"

#include <gtest/gtest.h>

#include <string>

using namespace QVXCore;

namespace {

std::string narrow(const QVXString& text) { return {text.view().begin(), text.view().end()}; }

}

TEST(UUID, nextIncrementsTheFirstGroup)
{
    QVXUUID generator;
    const std::string first = narrow(generator.next(false));
    std::string shape = first;
    for (char& c : shape)
        if ((c >= '0' && c <= '9') || (c >= 'A' && c <= 'F')) c = '0';
    EXPECT_EQ(shape, "00000000-0000-0000-0000-000000000000");
    EXPECT_EQ(narrow(generator.uuid(false)), first);
    const std::string second = narrow(generator.next(false));
    EXPECT_EQ(second.substr(8), first.substr(8));
    EXPECT_EQ(std::stoul(second, nullptr, 16), std::stoul(first, nullptr, 16) + 1);
    EXPECT_NE(narrow(QVXUUID().uuid(false)).substr(9), first.substr(9));
}

TEST(UUID, theCompactFormIsBase64OfTheLittleEndianBytes)
{
    QVXUUID generator;
    std::string digits = narrow(generator.uuid(false));
    std::erase(digits, '-');
    unsigned char bytes[16];
    const int order[] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
    for (int i = 0; i < 16; ++i)
        bytes[order[i]] = static_cast<unsigned char>(std::stoi(digits.substr(2 * i, 2), nullptr, 16));
    char text[23] = {};
    EXPECT_EQ(QVXString::EncodeBase64(bytes, 16, text, 22, false), 22u);
    EXPECT_EQ(narrow(generator.uuid(true)), text);
}
