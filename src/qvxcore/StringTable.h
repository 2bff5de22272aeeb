// Keeps one copy of each distinct text, so that many objects can share it. Several threads may use it.
#pragma once

#include "qvxcore/String.h"

namespace QVXCore {

class QVXStringTable {
public:
    // The stored copy, which stays until the process ends.
    static const QVXString* insert(std::u16string_view text);
    static const QVXString* insert(const QVXString& text) { return insert(text.view()); }
    static const QVXString* find(std::u16string_view text); // null when there is none
};

}
