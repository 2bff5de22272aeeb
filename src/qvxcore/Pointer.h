// Deletes what it points to when it goes out of scope.
#pragma once

#include "qvxcore/CoreMemory.h"

#include <memory>

namespace QVXCore {

template<class T> class QVXPointer : public QVXCoreMemory {
public:
    // `array` selects delete[] instead of delete, also for all pointers that are assigned later.
    explicit QVXPointer(T* pointer = nullptr, bool array = false) : held_(pointer, array ? deleteArray : deleteOne) {}
    QVXPointer& operator=(T* pointer)
    {
        held_.reset(pointer);
        return *this;
    }

    operator T*() const { return held_.get(); }
    T* operator->() const { return held_.get(); }

private:
    static void deleteOne(T* pointer) { delete pointer; }
    static void deleteArray(T* pointer) { delete[] pointer; }

    std::unique_ptr<T, void (*)(T*)> held_;
};

}
