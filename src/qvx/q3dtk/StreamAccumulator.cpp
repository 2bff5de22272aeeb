#include "qvx/q3dtk/StreamAccumulator.h"

#include <cassert>
#include <new>

#include <zlib.h>

using namespace q3dtk;

namespace {

constexpr int compression_level = 7;      // makes the smallest shells within twice the time of level 6
constexpr std::size_t block_size = 32768; // zlib gets this many bytes at a time instead of single fields

constexpr const char* already_compressed = "a compressed part of the stream cannot contain another one";

}

BStreamAccumulator::BStreamAccumulator() = default;

BStreamAccumulator::~BStreamAccumulator() { end_coding(); }

void BStreamAccumulator::restart()
{
    end_coding();
    give_output(nullptr, 0);
    taken_ = 0;
    waiting_.clear();
    waiting_at_ = 0;
    direct_ = true;
    in_ = Input();
    compressed_ = Input();
}

void BStreamAccumulator::end_coding()
{
    if (coding_ == deflating) deflateEnd(zlib_.get());
    if (coding_ == inflating) inflateEnd(zlib_.get());
    coding_ = none;
}

std::uint64_t BStreamAccumulator::total() const
{
    return taken_ + produced() + (coding_ == deflating ? 0 : waiting_.size() - waiting_at_);
}

std::size_t BStreamAccumulator::copy_out(const char* data, std::size_t n)
{
    assert(room_ <= size_);
    n = std::min(n, room_);
    if (n) std::memcpy(out_, data, n);
    out_ += n;
    room_ -= n;
    return n;
}

// deflate cannot fail here, because it is not asked to flush or finish. It stops when the area is full.
std::size_t BStreamAccumulator::deflate_out(const char* data, std::size_t n)
{
    zlib_->next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data));
    zlib_->avail_in = uInt(std::min<std::size_t>(n, max_array_bytes));
    run_deflate(Z_NO_FLUSH);
    return std::size_t(reinterpret_cast<const char*>(zlib_->next_in) - data);
}

int BStreamAccumulator::run_deflate(int flush)
{
    const uInt room = uInt(std::min<std::size_t>(room_, max_array_bytes));
    zlib_->next_out = reinterpret_cast<Bytef*>(out_);
    zlib_->avail_out = room;
    const int result = deflate(zlib_.get(), flush);
    out_ += room - zlib_->avail_out;
    room_ -= room - zlib_->avail_out;
    return result;
}

void BStreamAccumulator::put_waiting()
{
    const char* const data = waiting_.data() + waiting_at_;
    const std::size_t n = waiting_.size() - waiting_at_;
    waiting_at_ += coding_ == deflating ? deflate_out(data, n) : copy_out(data, n);
    if (waiting_at_ < waiting_.size()) return;
    waiting_.clear();
    waiting_at_ = 0;
    direct_ = coding_ != deflating;
}

TK_Status BStreamAccumulator::flush()
{
    if (!waiting_.empty()) put_waiting();
    return waiting_.empty() ? TK_Ok : TK_Pending;
}

TK_Status BStreamAccumulator::put_overflowing(const char* data, std::size_t n)
{
    if (room_ == 0) return TK_Pending;
    if (coding_ != deflating || waiting_.size() - waiting_at_ + n > block_size) {
        std::size_t done = 0;
        put_some(data, n, done);
        data += done;
        n -= done;
    }
    if (n == 0) return TK_Ok;
    direct_ = false;
    return waiting_.append(data, n) ? TK_Ok : Error(no_memory);
}

TK_Status BStreamAccumulator::put_some(const char* data, std::size_t n, std::size_t& done)
{
    if (!waiting_.empty()) put_waiting();
    if (waiting_.empty())
        done += coding_ == deflating ? deflate_out(data + done, n - done) : copy_out(data + done, n - done);
    return done == n ? TK_Ok : TK_Pending;
}

