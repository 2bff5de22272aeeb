#include "qvxcore/MIME.h"

#include <gtest/gtest.h>

#include <string>

using QVXCore::QVXMIME;

TEST(MIME, onlyKnownTypesHaveAnExtension)
{
    EXPECT_EQ(std::u16string(QVXMIME::GetExtension(u"image/jpeg")), u"jpg");
    for (const char16_t* type : {u"IMAGE/JPEG", u"image", u"", static_cast<const char16_t*>(nullptr)})
        EXPECT_EQ(QVXMIME::GetExtension(type), nullptr);
}
