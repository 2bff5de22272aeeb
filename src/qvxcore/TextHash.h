// Finds things by texts that come from anywhere. The hashes differ from process to process, so that nobody can choose
// many texts with the same one, among which each search would take long.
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
