// Makes the identifiers of package objects: the first comes from the system, the next ones count on from it.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/String.h"

#include <cstdint>

namespace QVXCore {

// An identifier is 36 characters of hexadecimal groups, or 22 of unpadded Base64 when compact.
// The text that a call returns stays until the next one.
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
