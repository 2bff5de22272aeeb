// A sorted map with two keys per value: it is ordered by the first key, then by the second. A first key stays in the
// map when its last value is erased. For pointers and iterators, the rules of QVXSkipList apply.
#pragma once

#include "qvxcore/SkipList.h"

#include <cstdint>
#include <map>
#include <optional>

namespace QVXCore {

template<class K1, class K2, class V> class QVXChainedSkipList : public QVXCoreMemory {
    using Inner = QVXSkipList<K2, V>;
    using Chain = std::map<K1, Inner, tQVXCompareLess<K1>>;

public:
    // Walks all values, but returns only their second keys.
    template<class Key, class Value> class Iterator : public QVXKVIterator<Key, Value> {
    public:
        explicit Iterator(const QVXChainedSkipList& list) : chain_(&list.chain_), start_(chain_->begin()) { reset(); }

        void reset() override
        {
            outer_ = start_;
            inner_.reset();
            if (outer_ != chain_->end()) inner_.emplace(outer_->second);
            skipEmpty();
        }
        bool valid() const override { return inner_ && inner_->valid(); }
        bool next() override
        {
            if (inner_) inner_->next();
            skipEmpty();
            return valid();
        }
        Key& key() override
        {
            if (!inner_) QVX_THROW(QVXDoesNotExistException, u"No more elements");
            return inner_->key();
        }
        Value& value() override
        {
            if (!inner_) QVX_THROW(QVXDoesNotExistException, u"No more elements");
            return inner_->value();
        }

    private:
        void skipEmpty()
        {
            while (!valid() && outer_ != chain_->end() && ++outer_ != chain_->end())
                inner_.emplace(outer_->second);
        }

        const Chain* chain_;
        typename Chain::const_iterator start_, outer_;
        std::optional<typename Inner::template Iterator<Key, Value>> inner_;
    };

    void clear() { chain_.clear(); }
    std::uint32_t size() const
    {
        std::uint32_t sum = 0;
        for (const auto& [key, inner] : chain_)
            sum += inner.size();
        return sum;
    }
    std::uint32_t size(const K1& key1) const
    {
        const Inner* const inner = at(key1);
        return inner ? inner->size() : 0;
    }

    // Without keys, the iterator walks all values. With a first key, it walks the values under this key, starting at
    // the second key if there is one. Returns null if the first key is unknown.
    QVXKVIterator<K2, V>* iterator() { return new (std::nothrow) Iterator<K2, V>(*this); }
    QVXKVIterator<K2, V>* iterator(const K1& key1)
    {
        Inner* const inner = at(key1);
        return inner ? inner->iterator() : nullptr;
    }
    QVXKVIterator<K2, V>* iterator(const K1& key1, const K2& key2)
    {
        Inner* const inner = at(key1);
        return inner ? inner->iterator(key2) : nullptr;
    }
    QVXKVConstIterator<K2, V>* constIterator() const { return new (std::nothrow) Iterator<const K2, const V>(*this); }
    QVXKVConstIterator<K2, V>* constIterator(const K1& key1) const
    {
        const Inner* const inner = at(key1);
        return inner ? inner->constIterator() : nullptr;
    }
    QVXKVConstIterator<K2, V>* constIterator(const K1& key1, const K2& key2) const
    {
        const Inner* const inner = at(key1);
        return inner ? inner->constIterator(key2) : nullptr;
    }

    V* find(const K1& key1, const K2& key2)
    {
        Inner* const inner = at(key1);
        return inner ? inner->find(key2) : nullptr;
    }
    bool erase(const K1& key1, const K2& key2)
    {
        Inner* const inner = at(key1);
        return inner && inner->erase(key2);
    }
    bool erase(const K1& key1) { return chain_.erase(key1) > 0; }
    bool insert(const K1& key1, const K2& key2, const V& value, bool replace)
    {
        Inner* inner = nullptr;
        try {
            inner = &chain_[key1];
        }
        QVX_OUT_OF_MEMORY(u"Failed to allocate chain")
        return inner->insert(key2, value, replace);
    }

private:
    const Inner* at(const K1& key1) const
    {
        const auto place = chain_.find(key1);
        return place == chain_.end() ? nullptr : &place->second;
    }
    Inner* at(const K1& key1) { return const_cast<Inner*>(std::as_const(*this).at(key1)); }

    Chain chain_;
};

template<class V> using QVXStringKeyChainedSkipList = QVXChainedSkipList<QVXString, QVXString, V>;

}
