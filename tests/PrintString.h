// Lets gtest show the text of a QVXString when a comparison fails. Without this, it would show the bytes of the object.
#pragma once

#include "qvxcore/String.h"
#include "qvxcore/Utf.h"

#include <ostream>

namespace QVXCore {

inline void PrintTo(const QVXString& text, std::ostream* out) { *out << "u\"" << toUtf8(text.view()) << '"'; }

}
