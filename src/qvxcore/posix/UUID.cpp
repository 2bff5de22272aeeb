#include "qvxcore/UUID.h"

#include "qvxcore/Throw.h"

#include <cstdio>
#include <unistd.h>

namespace QVXCore {

const QVXString& QVXUUID::uuid(bool compact)
{
    if (text_.empty()) {
        if (getentropy(&guid_, sizeof guid_) != 0) QVX_THROW(QVXUnexpectedException, u"Failed to acquire UUID");
        guid_.data3 = (guid_.data3 & 0x0FFF) | 0x4000; // the marks of a random identifier
        guid_.data4[0] = (guid_.data4[0] & 0x3F) | 0x80;
    }
    char text[37] = {};
    if (compact)
        QVXString::EncodeBase64(&guid_, sizeof guid_, text, sizeof text, false);
    else {
        const std::uint8_t* const d = guid_.data4;
        std::snprintf(text, sizeof text, "%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X", guid_.data1, guid_.data2,
            guid_.data3, d[0], d[1], d[2], d[3], d[4], d[5], d[6], d[7]);
    }
    return text_ = text;
}

const QVXString& QVXUUID::next(bool compact)
{
    if (guid_.data1 < 0xFFFFFFEE)
        ++guid_.data1;
    else
        text_.destroy();
    return uuid(compact);
}

}
