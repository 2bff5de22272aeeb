// Creates the identifiers of package objects. The first one is random, and the next ones count up from it.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/String.h"

#include <cstdint>

namespace QVXCore {

// An identifier has 36 characters (groups of hexadecimal digits), or 22 in the compact form (unpadded Base64). The
// returned text is valid until the next call.
class QVXUUID : public QVXCoreMemory {
public:
    const QVXString& uuid(bool compact); // the current identifier
    const QVXString& next(bool compact);

private:
    struct {
        std::uint32_t data1;
        std::uint16_t data2, data3;
        std::uint8_t data4[8];
    } guid_{};
    QVXString text_; // empty until there is an identifier
};

}
