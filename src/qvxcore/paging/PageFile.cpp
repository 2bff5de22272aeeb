#include "qvxcore/paging/PageFile.h"

#include "qvxcore/TempFile.h"
#include "qvxcore/Throw.h"

#include <algorithm>
#include <iterator>

namespace QVXCore {
namespace {

constexpr std::uint64_t windowSize = 8192;

// Opens a temporary file and deletes its name right away, so that only this process can use it.
std::unique_ptr<QVXStandardFileDescriptor> openUnnamedFile()
{
    const std::unique_ptr<QVXTempFile> named(QVXTempFile::Create("pages"));
    auto file = std::make_unique<QVXStandardFileDescriptor>(named->file(), readAccess | writeAccess, openExisting);
    file->open();
    return file;
}

}

std::uint32_t QVXPageFile::save(const std::vector<std::byte>& bytes, std::uint32_t key)
{
    try {
        if (!file_) file_ = openUnnamedFile();
    } catch (const QVXIOException& e) {
        QVX_THROW(QVXIOException, u"Open database failed", e.cause());
    }
    if (key == 0) {
        key = static_cast<std::uint32_t>(places_.size());
        places_.emplace_back();
    }
    const Place place{batch_.size(), bytes.size()};
    batch_.insert(batch_.end(), bytes.begin(), bytes.end());
    batchPlaces_.emplace_back(key, place);
    if (!inBatch_) commit();
    return key;
}

void QVXPageFile::commit()
{
    std::size_t written = 0;
    // Frees the places that are no longer used: after success the old ones of the records, after an error the new ones.
    const auto finish = [&] {
        const auto unused = std::exchange(batchPlaces_, {});
        rollback(); // empties the batch
        for (std::size_t i = 0; i < written; ++i)
            release(unused[i].second);
    };
    try {
        while (written < batchPlaces_.size())
            written = writeFrom(written);
    } catch (const QVXIOException& e) {
        finish();
        QVX_THROW(QVXIOException, u"Insertion failed", e.cause());
    }
    for (auto& [key, place] : batchPlaces_)
        std::swap(places_[key], place);
    windowStart_ = windowEnd_ = 0;
    finish();
}

// Writes a record of the batch, and as many of the following ones as fit into the same free range. So records that were
// saved together mostly stay together, and can be loaded with one read. Returns the index of the next record.
std::size_t QVXPageFile::writeFrom(std::size_t first)
{
    const std::uint64_t start = batchPlaces_[first].second.offset;
    const auto bytesWith = [&](std::size_t i) {
        return batchPlaces_[i].second.offset + batchPlaces_[i].second.size - start;
    };
    Place to{end_, UINT64_MAX};
    if (!freeBySize_.empty() && freeBySize_.rbegin()->first >= bytesWith(first))
        to = {freeBySize_.rbegin()->second, freeBySize_.rbegin()->first};
    std::size_t next = first + 1;
    while (next < batchPlaces_.size() && bytesWith(next) <= to.size)
        ++next;
    to.size = bytesWith(next - 1);
    file_->seek(fromStart, static_cast<std::int64_t>(to.offset));
    file_->write(batch_.data() + start, to.size);
    take(to);
    for (std::size_t i = first; i < next; ++i)
        batchPlaces_[i].second.offset += to.offset - start;
    return next;
}

// Marks a range as used. It must begin at the start of a free range or at the end of the file.
void QVXPageFile::take(Place place)
{
    const auto part = free_.find(place.offset);
    if (part == free_.end()) {
        end_ += place.size;
        return;
    }
    const Place rest{place.offset + place.size, part->second - place.size};
    freeBySize_.erase({part->second, part->first});
    free_.erase(part);
    release(rest);
}

void QVXPageFile::release(Place place)
{
    if (place.size == 0) return;
    const auto join = [&](auto part) {
        place = {std::min(place.offset, part->first), place.size + part->second};
        freeBySize_.erase({part->second, part->first});
        return free_.erase(part);
    };
    auto next = free_.lower_bound(place.offset);
    if (next != free_.end() && next->first == place.offset + place.size) next = join(next);
    if (next != free_.begin() && std::prev(next)->first + std::prev(next)->second == place.offset)
        join(std::prev(next));
    if (place.offset + place.size == end_) {
        end_ = place.offset;
        return;
    }
    free_.emplace(place.offset, place.size);
    freeBySize_.emplace(place.size, place.offset);
}

void QVXPageFile::rollback()
{
    inBatch_ = false;
    batch_.clear();
    batchPlaces_.clear();
}

void QVXPageFile::load(std::uint32_t key, std::vector<std::byte>& bytes)
{
    const Place place = key < places_.size() ? places_[key] : Place();
    if (place.offset == UINT64_MAX) QVX_THROW(QVXIOException, u"Move cursor failed");
    if (place.size == 0) return bytes.clear(); // its offset may be beyond the end of the file by now
    if (place.offset < windowStart_ || place.offset + place.size > windowEnd_) {
        const std::uint64_t size = std::min(std::max(place.size, windowSize), end_ - place.offset);
        window_.resize(std::max<std::size_t>(window_.size(), size));
        windowStart_ = windowEnd_ = 0;
        file_->seek(fromStart, static_cast<std::int64_t>(place.offset));
        if (file_->read(window_.data(), size) < size) QVX_THROW(QVXIOException, u"Move cursor failed");
        windowStart_ = place.offset;
        windowEnd_ = place.offset + size;
    }
    const auto start = window_.begin() + static_cast<std::ptrdiff_t>(place.offset - windowStart_);
    bytes.assign(start, start + static_cast<std::ptrdiff_t>(place.size));
}

}
