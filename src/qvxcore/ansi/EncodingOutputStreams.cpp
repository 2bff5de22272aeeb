#include "qvxcore/EncodingOutputStreams.h"

#include "qvxcore/String.h"
#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace QVXCore {
namespace {

template<class Char> std::basic_string<Char> copyOf(const void* text, std::uint64_t bytes)
{
    std::basic_string<Char> copy(bytes / sizeof(Char), 0);
    if (!copy.empty()) std::memcpy(copy.data(), text, copy.size() * sizeof(Char));
    return copy;
}

// Returns false if the stream did not accept everything.
template<class Char> bool writeEscaped(QVXOutputStream& stream, const std::basic_string<Char>& text)
{
    const std::size_t bytes = text.size() * sizeof(Char);
    const std::size_t size = QVXString::EncodeXML(text.c_str(), bytes, nullptr, 0);
    // EncodeXML rejects a buffer that is smaller than the text, even if the result would fit.
    std::basic_string<Char> escaped(std::max(size, bytes) / sizeof(Char) + 1, 0);
    QVXString::EncodeXML(text.c_str(), bytes, escaped.data(), escaped.size() * sizeof(Char));
    return stream.write(escaped.data(), size) == size;
}

}

QVXXMLEncodingOutputStream::QVXXMLEncodingOutputStream(bool wide, QVXOutputStream* stream, bool owns)
    : wide_(wide),
      stream_(stream, owns)
{
}

void QVXXMLEncodingOutputStream::attach(QVXOutputStream* stream) { stream_ = stream; }

void QVXXMLEncodingOutputStream::flush()
{
    if (!stream_) QVX_THROW(QVXNullPointerException, u"No stream to flush");
    stream_->flush();
}

std::uint64_t QVXXMLEncodingOutputStream::write(const void* text, std::uint64_t bytes)
{
    if (!stream_) QVX_THROW(QVXNullPointerException, u"No stream to write to");
    if (bytes == 0) return 0;
    try {
        if (wide_ ? writeEscaped(*stream_, copyOf<char16_t>(text, bytes))
                  : writeEscaped(*stream_, copyOf<char>(text, bytes)))
            return bytes;
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate buffer")
    QVX_THROW(QVXIOException, u"Failed to write to the output stream");
}

QVXUTF8EncodingOutputStream::QVXUTF8EncodingOutputStream(QVXOutputStream* stream, bool owns) : stream_(stream, owns) {}

void QVXUTF8EncodingOutputStream::attach(QVXOutputStream* stream) { stream_ = stream; }

void QVXUTF8EncodingOutputStream::flush()
{
    if (!stream_) QVX_THROW(QVXNullPointerException, u"No stream to flush");
    stream_->flush();
}

std::uint64_t QVXUTF8EncodingOutputStream::write(const void* text, std::uint64_t bytes)
{
    if (!stream_) QVX_THROW(QVXNullPointerException, u"No stream to write to");
    try {
        const std::string utf8 = toUtf8(copyOf<char16_t>(text, bytes));
        if (stream_->write(utf8.data(), utf8.size()) == utf8.size()) return bytes;
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate buffer")
    QVX_THROW(QVXIOException, u"Failed to write to the output stream");
}

}
