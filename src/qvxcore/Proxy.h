// Holds an object that the memory manager may page out to its store. The next access loads it again. Don't keep
// pointers to the object: they become invalid when it is paged out. Only one thread at a time may use an object.
//
// `Archive` converts an object to a record of the store and back, with two static functions:
//     std::uint32_t save(QVXOutputAdapter& store, const T& object, std::uint32_t key); // returns the record's key
//     void load(QVXInputAdapter& store, std::uint32_t key, T& object);                 // into a new object
#pragma once

#include "qvxcore/MemoryManager.h"

#include <cstdint>
#include <memory>
#include <mutex>

namespace QVXCore {

template<class T, class Archive> class QVXProxy : public QVXMemoryManager::tInfoHolderBase {
public:
    QVXProxy() = default; // the object is created at the first access
    QVXProxy(const QVXProxy& other)
    {
        const std::lock_guard lock(QVXMemoryManager::instance().mutex());
        if (other.isLoaded() || other.key_) attach(std::make_unique<T>(*other), true, false);
    }
    QVXProxy& operator=(const QVXProxy&) = delete;
    ~QVXProxy() override { free(); }

    // Any access through a non-const proxy marks the object as modified.
    const T* operator->() const { return const_cast<QVXProxy*>(this)->access(true); }
    const T& operator*() const { return *operator->(); }
    T* operator->()
    {
        T* const object = access(false);
        record_->modified = true;
        return object;
    }

    bool isLoaded() const { return user_ != nobody; }
    void load(bool toRead = false)
    {
        auto& manager = QVXMemoryManager::instance();
        const std::lock_guard lock(manager.mutex());
        if (isLoaded()) {
            user_ = manager.registerThread();
            return;
        }
        auto object = std::make_unique<T>();
        if (key_) Archive::load(store(), key_, *object);
        attach(std::move(object), key_ == 0, toRead);
    }
    void save() override
    {
        if (isLoaded() && record_->modified) key_ = Archive::save(store(), *object(), key_);
    }
    void unload() override
    {
        const std::lock_guard lock(QVXMemoryManager::instance().mutex());
        save();
        free();
    }

private:
    static QVXPagingAdapter& store() { return QVXMemoryManager::instance().strategy().store(); }

    T* object() const { return static_cast<T*>(record_->object); }

    // No lock is needed if this thread used the object last, because then no other thread pages it out.
    T* access(bool toRead)
    {
        if (user_ != QVXMemoryManager::thread()) load(toRead);
        record_->stamp = QVXMemoryManager::nextStamp();
        return object();
    }
    void attach(std::unique_ptr<T> object, bool modified, bool toRead)
    {
        auto& manager = QVXMemoryManager::instance();
        const std::uint32_t thread = manager.registerThread();
        record_ = manager._acquireInfoHolder(toRead); // nothing may throw after this
        *record_ = {object.release(), this, QVXMemoryManager::nextStamp(), modified};
        user_ = thread;
    }
    void free()
    {
        auto& manager = QVXMemoryManager::instance();
        const std::lock_guard lock(manager.mutex());
        if (!isLoaded()) return;
        delete object();
        manager.releaseInfoHolder(record_);
        user_ = nobody;
    }

    std::uint32_t key_ = 0;                           // of the stored object, 0 if it was never stored
    QVXMemoryManager::tInfoHolder* record_ = nullptr; // valid only while the object is in memory
};

}
