// The store for objects that were paged out. Each object is a record of bytes with a numeric key. Errors are thrown as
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

// Records saved between begin and commit take effect when commit returns. Without begin, each one takes effect when
// save returns.
class QVXOutputAdapter {
public:
    virtual ~QVXOutputAdapter() = default;
    // Returns the key of the record. Key 0 creates a new record.
    virtual std::uint32_t save(const std::vector<std::byte>& bytes, std::uint32_t key) = 0;
    virtual void begin() {}
    virtual void commit() {}
    virtual void rollback() {}
};

class QVXPagingAdapter : public QVXInputAdapter, public QVXOutputAdapter {};

}
