// Counts what is allocated, and lets memory run out.
#pragma once

#include <cstddef>
#include <cstdint>

// With a sanitizer, tests that need this are left out: it has an allocator of its own, which never fails.
#if defined __SANITIZE_ADDRESS__
#define MEMORY_RUNS_OUT 0
#elif defined __has_feature
#define MEMORY_RUNS_OUT !__has_feature(address_sanitizer)
#else
#define MEMORY_RUNS_OUT 1
#endif

namespace memory {

std::size_t allocated(); // bytes since the start of the program

// While it lives, only so many more allocations succeed.
class Limit {
public:
    explicit Limit(std::int64_t allocations);
    ~Limit();

private:
    std::int64_t before_;
};
constexpr std::int64_t unlimited = INT64_MAX;

}
