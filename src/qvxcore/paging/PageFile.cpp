#include "qvxcore/paging/PageFile.h"

#include "qvxcore/TempFile.h"
#include "qvxcore/Throw.h"

#include <algorithm>

namespace QVXCore {
namespace {

constexpr std::uint64_t windowSize = 8192;

std::unique_ptr<QVXStandardFileDescriptor> openUnseen()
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
        if (!file_) file_ = openUnseen();
    } catch (const QVXIOException& e) {
        QVX_THROW(QVXIOException, u"Open database failed", e.cause());
    }
    if (key == 0) {
        key = static_cast<std::uint32_t>(places_.size());
        places_.emplace_back();
    }
    const Place place{end_ + batch_.size(), bytes.size()};
    batch_.insert(batch_.end(), bytes.begin(), bytes.end());
    batchPlaces_.emplace_back(key, place);
    if (!inBatch_) commit();
    return key;
}

void QVXPageFile::commit()
{
    try {
        if (!batch_.empty()) {
            file_->seek(fromStart, static_cast<std::int64_t>(end_));
            file_->write(batch_.data(), batch_.size());
        }
    } catch (const QVXIOException& e) {
        rollback();
        QVX_THROW(QVXIOException, u"Insertion failed", e.cause());
    }
    for (const auto& [key, place] : batchPlaces_)
        places_[key] = place;
    end_ += batch_.size();
    rollback(); // nothing is left to do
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
    if (place.offset > end_) QVX_THROW(QVXIOException, u"Move cursor failed");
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
