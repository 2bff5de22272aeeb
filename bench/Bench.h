// Compares the speed and memory use of our code with a yardstick, such as another library. Both sides run in turns, so
// that other load on the machine affects them alike.
#pragma once

#include <cstdint>
#include <functional>

namespace bench {

// Runs a job once. Returns a count or a checksum of the result, which must be the same for both sides.
using Work = std::function<std::uint64_t()>;

struct Pair {
    Work ours;
    Work yardstick;
};

// A line of the table of results. Declare it as a static object. `prepare` creates the data that both sides work on,
// and `aim` is the ratio of the times, ours to the yardstick's, that we want to reach.
class Row {
public:
    Row(const char* job, const char* yardstick, double aim, Pair (*prepare)());
};

struct Values {
    double ours;
    double yardstick;
};

// Like Row, but `measure` returns the two values to compare, for example file sizes.
class ValueRow {
public:
    ValueRow(const char* job, const char* unit, const char* yardstick, double aim, Values (*measure)());
};

// Keeps freed memory in the process. Otherwise each round would have to get its pages from the kernel again.
void keepMemory();

}
