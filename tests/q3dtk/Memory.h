// Counts what is allocated, and lets memory run out.
#pragma once

#include <cstddef>
#include <cstdint>

namespace memory {

std::size_t allocated(); // bytes since the start of the program

// While it lives, only so many more allocations succeed. A sanitizer has an allocator of its own, which never fails.
class Limit {
public:
    explicit Limit(std::int64_t allocations);
    ~Limit();

private:
    std::int64_t before_;
};
constexpr std::int64_t unlimited = INT64_MAX;

extern const bool can_run_out;

}
