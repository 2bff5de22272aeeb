// The iterators of all collections, to be used like this: for (; i->valid(); i->next()) use(i->get());
// If a container returns a pointer to an iterator, the caller deletes it.
#pragma once

#include "qvxcore/Throw.h"

#include <cstddef>
#include <type_traits>
#include <utility>
#include <vector>

namespace QVXCore {

template<class T> class QVXIterator {
public:
    virtual ~QVXIterator() = default;
    virtual void reset() = 0;
    virtual bool valid() const = 0;
    virtual bool next() = 0; // whether there is a next element
    virtual T& get() = 0;
};

template<class K, class V> class QVXKVIterator {
public:
    virtual ~QVXKVIterator() = default;
    virtual void reset() = 0;
    virtual bool valid() const = 0;
    virtual bool next() = 0;
    virtual K& key() = 0;
    virtual V& value() = 0;
};

template<class T> using QVXConstIterator = QVXIterator<const T>;
template<class K, class V> using QVXKVConstIterator = QVXKVIterator<const K, const V>;

// Walks a copy of a list. It does not see later changes of the list, and may outlive it.
template<class T> class QVXVectorIterator : public QVXIterator<T> {
public:
    explicit QVXVectorIterator(std::vector<std::remove_const_t<T>> elements) : elements_(std::move(elements)) {}

    void reset() override { position_ = 0; }
    bool valid() const override { return position_ < elements_.size(); }
    bool next() override
    {
        if (valid()) ++position_;
        return valid();
    }
    T& get() override
    {
        if (!valid()) QVX_THROW(QVXDoesNotExistException, u"No more elements");
        return elements_[position_];
    }

protected:
    std::vector<std::remove_const_t<T>> elements_;
    std::size_t position_ = 0;
};

template<class T> using QVXVectorConstIterator = QVXVectorIterator<const T>;

template<class K, class V> class QVXVectorKVIterator : public QVXKVIterator<const K, V> {
public:
    explicit QVXVectorKVIterator(std::vector<std::pair<K, V>> entries) : entries_(std::move(entries)) {}

    void reset() override { entries_.reset(); }
    bool valid() const override { return entries_.valid(); }
    bool next() override { return entries_.next(); }
    const K& key() override { return entries_.get().first; }
    V& value() override { return entries_.get().second; }

private:
    QVXVectorIterator<std::pair<K, V>> entries_;
};

// Walks elements that are added to the iterator itself. If it has reached the end, adding an element moves it back to
// the first one.
template<class T> class QVXCachingIterator : public QVXVectorIterator<T> {
public:
    QVXCachingIterator() : QVXVectorIterator<T>({}) {}

    T& get() override
    {
        if (!this->valid()) QVX_THROW(QVXDoesNotExistException, u"No element");
        return this->elements_[this->position_];
    }
    virtual void add(const T& element)
    {
        const std::size_t position = this->valid() ? this->position_ : 0;
        try {
            this->elements_.push_back(element);
        }
        QVX_OUT_OF_MEMORY(u"Failed to allocate buffer")
        this->position_ = position;
    }
};

template<class T> using QVXBasicIteratorImpl = QVXCachingIterator<T>;

}
