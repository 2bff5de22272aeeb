// A sorted map with unique keys. It never deletes what its pointers point to. Keys of type `const char16_t*` are not
// copied, so the caller must keep these texts alive and unchanged. Values never move in memory. Iterators see entries
// that are inserted after their current one, and become invalid when that one is erased.
#pragma once

#include "qvxcore/Compare.h"
#include "qvxcore/Iterator.h"

#include <cstdint>
#include <iterator>
#include <new>
#include <set>

namespace QVXCore {

template<class K, class V, class Equal = tQVXCompareEqual<K>, class Less = tQVXCompareLess<K>> class QVXSkipList
    : public QVXCoreMemory {
    struct Entry {
        mutable K key; // may only be replaced by an equal key
        mutable V value;
    };
    struct Order {
        using is_transparent = void;
        bool operator()(const Entry& a, const Entry& b) const { return Less()(a.key, b.key); }
        bool operator()(const Entry& a, const K& b) const { return Less()(a.key, b); }
        bool operator()(const K& a, const Entry& b) const { return Less()(a, b.key); }
    };
    using Entries = std::set<Entry, Order>;
    using Place = typename Entries::const_iterator;

public:
    template<class Key, class Value> class Iterator : public QVXKVIterator<Key, Value> {
    public:
        Iterator(const QVXSkipList& list, Place start) : entries_(&list.entries_), start_(start), current_(start) {}
        explicit Iterator(const QVXSkipList& list) : Iterator(list, list.entries_.begin()) {}

        void reset() override { current_ = start_; }
        bool valid() const override { return current_ != entries_->end(); }
        bool next() override
        {
            if (valid()) ++current_;
            return valid();
        }
        Key& key() override
        {
            if (!valid()) QVX_THROW(QVXIllegalStateException, u"Cannot get key from iterator");
            return current_->key;
        }
        Value& value() override
        {
            if (!valid()) QVX_THROW(QVXIllegalStateException, u"Cannot get value from iterator");
            return current_->value;
        }

    private:
        const Entries* entries_;
        Place start_, current_;
    };

    void clear() { entries_.clear(); }
    std::uint32_t size() const { return entries_.size(); }

    // The iterator starts at the first entry or at the given key, and is at its end if there is no such key. Null if
    // out of memory.
    QVXKVIterator<K, V>* iterator() { return new (std::nothrow) Iterator<K, V>(*this); }
    QVXKVIterator<K, V>* iterator(const K& key) { return new (std::nothrow) Iterator<K, V>(*this, at(key)); }
    QVXKVConstIterator<K, V>* constIterator() const { return new (std::nothrow) Iterator<const K, const V>(*this); }
    QVXKVConstIterator<K, V>* constIterator(const K& key) const
    {
        return new (std::nothrow) Iterator<const K, const V>(*this, at(key));
    }

    // Null when there is none.
    V* find(const K& key)
    {
        const Place place = at(key);
        return place == entries_.end() ? nullptr : &place->value;
    }
    const V* find(const K& key) const { return const_cast<QVXSkipList*>(this)->find(key); }

    // Access by position, in linear time.
    const K& key(std::uint64_t index) const
    {
        if (index >= size()) QVX_THROW(QVXOverflowException, u"Index exceeds list size");
        return std::next(entries_.begin(), index)->key;
    }
    V& value(std::uint64_t index)
    {
        if (index >= size()) QVX_THROW(QVXOverflowException, u"Index exceeds list size");
        return std::next(entries_.begin(), index)->value;
    }

    bool erase(const K& key)
    {
        const Place place = at(key);
        if (place == entries_.end()) return false;
        entries_.erase(place);
        return true;
    }

    // Returns true if an entry was added. If the key exists already, `replace` overwrites its key and value.
    bool insert(const K& key, const V& value, bool replace)
    {
        const Place place = entries_.lower_bound(key);
        if (place == entries_.end() || !Equal()(place->key, key)) {
            try {
                entries_.insert(place, {key, value});
            }
            QVX_OUT_OF_MEMORY(u"Failed to allocate node")
            return true;
        }
        if (replace) {
            place->key = key;
            place->value = value;
        }
        return false;
    }

private:
    Place at(const K& key) const
    {
        const Place place = entries_.lower_bound(key);
        return place != entries_.end() && Equal()(place->key, key) ? place : entries_.end();
    }

    Entries entries_;
};

template<class V> using QVXStringKeySkipList = QVXSkipList<QVXString, V>;
template<class V> using QVXWCharKeySkipList =
    QVXSkipList<const char16_t*, V, tQVXWCharCompareEqual, tQVXWCharCompareLess>;

}
