#include "Memory.h"

#include <utility>

static std::size_t bytes = 0;
static std::int64_t left = memory::unlimited;

#if MEMORY_RUNS_OUT
static bool allowed(std::size_t n) { return bytes += n, left-- > 0; }
extern "C" void* __libc_malloc(std::size_t n);
extern "C" void* __libc_realloc(void* p, std::size_t n);
extern "C" void* malloc(std::size_t n) noexcept { return allowed(n) ? __libc_malloc(n) : nullptr; }
extern "C" void* realloc(void* p, std::size_t n) noexcept { return allowed(n) ? __libc_realloc(p, n) : nullptr; }
#else
extern "C" void __sanitizer_malloc_hook(const volatile void*, std::size_t n) { bytes += n; }
#endif

std::size_t memory::allocated() { return bytes; }
memory::Limit::Limit(std::int64_t allocations) : before_(std::exchange(left, allocations)) {}
memory::Limit::~Limit() { left = before_; }
