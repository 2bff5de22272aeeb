#include "qvxcore/UUID.h"

#include "qvxcore/Throw.h"

#include <algorithm>
#include <unistd.h>

namespace QVXCore {

const QVXString& QVXUUID::uuid(bool compact)
{
    if (text_.empty()) {
        if (getentropy(&guid_, sizeof guid_) != 0) QVX_THROW(QVXUnexpectedException, u"Failed to acquire UUID");
        guid_.data3 = (guid_.data3 & 0x0FFF) | 0x4000; // these bits mark a random identifier
        guid_.data4[0] = (guid_.data4[0] & 0x3F) | 0x80;
    }
    char16_t text[37] = {};
    char16_t* end = text;
    if (compact) {
        char characters[22];
        QVXString::EncodeBase64(&guid_, sizeof guid_, characters, sizeof characters, false);
        std::ranges::copy(characters, text);
    } else {
        const auto put = [&](std::uint32_t value, int digits) {
            while (digits-- > 0)
                *end++ = u"0123456789ABCDEF"[value >> 4 * digits & 0xF];
        };
        put(guid_.data1, 8);
        for (const int group : {+guid_.data2, +guid_.data3, guid_.data4[0] << 8 | guid_.data4[1]}) {
            *end++ = u'-';
            put(group, 4);
        }
        *end++ = u'-';
        for (int i = 2; i < 8; ++i)
            put(guid_.data4[i], 2);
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
