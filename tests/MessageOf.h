// Returns the message of the exception that a call throws.
#pragma once

#include "qvxcore/Exception.h"

#include <string>

template<class Exception> std::u16string messageOf(auto&& call)
{
    try {
        call();
    } catch (const Exception& e) {
        return e.message();
    }
    return u"nothing thrown";
}
