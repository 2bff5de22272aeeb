#include "qvxcore/XMLSerializer.h"

#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"
#include "qvxcore/XMLParser.h"
#include "qvxcore/ansi/XMLEscape.h"

#include <algorithm>
#include <cassert>
#include <charconv>
#include <cmath>
#include <limits>
#include <utility>

namespace QVXCore {
namespace {

template<std::integral Number> char* print(Number number, char (&out)[32])
{
    return std::to_chars(out, std::end(out), number).ptr;
}

// Prints enough digits to read back exactly the same number.
template<std::floating_point Number> char* print(Number number, char (&out)[32])
{
    constexpr int digits = std::numeric_limits<Number>::max_digits10;
    return std::to_chars(out, std::end(out), number, std::chars_format::general, digits).ptr;
}

}

// Encodes text into a buffer, which is written to the attached stream when it is full.
class QVXXMLSerializer::XMLOutputStream {
public:
    explicit XMLOutputStream(QVXOutputStream* stream) : stream_(stream) {}

    void markup(std::string_view text)
    {
        reserve(text.size());
        used_ += text.copy(block_ + used_, text.size());
    }
    void text(std::u16string_view text);
    void name(std::u16string_view prefix, std::u16string_view name);
    void copy(QVXInputStream& stream);
    void flush();

private:
    void reserve(std::size_t bytes)
    {
        if (used_ + bytes > sizeof block_) write();
    }
    void write();

