#include "qvxcore/String.h"

#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"
#include "qvxcore/ansi/XMLEscape.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace QVXCore {
namespace {

std::string_view viewOf(const char* text) { return text ? text : std::string_view(); }
std::u16string_view viewOf(const char16_t* text) { return text ? text : std::u16string_view(); }

}

QVXString::QVXString(const char* utf8) : QVXString(utf8, viewOf(utf8).size()) {}

QVXString::QVXString(const char* utf8, std::size_t bytes)
{
    try {
        appendUtf16(text_, {utf8, bytes});
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate new heap buffer")
}

QVXString::QVXString(const char16_t* text) : QVXString(viewOf(text)) {}

QVXString::QVXString(std::u16string_view text)
{
    try {
        text_ = text;
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate new heap buffer")
}

QVXString& QVXString::operator=(const char* utf8) { return *this = QVXString(utf8); }

QVXString& QVXString::operator=(const char16_t* text)
{
    try {
        text_ = viewOf(text); // `text` may point into text_
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate new heap buffer")
    return *this;
}

void QVXString::destroy() { std::u16string().swap(text_); }

std::size_t QVXString::getUTF8(char* out, std::size_t size) const
{
    if (empty()) return 0;
    if (!out || size == 0) QVX_THROW(QVXInvalidArgumentException, u"No output buffer provided");
    return EncodeUTF8(text_.data(), bytes(), out, size);
}

std::size_t QVXString::getUTF8(char** out) const
{
    if (!out) QVX_THROW(QVXInvalidArgumentException, u"No output buffer provided");
    const std::size_t size = 3 * length() + 1;
    try {
        *out = new char[size]();
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate buffer")
    return getUTF8(*out, size);
}

bool QVXString::operator==(const char16_t* text) const { return text_ == viewOf(text); }

void QVXString::append(const QVXString& other)
{
    try {
        text_ += other.text_;
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate new heap buffer")
}

void QVXString::append(const char16_t* text)
{
    try {
        if (text) text_ += text;
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate new heap buffer")
}

void QVXString::append(const char* utf8)
{
    try {
        appendUtf16(text_, viewOf(utf8));
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate decoding buffer")
}

QVXString QVXString::substring(std::size_t start, std::size_t count) const
{
    if (start >= length()) QVX_THROW(QVXInvalidArgumentException, u"Invalid starting position");
    return QVXString(view().substr(start, count));
}

int QVXString::find(char16_t ch, int offset, bool reverse) const { return Find(*this, ch, offset, reverse); }

std::size_t QVXString::EncodeUTF8(const char16_t* in, std::size_t inBytes, char* out, std::size_t outBytes)
{
    std::size_t count = 0;
    for (std::size_t i = 0; i < inBytes / 2 && in[i]; ++i) {
        char encoded[4];
        const std::size_t length = encodeUtf8(in[i], encoded);
        if (out && count + length + 1 > outBytes) QVX_THROW(QVXOverflowException, u"Buffer too small");
        if (out) std::copy_n(encoded, length, out + count);
        count += length;
    }
    if (out && outBytes > 0) out[count] = 0;
    return count;
}

std::size_t QVXString::DecodeUTF8(const char* in, std::size_t inBytes, char16_t* out, std::size_t outBytes)
{
    const std::u16string text = toUtf16({in, inBytes});
    if (2 * text.size() + 2 > outBytes) QVX_THROW(QVXOverflowException, u"Buffer too small.");
    out[text.copy(out, text.size())] = 0;
    return 2 * text.size();
}

std::size_t QVXString::EncodeBase64(const void* in, std::size_t inBytes, char* out, std::size_t outChars, bool padded)
{
    const char* const alphabet = padded ? "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"
                                        : "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+_";
    const auto* const bytes = static_cast<const unsigned char*>(in);
    std::size_t count = 0;
    for (std::size_t i = 0; i < inBytes; i += 3) {
        const std::size_t left = std::min<std::size_t>(inBytes - i, 3);
        const std::size_t length = padded ? 4 : left + 1;
        if (out) {
            if (count + length > outChars) QVX_THROW(QVXOverflowException, u"Buffer too small");
            std::uint32_t group = 0;
            for (std::size_t k = 0; k < 3; ++k)
                group = group << 8 | (k < left ? bytes[i + k] : 0);
            for (std::size_t k = 0; k < length; ++k)
                out[count + k] = k <= left ? alphabet[group >> (18 - 6 * k) & 0x3F] : '=';
        }
        count += length;
    }
    return count;
}

namespace {

// Writes escaped characters to `out`, or only counts them if `out` is null.
template<class Char> struct XMLSink {
    Char* out;
    std::size_t room; // in characters, with the terminator
    std::size_t count = 0;
    bool tooSmall = false;

    void put(char32_t c)
    {
        char text[12];
        const std::size_t length = escapeXML(c, 2 * sizeof(Char), text);
        if (out && count + length + 1 > room)
            tooSmall = true;
        else if (out)
            std::copy_n(text, length, out + count);
        count += length;
    }
};

}

std::size_t QVXString::EncodeXML(const char* in, std::size_t inBytes, char* out, std::size_t outBytes)
{
    if (!in || inBytes == 0) QVX_THROW(QVXInvalidArgumentException, u"Invalid argument");
    XMLSink<char> sink{out, outBytes};
    for (std::size_t i = 0; i < inBytes && !sink.tooSmall; ++i)
        if (in[i]) sink.put(static_cast<unsigned char>(in[i]));
    if (sink.tooSmall || (out && outBytes < inBytes))
        QVX_THROW(QVXOverflowException, u"XML buffer provided is too small");
    if (out) out[sink.count] = 0;
    return sink.count;
}

std::size_t QVXString::EncodeXML(const char16_t* in, std::size_t inBytes, char16_t* out, std::size_t outBytes)
{
    if (!in || inBytes == 0) QVX_THROW(QVXInvalidArgumentException, u"Invalid argument");
    XMLSink<char16_t> sink{out, outBytes / 2};
    for (std::u16string_view rest = in; !rest.empty() && !sink.tooSmall;) {
        const char32_t c = takeCharacter(rest);
        if (isLeadSurrogate(c)) QVX_THROW(QVXInvalidArgumentException, u"Not a valid Unicode string");
        sink.put(c);
    }
    if (sink.tooSmall || (out && outBytes < inBytes))
        QVX_THROW(QVXOverflowException, u"XML buffer provided is too small");
    if (out) out[sink.count] = 0;
    return 2 * sink.count;
}

namespace {

template<class Char> double toDouble(const Char* text)
{
    if (!text) return 0;
    while (*text == ' ' || (*text >= '\t' && *text <= '\r'))
        ++text;
    const bool negative = *text == '-';
    if (negative || *text == '+') ++text;
    std::string number; // the number in the form that from_chars accepts
    const auto isDigit = [](Char c) { return c >= '0' && c <= '9'; };
    const auto takeDigits = [&] {
        for (; isDigit(*text); ++text)
            number += static_cast<char>(*text);
    };
    takeDigits();
    const std::size_t point = number.size();
    if (*text && *text != 'e' && *text != 'E') {
        number += '.';
        ++text;
        takeDigits();
    }
    const std::size_t first = number.find_first_of("123456789");
    if (first == std::string::npos) return negative ? -0.0 : 0.0;

    std::int64_t exponent = 0;
    if (*text == 'e' || *text == 'E') {
        const bool small = *++text == '-';
        if (*text && !isDigit(*text)) ++text;
        for (; isDigit(*text); ++text)
            exponent = std::min<std::int64_t>(10 * exponent + (*text - '0'), std::numeric_limits<int>::max());
        if (small) exponent = -exponent;
        number += 'e' + std::to_string(exponent);
    }
    double value = 0;
    if (std::from_chars(number.data(), number.data() + number.size(), value).ec == std::errc::result_out_of_range) {
        const std::int64_t magnitude = static_cast<std::int64_t>(point - first) + exponent;
        value = magnitude > 0 ? HUGE_VAL : 0; // too large or too small
    }
    return negative ? -value : value;
}

}

double QVXString::StringToDouble(const char* text) { return toDouble(text); }
double QVXString::StringToDouble(const char16_t* text) { return toDouble(text); }

char16_t* QVXString::RepairDecimalSeparators(char16_t* text)
{
    const auto isDigit = [](char16_t c) { return c >= u'0' && c <= u'9'; };
    for (char16_t* c = text; c && c[0] && c[1] && c[2]; ++c)
        if (isDigit(c[0]) && !isDigit(c[1]) && c[1] > 0x20 && c[1] != 0x7F && isDigit(c[2])) {
            c[1] = u'.';
            c += 2; // skip the next digit: "1,2,3" becomes "1.2,3"
        }
    return text;
}

int QVXString::Find(const char16_t* text, char16_t ch, int offset, bool reverse)
{
    if (offset < 0) QVX_THROW(QVXInvalidArgumentException, u"iOffset must be greater than or equal to zero.");
    const std::u16string_view all = viewOf(text);
    const std::size_t start = static_cast<std::size_t>(offset);
    if (start >= all.size()) return -1;
    return static_cast<int>(reverse ? all.rfind(ch, all.size() - 1 - start) : all.find(ch, start));
}

int QVXString::Find(const char16_t* text, const char16_t* sub)
{
    if (!text || !sub || !*sub) return -1;
    return static_cast<int>(viewOf(text).find(sub));
}

int QVXString::FindLast(const char16_t* text, char16_t ch) { return static_cast<int>(viewOf(text).rfind(ch)); }

}
