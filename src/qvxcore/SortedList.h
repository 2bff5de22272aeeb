// A sorted set for few elements. These are mostly pointers, and the set never deletes what they point to. An iterator
// remembers its current element, not a position, so the set may change in any way in the meantime.
#pragma once

#include "qvxcore/Compare.h"
#include "qvxcore/Iterator.h"

#include <algorithm>
#include <cstdint>
#include <new>
#include <optional>
#include <vector>

namespace QVXCore {

template<class T, class Less = tQVXCompareLess<T>> class QVXSortedList : public QVXCoreMemory {
    using Elements = std::vector<T>;
    using Place = typename Elements::const_iterator;

public:
    template<class Element> class Iterator : public QVXIterator<Element> {
    public:
        Iterator(const Elements& elements, Place start) : elements_(&elements)
        {
            moveTo(start);
            start_ = current_;
        }

        void reset() override { current_ = start_; }
        bool valid() const override { return current_.has_value(); }
        bool next() override
        {
            if (valid()) moveTo(std::upper_bound(elements_->begin(), elements_->end(), *current_, Less()));
            return valid();
        }
        Element& get() override
        {
            if (!valid()) QVX_THROW(QVXIllegalStateException, u"Cannot get key from iterator");
            return *current_;
        }

    private:
        void moveTo(Place place) { current_ = place == elements_->end() ? std::nullopt : std::optional<T>(*place); }

        const Elements* elements_;
        std::optional<T> start_, current_;
    };

    void clear() { elements_.clear(); }
    std::uint32_t size() const { return elements_.size(); }

    // The iterator starts at the first element or at x, and is at its end if x is missing. Null if out of memory.
    QVXIterator<T>* iterator() { return new (std::nothrow) Iterator<T>(elements_, elements_.begin()); }
    QVXIterator<T>* iterator(const T& x) { return new (std::nothrow) Iterator<T>(elements_, at(x)); }
    QVXConstIterator<T>* constIterator() const
    {
        return new (std::nothrow) Iterator<const T>(elements_, elements_.begin());
    }
    QVXConstIterator<T>* constIterator(const T& x) const
    {
        return new (std::nothrow) Iterator<const T>(elements_, at(x));
    }

    bool contains(const T& x) const { return at(x) != elements_.end(); }
    bool erase(const T& x)
    {
        const Place place = at(x);
        if (place == elements_.end()) return false;
        elements_.erase(place);
        return true;
    }
    // Returns true if x was added. If there is an equal element already, `replace` overwrites it.
    bool insert(const T& x, bool replace)
    {
        const auto place = std::lower_bound(elements_.begin(), elements_.end(), x, Less());
        if (place == elements_.end() || Less()(x, *place)) {
            try {
                elements_.insert(place, x);
            }
            QVX_OUT_OF_MEMORY(u"Failed to allocate node")
            return true;
        }
        if (replace) *place = x;
        return false;
    }

private:
    Place at(const T& x) const
    {
        const Place place = std::lower_bound(elements_.begin(), elements_.end(), x, Less());
        return place == elements_.end() || Less()(x, *place) ? elements_.end() : place;
    }

    Elements elements_;
};

}
