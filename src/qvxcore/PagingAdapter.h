// The store for objects that are not in memory: a record of bytes under each key. Failures are thrown as
// QVXIOException.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace QVXCore {

class QVXInputAdapter {
public:
    virtual ~QVXInputAdapter() = default;
    virtual void load(std::uint32_t key, std::vector<std::byte>& bytes) = 0;
};

// Bytes that are saved between begin and commit count when commit returns, others as soon as save returns.
class QVXOutputAdapter {
public:
    virtual ~QVXOutputAdapter() = default;
    virtual std::uint32_t save(const std::vector<std::byte>& bytes, std::uint32_t key) = 0; // 0 asks for a new key
    virtual void begin() {}
    virtual void commit() {}
    virtual void rollback() {}
};

class QVXPagingAdapter : public QVXInputAdapter, public QVXOutputAdapter {};

}
