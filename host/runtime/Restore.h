// Changes a value until the end of the scope.
#pragma once

#include <utility>

namespace host {

template<class T> class Restore {
public:
    Restore(T& value, T now) : value_(value), old_(std::exchange(value, std::move(now))) {}
    ~Restore() { value_ = std::move(old_); }
    Restore(const Restore&) = delete;
    Restore& operator=(const Restore&) = delete;

private:
    T& value_;
    T old_;
};

}
