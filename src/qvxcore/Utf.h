// Between UTF-16, which all text is inside, and UTF-8, which files, terminals and the system take.
#pragma once

#include <string>
#include <string_view>

namespace QVXCore {

// What is no valid text becomes U+FFFD in both directions.
std::string toUtf8(std::u16string_view text);
std::u16string toUtf16(std::string_view text);

// False when a surrogate stands alone.
bool isValidUtf16(std::u16string_view text);

}
