#include "host/api/Images.h"
#include "qvxcore/Throw.h"

// Nobody asks for these yet. "Not readable" would be a wrong answer for a good file.
std::optional<ZqImageInfo> zqReadImage(ZqText)
{
    QVX_THROW(QVXCore::QVXNotImplementedException, u"Image files cannot be examined yet");
}

std::optional<ZqImageInfo> zqConvertImage(ZqText, ZqText, ZqImageFormat)
{
    QVX_THROW(QVXCore::QVXNotImplementedException, u"Image files cannot be converted yet");
}
