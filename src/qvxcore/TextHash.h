// Hash maps whose keys are texts from untrusted files. The hash depends on a random key per process, so nobody can
// prepare many texts with the same hash to slow down the searches.
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>

namespace QVXCore {

struct TextHash {
    using is_transparent = void;
    std::size_t operator()(std::u16string_view text) const;
};

template<class Value, class Text = std::u16string> using TextMap =
    std::unordered_map<Text, Value, TextHash, std::equal_to<>>;

}
