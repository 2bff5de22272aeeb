// The toolkit's vectors: QVXOrderedVector leaves the order to the caller, and QVXSortedVector keeps itself sorted.
// Neither deletes what the pointers in it point to.
#pragma once

#include "qvxcore/Compare.h"
#include "qvxcore/Iterator.h"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace QVXCore {

template<class T> class QVXVector : public QVXCoreMemory {
public:
    virtual ~QVXVector() = default;

    virtual std::uint32_t count(const T& value) const = 0;
    // Whether there is such an element, and the index of the first one.
    virtual bool findFirst(const T& value, std::uint64_t& index) const = 0;

    std::size_t size() const { return elements_.size(); }
    auto begin() const { return elements_.begin(); }
    auto end() const { return elements_.end(); }
    bool operator==(const QVXVector& other) const { return elements_ == other.elements_; }
    QVXConstIterator<T>* constIterator() const { return new QVXVectorConstIterator<T>(elements_); }

    T& front()
    {
        if (elements_.empty()) QVX_THROW(QVXUnexpectedException, u"The vector has no elements");
        return elements_.front();
    }
    T& back()
    {
        if (elements_.empty()) QVX_THROW(QVXUnexpectedException, u"The vector has no elements");
        return elements_.back();
    }
    T& operator[](std::uint64_t index) { return const_cast<T&>(std::as_const(*this)[index]); }
    const T& operator[](std::uint64_t index) const
    {
        if (index >= size()) QVX_THROW(QVXUnexpectedException, u"Vector index is past the end of range");
        return elements_[index];
    }

    void eraseAt(std::uint64_t index)
    {
        if (index >= size()) QVX_THROW(QVXUnexpectedException, u"Vector index is past the end of range");
        elements_.erase(begin() + index);
    }
    void clear() { elements_.clear(); }

protected:
    std::vector<T> elements_;
};

template<class T, class Equal = tQVXCompareEqual<T>> class QVXOrderedVector : public QVXVector<T> {
public:
    std::uint32_t count(const T& value) const override
    {
        return std::ranges::count_if(elements_, [&](const T& element) { return Equal()(element, value); });
    }
    // Without such an element, the index is the size.
    bool findFirst(const T& value, std::uint64_t& index) const override
    {
        const auto at = std::ranges::find_if(elements_, [&](const T& element) { return Equal()(value, element); });
        index = at - elements_.begin();
        return at != elements_.end();
    }
    // Fills `indices` with the places of all such elements, and returns how many there are.
    std::uint64_t findAll(const T& value, std::vector<std::uint32_t>& indices) const
    {
        indices.clear();
        for (std::uint32_t i = 0; i < elements_.size(); ++i)
            if (Equal()(elements_[i], value)) indices.push_back(i);
        return indices.size();
    }
    QVXIterator<T>* iterator() const { return new QVXVectorIterator<T>(elements_); }

    void push_back(const T& value) { elements_.push_back(value); }
    void insertAt(const T& value, std::uint64_t index)
    {
        if (index > elements_.size())
            QVX_THROW(QVXUnexpectedException, u"The insertion index is larger than the vector size");
        elements_.insert(elements_.begin() + index, value);
    }
    // Removes all such elements, and returns false if there was none. Takes a copy, because `value` may be one of them.
    bool erase(T value) { return std::erase(elements_, value) > 0; }

private:
    using QVXVector<T>::elements_;
};

template<class T, class Less = tQVXCompareLess<T>> class QVXSortedVector : public QVXVector<T> {
public:
    explicit QVXSortedVector(bool duplicates = false) : duplicates_(duplicates) {}

    std::uint32_t count(const T& value) const override
    {
        const auto [first, last] = std::equal_range(elements_.begin(), elements_.end(), value, Less());
        return last - first;
    }
    bool findFirst(const T& value, std::uint64_t& index) const override
    {
        const auto at = std::lower_bound(elements_.begin(), elements_.end(), value, Less());
        if (at == elements_.end() || Less()(value, *at)) return false;
        index = at - elements_.begin();
        return true;
    }
    // Does nothing when the value is there already, unless duplicates are allowed.
    void insert(const T& value)
    {
        const auto at = std::lower_bound(elements_.begin(), elements_.end(), value, Less());
        if (duplicates_ || at == elements_.end() || Less()(value, *at)) elements_.insert(at, value);
    }

private:
    using QVXVector<T>::elements_;
    bool duplicates_;
};

}
