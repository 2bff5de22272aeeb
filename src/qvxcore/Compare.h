// How the keyed and sorted containers order their keys.
#pragma once

#include "qvxcore/String.h"

#include <functional>

namespace QVXCore {

template<class T> class tQVXCompareEqual {
public:
    virtual bool operator()(const T& a, const T& b) const { return a == b; }
    virtual ~tQVXCompareEqual() = default;
};

template<class T> class tQVXCompareLess {
public:
    virtual bool operator()(const T& a, const T& b) const { return std::less<T>()(a, b); }
    virtual ~tQVXCompareLess() = default;
};

// Wide texts are compared by code unit; a null one counts as empty.
inline int compareWide(const char16_t* a, const char16_t* b)
{
    if (!a) a = u"";
    if (!b) b = u"";
    while (*a && *a == *b)
        ++a, ++b;
    return *a - *b;
}

class tQVXWCharCompareEqual : public tQVXCompareEqual<const char16_t*> {
public:
    bool operator()(const char16_t* const& a, const char16_t* const& b) const override
    {
        return compareWide(a, b) == 0;
    }
};

class tQVXWCharCompareLess : public tQVXCompareLess<const char16_t*> {
public:
    bool operator()(const char16_t* const& a, const char16_t* const& b) const override { return compareWide(a, b) < 0; }
};

}
