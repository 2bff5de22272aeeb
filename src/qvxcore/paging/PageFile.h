// Stores records in a private temporary file, which disappears with the process. A record that is saved again gets a
// new place, so a failed write cannot damage the old version. The old place is free after the commit.
#pragma once

#include "qvxcore/PagingAdapter.h"
#include "qvxcore/StandardFileDescriptor.h"

#include <map>
#include <memory>
#include <set>
#include <utility>
#include <vector>

namespace QVXCore {

class QVXPageFile : public QVXPagingAdapter {
public:
    void load(std::uint32_t key, std::vector<std::byte>& bytes) override;
    std::uint32_t save(const std::vector<std::byte>& bytes, std::uint32_t key) override;
    void begin() override { inBatch_ = true; }
    void commit() override;
    void rollback() override;

private:
    struct Place {
        std::uint64_t offset = UINT64_MAX; // until the record is written
        std::uint64_t size = 0;
    };

    std::size_t writeFrom(std::size_t first);
    void take(Place place);
    void release(Place place);

    std::unique_ptr<QVXStandardFileDescriptor> file_; // opened by the first save
    std::uint64_t end_ = 0;
    std::vector<Place> places_{1}; // indexed by key; key 0 is not used

    // The free ranges of the file, by offset and by size. Adjacent ones are merged.
    std::map<std::uint64_t, std::uint64_t> free_;
    std::set<std::pair<std::uint64_t, std::uint64_t>> freeBySize_;

    bool inBatch_ = false;
    std::vector<std::byte> batch_;
    // The keys of the records in the batch, and their places: in batch_ until they are written, then in the file.
    std::vector<std::pair<std::uint32_t, Place>> batchPlaces_;

    // The part of the file that was read last, because the next record to load is often close to the previous one.
    std::vector<std::byte> window_;
    std::uint64_t windowStart_ = 0;
    std::uint64_t windowEnd_ = 0;
};

}
