// A smart pointer that deletes its object only if it was created with `owns`.
#pragma once

#include <memory>

namespace QVXCore {

struct DeleteOwned {
    bool owns = false;
    template<class T> void operator()(T* object) const
    {
        if (owns) delete object;
    }
};

template<class T> class PerhapsOwned : public std::unique_ptr<T, DeleteOwned> {
public:
    PerhapsOwned(T* object = nullptr, bool owns = false) : std::unique_ptr<T, DeleteOwned>(object, {owns}) {}
    void reset() { *this = PerhapsOwned(); }
    void reset(T*) = delete; // it would leave open whether the new object is owned
};

}
