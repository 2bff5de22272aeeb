#include "qvxcore/Exception.h"

#include <iterator>

namespace QVXCore {

QVXException::QVXException(std::u16string_view message, const char* function, const char16_t* file, std::uint32_t line)
    : function_(function),
      file_(file),
      line_(line)
{
    message_[message.copy(message_, std::size(message_) - 1)] = 0;
}

}
