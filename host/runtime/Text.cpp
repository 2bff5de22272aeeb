#include "host/runtime/Text.h"
#include "qvxcore/Utf.h"

ZqString host::numberText(double number)
{
    char digits[400]; // the smallest numbers have the most
    const auto end = std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr;
    return {digits, end};
}

ZqString host::whyItFailed()
{
    try {
        throw;
    } catch (const std::exception& error) {
        return QVXCore::toUtf16(error.what());
    } catch (...) {
        return u"it does not say why";
    }
}
