#include "qvxcore/CompressionStreams.h"

#include "qvxcore/Throw.h"
#include "qvxcore/zip/Zlib.h"

#include <algorithm>

namespace QVXCore {
namespace {

constexpr std::size_t blockSize = 16384;

const char16_t* errorMessage(int result)
{
    switch (result) {
    case Z_STREAM_ERROR:
        return u"ZLIB stream error occured";
    case Z_DATA_ERROR:
        return u"ZLIB data error occured";
    case Z_MEM_ERROR:
        return u"ZLIB memory error occured";
    case Z_BUF_ERROR:
        return u"ZLIB buffer error occured";
    default:
        return u"Unexpected ZLIB error occured";
    }
}

}

struct QVXCompressingInputStream::State {
    Deflater zlib;
    bool hasMoreOutput = false;
    bool finished = false;
    std::span<const unsigned char> unread; // part of `output`
    unsigned char input[blockSize];
    unsigned char output[blockSize];
};

QVXCompressingInputStream::QVXCompressingInputStream(QVXInputStream* source, int)
    : source_(source),
      state_(source ? new (std::nothrow) State : nullptr)
{
    if (state_ && state_->zlib.start(Z_DEFAULT_COMPRESSION, MAX_MEM_LEVEL) != Z_OK) state_.reset();
}

QVXCompressingInputStream::~QVXCompressingInputStream() = default;

std::uint64_t QVXCompressingInputStream::available()
{
    if (!state_) QVX_THROW(QVXIOException, u"Compression stream failed to initialize");
    if (!state_->unread.empty()) return state_->unread.size();
    if (state_->finished) return 0;
    const std::uint64_t plain = state_->zlib.avail_in + source_->available();
    return plain ? plain : blockSize; // the source may report 0 before its end
}

std::uint64_t QVXCompressingInputStream::read(void* buffer, std::uint64_t bytes)
{
    if (!state_) QVX_THROW(QVXIOException, u"The compression stream failed to initialize");
    State& s = *state_;
    while (s.unread.empty() && !s.finished) {
        if (!s.hasMoreOutput) {
            s.zlib.next_in = s.input;
            s.zlib.avail_in = static_cast<uInt>(source_->read(s.input, blockSize));
            s.finished = s.zlib.avail_in == 0;
            if (s.finished) break;
        }
        s.zlib.next_out = s.output;
        s.zlib.avail_out = blockSize;
        const int result = deflate(&s.zlib, Z_SYNC_FLUSH);
        if (result != Z_OK && result != Z_BUF_ERROR) QVX_THROW(QVXIOException, errorMessage(result));
        s.hasMoreOutput = s.zlib.avail_out == 0;
        s.unread = {s.output, blockSize - s.zlib.avail_out};
    }
    return readFrom(s.unread, buffer, bytes);
}

std::int64_t QVXCompressingInputStream::seek(int, std::int64_t)
{
    QVX_THROW(QVXNotImplementedException, u"Seeking not permitted on this stream");
}

struct QVXDecompressingInputStream::State {
    Inflater zlib;
    int result = Z_OK;                     // Z_STREAM_END at the end, or an error
    std::span<const unsigned char> unread; // part of `output`
    unsigned char input[blockSize];
    unsigned char output[blockSize];

    std::uint64_t fill(QVXInputStream& source, unsigned char* out, std::uint64_t room);
};

// Decompresses until `out` is full or the data ends. Returns the number of bytes.
std::uint64_t QVXDecompressingInputStream::State::fill(QVXInputStream& source, unsigned char* out, std::uint64_t room)
{
    std::uint64_t done = 0;
    // This loop ends: if inflate makes no progress, it does not return Z_OK.
    while (done < room && result == Z_OK) {
        if (zlib.avail_in == 0) {
            zlib.next_in = input;
            zlib.avail_in = static_cast<uInt>(source.read(input, blockSize));
        }
        const auto step = static_cast<uInt>(std::min<std::uint64_t>(room - done, 1 << 30));
        zlib.next_out = out + done;
        zlib.avail_out = step;
        const bool betweenBlocks = zlib.total_in == 0 || zlib.data_type & 128; // only here the data may end
        result = inflate(&zlib, Z_SYNC_FLUSH);
        done += step - zlib.avail_out;
        if (result == Z_BUF_ERROR) result = betweenBlocks ? Z_STREAM_END : Z_DATA_ERROR; // the source has ended
    }
    return done;
}

QVXDecompressingInputStream::QVXDecompressingInputStream(QVXInputStream* source)
    : source_(source),
      state_(source ? new (std::nothrow) State : nullptr)
{
    if (state_ && state_->zlib.start() != Z_OK) state_.reset();
}

QVXDecompressingInputStream::~QVXDecompressingInputStream() = default;

std::uint64_t QVXDecompressingInputStream::available()
{
    if (!state_) QVX_THROW(QVXIOException, u"Decompression stream failed to initialize");
    if (!state_->unread.empty()) return state_->unread.size();
    if (state_->result == Z_OK) return source_->available();
    return state_->result == Z_STREAM_END ? 0 : 1; // 1, so that the caller reads on and gets the error
}

std::uint64_t QVXDecompressingInputStream::read(void* buffer, std::uint64_t bytes)
{
    if (!state_) QVX_THROW(QVXIOException, u"Decompression stream failed to initialize");
    State& s = *state_;
    auto* const out = static_cast<unsigned char*>(buffer);
    std::uint64_t done = readFrom(s.unread, out, bytes);
    done += s.fill(*source_, out + done, bytes - done);
    if (done < bytes && s.result == Z_DATA_ERROR) QVX_THROW(QVXZlibDataException, errorMessage(s.result));
    if (done < bytes && s.result != Z_STREAM_END) QVX_THROW(QVXIOException, errorMessage(s.result));
    // Decompress the next block already, so that available() knows whether there is more.
    if (s.unread.empty()) s.unread = {s.output, s.fill(*source_, s.output, blockSize)};
    return done;
}

std::int64_t QVXDecompressingInputStream::seek(int, std::int64_t)
{
    QVX_THROW(QVXNotImplementedException, u"Seeking not permitted on this stream");
}

}
