// A standard map whose values can be walked through the toolkit's iterator interface.
#pragma once

#include "qvxcore/Iterator.h"

#include <map>

namespace QVXToolkit {

template<class K, class V, class Less> class QVXSTDMap : public std::map<K, V, Less> {
public:
    // Walks the entries from `begin` up to, but not including, `end`. Neither may be erased meanwhile.
    class Iterator : public QVXCore::QVXIterator<V> {
    public:
        using Place = typename std::map<K, V, Less>::iterator;

        Iterator(Place begin, Place end) : begin_(begin), end_(end), current_(begin) {}

        void reset() override { current_ = begin_; }
        bool valid() const override { return current_ != end_; }
        bool next() override
        {
            if (valid()) ++current_;
            return valid();
        }
        V& get() override
        {
            if (!valid()) QVX_THROW(QVXCore::QVXDoesNotExistException, u"No more elements");
            return current_->second;
        }

    private:
        Place begin_, end_, current_;
    };
};

}
