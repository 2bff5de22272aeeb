#include "bench/Bench.h"
#include "qvxcore/String.h"

#include <string>

namespace {

template<class String> std::uint64_t append()
{
    String text;
    for (int i = 0; i < 20'000'000; ++i)
        text.append(u"layer");
    return text.length();
}

const bench::Row row("append 20 million short texts", "std::u16string", 1.2, [] {
    return bench::Pair{append<QVXCore::QVXString>, append<std::u16string>};
});

}
