// The toolkit's string class. It stores UTF-16, and converts from and to UTF-8.
#pragma once

#include "qvxcore/CoreMemory.h"

#include <compare>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace QVXCore {

class QVXString : public QVXCoreMemory {
public:
    QVXString() = default;
    QVXString(const char* utf8);
    QVXString(const char* utf8, std::size_t bytes);
    QVXString(const char16_t* text);
    explicit QVXString(std::u16string_view text);
    QVXString(const wchar_t*) = delete; // write u"..." instead of L"..."

    QVXString& operator=(const char* utf8);
    QVXString& operator=(const char16_t* text);
    void destroy(); // also frees the memory

    // Null for an empty string.
    operator const char16_t*() const { return text_.empty() ? nullptr : text_.c_str(); }
    // Without these two, a std::u16string would be made from the pointer above, which fails for an empty string. They
    // are not explicit, because g++ 14 prefers the pointer to explicit conversions.
    operator std::u16string_view() const { return text_; }
    operator std::u16string() const { return text_; }
    std::u16string_view view() const { return text_; }
    std::size_t length() const { return text_.size(); }
    std::size_t bytes() const { return 2 * text_.size(); }
    bool empty() const { return text_.empty(); }

    // Both encode like EncodeUTF8. The second one allocates a buffer, which the caller releases with delete[].
    std::size_t getUTF8(char* out, std::size_t size) const;
    std::size_t getUTF8(char** out) const;

    bool operator==(const QVXString& other) const { return text_ == other.text_; }
    bool operator==(const char16_t* text) const;
    std::strong_ordering operator<=>(const QVXString& other) const { return text_ <=> other.text_; } // by code unit

    void append(const QVXString& other);
    void append(const char16_t* text);
    void append(const char* utf8);

    QVXString substring(std::size_t start, std::size_t count = SIZE_MAX) const;
    int find(char16_t ch, int offset = 0, bool reverse = false) const;

    // Conversions between buffers of the caller. All sizes are in bytes, also for wide text. The functions return the
    // number of bytes written, without the terminator that follows. With a null output they only count.

    // Encodes each half of a surrogate pair separately, in three bytes, which is not valid UTF-8. Archives store entry
    // names in this form, and encryption keys are made from it, so it must not change. For everything else, use toUtf8
    // (Utf.h).
    static std::size_t EncodeUTF8(const char16_t* in, std::size_t inBytes, char* out, std::size_t outBytes);
    // Accepts valid UTF-8 as well as the output of EncodeUTF8. Invalid bytes become U+FFFD. `out` must not be null.
    static std::size_t DecodeUTF8(const char* in, std::size_t inBytes, char16_t* out, std::size_t outBytes);
    // Returns the number of characters and writes no terminator. The unpadded form uses '_' instead of '/'.
    static std::size_t EncodeBase64(const void* in, std::size_t inBytes, char* out, std::size_t outChars, bool padded);
    // Escape text for XML. Characters that XML does not allow become U+FFFD, but an unpaired lead surrogate throws. In
    // narrow text, each byte is one Latin-1 character. Wide text is read up to its terminator, whatever `inBytes` says.
    static std::size_t EncodeXML(const char* in, std::size_t inBytes, char* out, std::size_t outBytes);
    static std::size_t EncodeXML(const char16_t* in, std::size_t inBytes, char16_t* out, std::size_t outBytes);

    // Accept any single character as the decimal separator, whatever the locale.
    static double StringToDouble(const char* text);
    static double StringToDouble(const char16_t* text);
    // Replaces any single character that separates two digits, except a blank, with a point. Returns `text`.
    static char16_t* RepairDecimalSeparators(char16_t* text);

    // Return the index of the match, or -1. In a reverse search, the offset counts from the end.
    static int Find(const char16_t* text, char16_t ch, int offset, bool reverse);
    static int Find(const char16_t* text, const char16_t* sub);
    static int FindLast(const char16_t* text, char16_t ch);

private:
    std::u16string text_;
};

}
