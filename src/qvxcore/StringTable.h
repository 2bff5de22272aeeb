// Keeps one copy of each distinct text, so that many objects can share it. Thread-safe.
#pragma once

#include "qvxcore/String.h"

namespace QVXCore {

class QVXStringTable {
public:
    // Returns the stored copy, which is valid until the process ends.
    static const QVXString* insert(std::u16string_view text);
    static const QVXString* insert(const QVXString& text) { return insert(text.view()); }
    static const QVXString* find(std::u16string_view text); // null when there is none
};

}
