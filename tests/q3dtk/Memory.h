// Counts allocated bytes, and makes allocations fail.
#pragma once

#include <cstddef>
#include <cstdint>

// 0 with the address sanitizer, whose allocator never fails. Tests that need failing allocations are left out then.
#if defined __SANITIZE_ADDRESS__
#define MEMORY_RUNS_OUT 0
#elif defined __has_feature
#define MEMORY_RUNS_OUT !__has_feature(address_sanitizer)
#else
#define MEMORY_RUNS_OUT 1
#endif

namespace memory {

std::size_t allocated(); // bytes since the start of the program

// Until this object is deleted, only the given number of allocations succeed.
class Limit {
public:
    explicit Limit(std::int64_t allocations);
    ~Limit();

private:
    std::int64_t before_;
};
constexpr std::int64_t unlimited = INT64_MAX;

}
