// Damages a text at random, like typing errors, bad disks or attackers. The damage is the same in every run.
#pragma once

#include <random>
#include <string>

class Damage {
public:
    std::string operator()(std::string text)
    {
        for (std::size_t changes = 1 + next(3); changes > 0; --changes) {
            const std::size_t position = next(text.size()), kind = next(10);
            if (kind == 0)
                text[position] = char(next(256));
            else if (kind == 1)
                text.erase(position, next(8));
            else if (kind == 2)
                text.insert(position, std::string(text, next(text.size()), next(30)));
            else if (const std::size_t digit = text.find_first_of("0123456789", position); digit != text.npos)
                text[digit] = "0123456789-. e"[next(14)];
        }
        return text;
    }

private:
    std::size_t next(std::size_t below) { return random_() % below; }

    std::mt19937 random_;
};