    QVXOutputStream* stream_;
    std::size_t used_ = 0;
    char block_[16384];
};

void QVXXMLSerializer::XMLOutputStream::write()
{
    const std::size_t bytes = std::exchange(used_, 0);
    if (stream_->write(block_, bytes) != bytes) QVX_THROW(QVXIOException, u"Failed to write to the output stream");
}

void QVXXMLSerializer::XMLOutputStream::flush()
{
    write();
    stream_->flush();
}

void QVXXMLSerializer::XMLOutputStream::copy(QVXInputStream& stream)
{
    for (;;) {
        reserve(1);
        const std::uint64_t count = stream.read(block_ + used_, sizeof block_ - used_);
        if (count == 0) return;
        used_ += count;
    }
}

// Names cannot contain numeric references, so all characters are written as they are.
void QVXXMLSerializer::XMLOutputStream::name(std::u16string_view prefix, std::u16string_view name)
{
    if (prefix.empty() && name.empty()) QVX_THROW(QVXInvalidArgumentException, u"Invalid argument");
    bool isFirst = true;
    for (const std::u16string_view part : {prefix, name})
        for (const char16_t c : part) {
            if (!isXMLNameCharacter(c, std::exchange(isFirst, false)))
                QVX_THROW(QVXInvalidArgumentException, u"XML does not allow this name");
            reserve(3);
            if (c < 0x80)
                block_[used_++] = static_cast<char>(c);
            else
                used_ += encodeUtf8(c, block_ + used_);
        }
}

void QVXXMLSerializer::XMLOutputStream::text(std::u16string_view text)
{
    constexpr std::size_t maxCharacterBytes = 12;
    constexpr std::size_t charactersPerStep = 256; // few, so that blocks are mostly filled
    for (std::size_t i = 0; i < text.size();) {
        const std::size_t end = std::min(text.size(), i + charactersPerStep);
        reserve(maxCharacterBytes * (end - i));
        char* out = block_ + used_;
        while (i < end) {
            if (isPlainXML(text[i])) {
                *out++ = static_cast<char>(text[i++]);
                continue;
            }
            std::u16string_view rest = text.substr(i);
            const char32_t c = takeCharacter(rest);
            i = text.size() - rest.size();
            if (isLeadSurrogate(c)) QVX_THROW(QVXInvalidArgumentException, u"Not a valid Unicode string");
            out += escapeXML(c, 4, out);
        }
        used_ = out - block_;
    }
}

QVXXMLSerializer::QVXXMLSerializer(QVXUUID& provider) : provider_(provider) {}

QVXXMLSerializer::~QVXXMLSerializer()
{
    try {
        detach();
    } catch (...) {
    }
}

void QVXXMLSerializer::attach(QVXOutputStream* stream)
{
    detach();
    if (!stream) return;
    try {
        stream_ = std::make_unique<XMLOutputStream>(stream);
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate buffered stream")
}

void QVXXMLSerializer::detach()
{
    // Detach the stream even if the flush fails, because it may be deleted right afterwards.
    if (const auto stream = std::move(stream_)) stream->flush();
}

void QVXXMLSerializer::emitXMLHeader()
{
    if (!stream_) QVX_THROW(QVXUnexpectedException, u"No output stream attached");
    stream_->markup("<?xml version=\"1.0\" encoding=\"utf-8\" ?>");
}

void QVXXMLSerializer::startElement(const QVXString& name, const QVXString& prefix)
{
    if (onElement) onElement(name);
    if (!stream_) QVX_THROW(QVXUnexpectedException, u"No output stream attached");
    if (starts_.size() == maxXMLDepth) QVX_THROW(QVXIllegalStateException, u"The elements are nested too deeply");
    stream_->markup(startTagOpen_ ? "><" : "<");
    stream_->name(prefix.view(), name.view());
    starts_.push_back(names_.size());
    names_.append(prefix.view()).append(name.view());
    startTagOpen_ = true;
}

// Records a namespace declaration. Returns false if it need not be written, because this element has already declared
// the prefix, or an enclosing one has declared it for the same URI.
bool QVXXMLSerializer::declare(const QVXString& prefix, const QVXString& uri)
{
    const auto known = std::find_if(
        namespaces_.rbegin(), namespaces_.rend(), [&](const Namespace& each) { return prefix.view() == each.prefix; });
    if (known != namespaces_.rend() && (known->depth == starts_.size() || uri.view() == known->uri)) return false;
    namespaces_.push_back({starts_.size(), std::u16string(prefix.view()), std::u16string(uri.view())});
    return true;
}

void QVXXMLSerializer::addAttribute(const QVXString& name, const QVXString& value, const QVXString& prefix)
{
    if (!stream_) QVX_THROW(QVXUnexpectedException, u"No output stream attached");
    if (value.empty()) return;
    if (!startTagOpen_) QVX_THROW(QVXUnexpectedException, u"No open element");
    if (prefix == u"xmlns:" && !declare(name, value)) return;
    stream_->markup(" ");
    stream_->name(prefix.view(), name.view());
    stream_->markup("=\"");
    stream_->text(value.view());
    stream_->markup("\"");
}

template<XMLNumber Number> void QVXXMLSerializer::addAttribute(
    const QVXString& name, const Number* values, std::uint64_t count, const QVXString& prefix)
{
    if (!stream_) QVX_THROW(QVXUnexpectedException, u"No output stream attached");
    if (!values) QVX_THROW(QVXInvalidArgumentException, u"No values provided for attribute");
    if (count == 0) return;
    if (!startTagOpen_) QVX_THROW(QVXUnexpectedException, u"No open element");
    if constexpr (std::floating_point<Number>)
        if (!std::all_of(values, values + count, [](Number value) { return std::isfinite(value); }))
            QVX_THROW(QVXInvalidArgumentException, u"A number is not finite");
    stream_->markup(" ");
    stream_->name(prefix.view(), name.view());
    stream_->markup("=\"");
    for (std::uint64_t i = 0; i < count; ++i) {
        char text[32];
        if (i > 0) stream_->markup(" ");
        stream_->markup({text, print(values[i], text)});
    }
    stream_->markup("\"");
}

template void QVXXMLSerializer::addAttribute(const QVXString&, const int*, std::uint64_t, const QVXString&);
template void QVXXMLSerializer::addAttribute(const QVXString&, const std::int64_t*, std::uint64_t, const QVXString&);
template void QVXXMLSerializer::addAttribute(const QVXString&, const std::uint64_t*, std::uint64_t, const QVXString&);
template void QVXXMLSerializer::addAttribute(const QVXString&, const float*, std::uint64_t, const QVXString&);
template void QVXXMLSerializer::addAttribute(const QVXString&, const double*, std::uint64_t, const QVXString&);

void QVXXMLSerializer::addCData(const QVXString& text)
{
    if (!stream_) QVX_THROW(QVXUnexpectedException, u"No output stream attached");
    if (!startTagOpen_) QVX_THROW(QVXUnexpectedException, u"No open element");
    startTagOpen_ = false;
    stream_->markup(">");
    stream_->text(text.view());
}

void QVXXMLSerializer::insertXMLStream(QVXInputStream* stream)
{
    if (!stream_) QVX_THROW(QVXUnexpectedException, u"No output stream attached");
    if (!stream) QVX_THROW(QVXUnexpectedException, u"No input stream specified");
    if (std::exchange(startTagOpen_, false)) stream_->markup(">");
    stream_->copy(*stream);
}

void QVXXMLSerializer::endElement()
{
    if (!stream_) QVX_THROW(QVXUnexpectedException, u"No output stream attached");
    if (starts_.empty()) QVX_THROW(QVXUnexpectedException, u"No open element");
    assert(starts_.back() < names_.size()); // every element has a name
    if (std::exchange(startTagOpen_, false))
        stream_->markup("/>");
    else {
        stream_->markup("</");
        stream_->name({}, std::u16string_view(names_).substr(starts_.back()));
        stream_->markup(">");
    }
    closeElement();
}

void QVXXMLSerializer::closeElement()
{
    while (!namespaces_.empty() && namespaces_.back().depth == starts_.size())
        namespaces_.pop_back();
    names_.resize(starts_.back());
    starts_.pop_back();
}

QVXXMLSerializer::Attachment::Attachment(QVXXMLSerializer& serializer, QVXOutputStream& stream)
    : serializer_(serializer),
      open_(serializer.starts_.size()),
      startTagOpen_(serializer.startTagOpen_)
{
    serializer.attach(&stream);
}

QVXXMLSerializer::Attachment::~Attachment()
{
    if (finished_) return;
    serializer_.stream_.reset();
    while (serializer_.starts_.size() > open_)
        serializer_.closeElement();
    serializer_.startTagOpen_ = startTagOpen_;
}

void QVXXMLSerializer::Attachment::finish()
{
    serializer_.detach();
    finished_ = true;
}

}
