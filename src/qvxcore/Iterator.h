// The interfaces through which every collection is walked: while valid: get, next.
// An iterator that a container hands out belongs to the caller.
#pragma once

namespace QVXCore {

template<class T> class QVXIterator {
public:
    virtual ~QVXIterator() = default;
    virtual void reset() = 0;
    virtual bool valid() const = 0;
    virtual bool next() = 0; // whether there is a next element
    virtual T& get() = 0;
};

template<class T> class QVXConstIterator {
public:
    virtual ~QVXConstIterator() = default;
    virtual void reset() = 0;
    virtual bool valid() const = 0;
    virtual bool next() = 0;
    virtual const T& get() = 0;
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

template<class K, class V> class QVXKVConstIterator {
public:
    virtual ~QVXKVConstIterator() = default;
    virtual void reset() = 0;
    virtual bool valid() const = 0;
    virtual bool next() = 0;
    virtual const K& key() = 0;
    virtual const V& value() = 0;
};

}
