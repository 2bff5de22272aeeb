#include "qvxcore/Exception.h"

#include "qvxcore/Utf.h"

#include <iterator>
#include <new>
#include <system_error>

namespace QVXCore {

QVXException::QVXException(
    std::u16string_view message, const char* function, const char16_t* file, std::uint32_t line, const QVXCause& cause)
    : function_(function),
      file_(file),
      line_(line)
{
    message_[message.copy(message_, std::size(message_) - 1)] = 0;
    try {
        if (cause.error || !cause.path.empty() || !cause.entry.empty())
            cause_ = std::make_shared<const QVXCause>(cause);
        what_ = std::make_shared<const std::string>(toUtf8(explanation()));
    } catch (const std::bad_alloc&) { // what() falls back to the function name
    }
}

const QVXCause& QVXException::cause() const
{
    static const QVXCause unknown;
    return cause_ ? *cause_ : unknown;
}

std::u16string QVXException::explanation() const
{
    std::u16string text = message_;
    if (!cause().path.empty()) text += u": " + toUtf16(cause().path);
    if (!cause().entry.empty()) text += u": " + toUtf16(cause().entry);
    if (cause().error) text += u": " + toUtf16(std::generic_category().message(cause().error));
    return text;
}

}
