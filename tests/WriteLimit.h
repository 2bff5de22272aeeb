// Simulates a full disk: while the object exists, this process cannot write files beyond the given size.
#pragma once

#include <csignal>
#include <sys/resource.h>

class WriteLimit {
public:
    explicit WriteLimit(rlim_t bytes)
    {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &old_);
        const rlimit now{bytes, old_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &now);
    }
    ~WriteLimit() { setrlimit(RLIMIT_FSIZE, &old_); }
    WriteLimit(const WriteLimit&) = delete;
    WriteLimit& operator=(const WriteLimit&) = delete;

private:
    rlimit old_;
};
