// Times our code beside a yardstick in the same run, so that a noisy machine disturbs both alike.
#pragma once

#include <cstdint>
#include <functional>

namespace bench {

// One run of a job. The answer stands for the result, such as a count or a checksum: both sides must give the same.
using Work = std::function<std::uint64_t()>;

struct Pair {
    Work ours;
    Work yardstick;
};

// A line of the table. Declare it as a static object; `prepare` makes the data that both sides work on.
class Row {
public:
    Row(const char* job, const char* yardstick, double aim, Pair (*prepare)());
};

// Lets the process keep what memory it has had. It would pay the kernel for each page again in the next round.
void keepMemory();

// A figure that is no time, such as a size: ours, the yardstick's, and the ratio aimed at.
struct Sizes {
    double ours;
    double yardstick;
};
class SizeRow {
public:
    SizeRow(const char* job, const char* unit, const char* yardstick, double aim, Sizes (*measure)());
};

}