TK_Status BStreamAccumulator::start_compression()
{
    if (coding_ != none) return Error(already_compressed);
    if (!direct_) return TK_Pending; // uncompressed bytes go out first
    if (!zlib_) zlib_.reset(new (std::nothrow) z_stream);
    if (!zlib_) return Error(no_memory);
    *zlib_ = {};
    if (deflateInit2(zlib_.get(), compression_level, Z_DEFLATED, 15, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        return Error(no_memory);
    coding_ = deflating;
    direct_ = false;
    return TK_Ok;
}

TK_Status BStreamAccumulator::stop_compression()
{
    if (coding_ != deflating) return Error("there is no compressed part to end");
    if (flush() != TK_Ok || room_ == 0) return TK_Pending;
    zlib_->avail_in = 0;
    const int result = run_deflate(Z_FINISH);
    if (result == Z_OK || result == Z_BUF_ERROR) return TK_Pending;
    end_coding();
    direct_ = true;
    return result == Z_STREAM_END ? TK_Ok : Error("the compressed part of the stream cannot be ended");
}

std::string_view BStreamAccumulator::Input::front() const
{
    return kept.empty() ? std::string_view(data, fresh) : kept.view().substr(kept_at);
}

void BStreamAccumulator::Input::skip(std::size_t n)
{
    if (kept.empty()) {
        data += n;
        fresh -= n;
    } else if ((kept_at += n) == kept.size()) {
        kept.clear();
        kept_at = 0;
    }
}

std::size_t BStreamAccumulator::Input::take(char* to, std::size_t n)
{
    n = std::min(n, size());
    for (std::size_t left = n; left > 0;) {
        const std::size_t copied = front().copy(to, left);
        skip(copied);
        to += copied;
        left -= copied;
    }
    return n;
}

bool BStreamAccumulator::Input::keep()
{
    if (fresh && !kept.append(data, fresh)) return false;
    fresh = 0;
    return true;
}

TK_Status BStreamAccumulator::give_input(const void* data, std::size_t n)
{
    Input& input = coding_ == inflating ? compressed_ : in_;
    if (!input.keep()) return Error(no_memory);
    input.data = static_cast<const char*>(data);
    input.fresh = n;
    return TK_Ok;
}

void BStreamAccumulator::drop_input()
{
    if (coding_ == inflating) end_coding();
    in_ = Input();
    compressed_ = Input();
}

TK_Status BStreamAccumulator::get_buffered(char* to, std::size_t n)
{
    while (in_.size() < n)
        if (const TK_Status s = get_more(); s != TK_Ok) return s;
    in_.take(to, n);
    return TK_Ok;
}

TK_Status BStreamAccumulator::get_some(char* to, std::size_t n, std::size_t& done)
{
    while ((done += in_.take(to + done, n - done)) < n)
        if (const TK_Status s = get_more(); s != TK_Ok) return s;
    return TK_Ok;
}

TK_Status BStreamAccumulator::peek_byte(char& c)
{
    while (in_.size() == 0)
        if (const TK_Status s = get_more(); s != TK_Ok) return s;
    c = in_.front()[0];
    return TK_Ok;
}

TK_Status BStreamAccumulator::get_more()
{
    if (!in_.keep()) return Error(no_memory);
    return coding_ == inflating ? inflate_more() : TK_Pending;
}

TK_Status BStreamAccumulator::start_decompression()
{
    if (coding_ != none) return Error(already_compressed);
    if (!zlib_) zlib_.reset(new (std::nothrow) z_stream);
    if (!block_) block_.reset(new (std::nothrow) char[block_size]);
    if (!zlib_ || !block_) return Error(no_memory);
    *zlib_ = {};
    if (inflateInit2(zlib_.get(), 15) != Z_OK) return Error(no_memory);
    coding_ = inflating;
    compressed_ = std::exchange(in_, Input());
    return TK_Ok;
}

// Inflates the next block and appends it to the kept bytes. When the compressed part ends, the plain bytes after it
// follow.
TK_Status BStreamAccumulator::inflate_more()
{
    const std::string_view from = compressed_.front();
    if (from.empty()) return TK_Pending;

    zlib_->next_in = reinterpret_cast<Bytef*>(const_cast<char*>(from.data()));
    zlib_->avail_in = uInt(std::min<std::size_t>(from.size(), max_array_bytes));
    zlib_->next_out = reinterpret_cast<Bytef*>(block_.get());
    zlib_->avail_out = block_size;
    const int result = inflate(zlib_.get(), Z_NO_FLUSH);
    compressed_.skip(std::size_t(reinterpret_cast<const char*>(zlib_->next_in) - from.data()));
    in_.data = block_.get();
    in_.fresh = block_size - zlib_->avail_out;

    if (result == Z_STREAM_END) {
        end_coding();
        const std::string_view rest = compressed_.kept.view().substr(compressed_.kept_at);
        if (!in_.keep() || (!rest.empty() && !in_.kept.append(rest.data(), rest.size()))) return Error(no_memory);
        in_.data = compressed_.data;
        in_.fresh = compressed_.fresh;
        compressed_ = Input();
        return TK_Ok;
    }
    // The bytes before an error are still valid.
    if (result == Z_OK || result == Z_BUF_ERROR || in_.fresh) return TK_Ok;
    return Error(result == Z_MEM_ERROR ? no_memory : "the compressed part of the stream is damaged");
}
