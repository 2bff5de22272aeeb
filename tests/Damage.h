// Damages a text at random, like typing errors, bad disks or attackers. The damage is the same in every run.
#pragma once

#include <random>
#include <string>

class Damage {
public:
    std::string operator()(std::string text)
    {
        for (std::size_t blows = 1 + next(3); blows > 0; --blows) {
            const std::size_t place = next(text.size()), kind = next(10);
            if (kind == 0)
                text[place] = char(next(256));
            else if (kind == 1)
                text.erase(place, next(8));
            else if (kind == 2)
                text.insert(place, std::string(text, next(text.size()), next(30)));
            else if (const std::size_t digit = text.find_first_of("0123456789", place); digit != text.npos)
                text[digit] = "0123456789-. e"[next(14)];
        }
        return text;
    }

private:
    std::size_t next(std::size_t below) { return random_() % below; }

    std::mt19937 random_;
};
