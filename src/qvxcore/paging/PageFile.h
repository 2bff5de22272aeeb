// Keeps records in a private temporary file, which nobody else can see and which goes with the process. What is saved
// again gets a new place, so a write that fails harms nothing that was there. The old place is free after the commit.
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
    void giveBack(Place place);

    std::unique_ptr<QVXStandardFileDescriptor> file_; // from the first save on
    std::uint64_t end_ = 0;
    std::vector<Place> places_{1}; // by key; there is no key 0

    // The free parts before the end, no two side by side: their sizes by offset, and the same by size.
    std::map<std::uint64_t, std::uint64_t> free_;
    std::set<std::pair<std::uint64_t, std::uint64_t>> freeBySize_;

    bool inBatch_ = false;
    std::vector<std::byte> batch_;
    std::vector<std::pair<std::uint32_t, Place>> batchPlaces_; // by key, in the batch until they are written

    // The part of the file that was read last. Neighbours are often asked for one after the other.
    std::vector<std::byte> window_;
    std::uint64_t windowStart_ = 0;
    std::uint64_t windowEnd_ = 0;
};

}
