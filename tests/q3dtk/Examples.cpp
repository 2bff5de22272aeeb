#include "Examples.h"

#include <charconv>
#include <stdexcept>

namespace {

std::vector<Example>& registered()
{
    static std::vector<Example> examples;
    return examples;
}

template<class Number> void append_number(std::string& to, std::string_view digits)
{
    Number number;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (error != std::errc{} || end != digits.data() + digits.size())
        throw std::invalid_argument("an example has an invalid number: " + std::string(digits));
    to.append(reinterpret_cast<const char*>(&number), sizeof number);
}

}

Examples::Examples(std::vector<Example> examples)
{
    registered().insert(registered().end(), examples.begin(), examples.end());
}

const std::vector<Example>& Examples::all() { return registered(); }

std::string stream_bytes(std::string_view notation)
{
    std::string bytes;
    while (!notation.empty()) {
        if (notation[0] == ' ') {
            notation.remove_prefix(1);
            continue;
        }
        if (notation[0] == '\'') {
            const std::size_t end = notation.find('\'', 1);
            bytes += notation.substr(1, end - 1);
            notation.remove_prefix(end + 1);
            continue;
        }
        const std::string_view word = notation.substr(0, notation.find(' '));
        if (word[0] == 'i')
            append_number<std::int32_t>(bytes, word.substr(1));
        else if (word[0] == 's')
            append_number<std::int16_t>(bytes, word.substr(1));
        else if (word.find('.') != word.npos)
            append_number<float>(bytes, word);
        else {
            std::uint8_t byte = 0;
            if (word.size() != 2 || std::from_chars(word.data(), word.data() + 2, byte, 16).ptr != word.data() + 2)
                throw std::invalid_argument("an example has an invalid byte: " + std::string(word));
            bytes += char(byte);
        }
        notation.remove_prefix(word.size());
    }
    return bytes;
}
