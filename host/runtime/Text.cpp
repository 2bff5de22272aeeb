#include "host/runtime/Text.h"
#include "qvxcore/Utf.h"

void host::appendEscaped(std::string& to, std::string_view text, bool keepsBreaks)
{
    constexpr std::string_view replacement = "\uFFFD";
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        const std::string_view three = text.substr(i, 3);
        if (c == '&')
            to += "&amp;";
        else if (c == '<')
            to += "&lt;";
        else if (c == '>')
            to += "&gt;";
        else if (c == '"')
            to += "&quot;";
        else if (c == '\t' || c == '\n' || c == '\r')
            to += !keepsBreaks ? " " : c == '\t' ? "&#9;" : c == '\n' ? "&#10;" : "&#13;";
        else if (uint8_t(c) < ' ')
            to += replacement;
        else if (three == "\uFFFE" || three == "\uFFFF")
            to += replacement, i += 2;
        else
            to += c;
    }
}

ZqString host::numberText(double number)
{
    char digits[400]; // the smallest double needs about 330
    const auto end = std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr;
    return {digits, end};
}

ZqString host::currentExceptionMessage()
{
    try {
        throw;
    } catch (const std::exception& error) {
        return QVXCore::toUtf16(error.what());
    } catch (...) {
        return u"unknown reason";
    }
}
