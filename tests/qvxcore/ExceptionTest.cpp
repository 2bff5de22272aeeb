#include "qvxcore/Exception.h"
#include "qvxcore/BufferInputStream.h"
#include "qvxcore/ThreadMutex.h"
#include "qvxcore/Throw.h"
#include "qvxcore/ZipFileDescriptor.h"

#include <gtest/gtest.h>

using namespace QVXCore;

TEST(Exception, saysWhatFailedAndWhere)
{
    try {
        QVXThreadMutex().unlock();
        FAIL();
    } catch (const QVXException& e) {
        EXPECT_EQ(std::u16string(e.className()), u"QVXUnexpectedException");
        EXPECT_EQ(std::u16string(e.message()), u"Mutex not initialized");
        EXPECT_STREQ(e.function(), "QVXCore::QVXThreadMutex::unlock");
        EXPECT_EQ(std::u16string(e.file()), u"src/qvxcore/ansi/ThreadMutex.cpp");
        EXPECT_GT(e.line(), 0u);
        const std::exception& forAnyone = e;
        EXPECT_STREQ(forAnyone.what(), "Mutex not initialized");
    }
    try {
        QVXBufferInputStream damaged("PK\5\6", 4);
        QVXZipFileDescriptor(&damaged).open();
        FAIL();
    } catch (const QVXInvalidTypeException& e) {
        // A helper function threw this, but the exception names the member function that called the helper.
        EXPECT_STREQ(e.function(), "QVXCore::QVXZipFileDescriptor::openIndexed");
    }
    try {
        QVX_THROW(QVXZlibDataException, std::u16string(600, u'x'));
    } catch (const QVXIOException& e) {
        EXPECT_EQ(std::u16string(e.message()), std::u16string(511, u'x'));
    }
}
