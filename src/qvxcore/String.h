// The toolkit's text: UTF-16 inside, UTF-8 and wide text in and out.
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
    QVXString(const wchar_t*) = delete; // a forgotten u before the literal

    QVXString& operator=(const char* utf8);
    QVXString& operator=(const char16_t* text);
    void destroy(); // empties it

    // Null for an empty string.
    operator const char16_t*() const { return text_.empty() ? nullptr : text_.c_str(); }
    // Else these would be made of that pointer, and fail without it.
    explicit operator std::u16string_view() const { return text_; }
    explicit operator std::u16string() const { return text_; }
    std::u16string_view view() const { return text_; }
    std::size_t length() const { return text_.size(); }
    std::size_t bytes() const { return 2 * text_.size(); }
    bool empty() const { return text_.empty(); }

    // Encodes as EncodeUTF8 does. The second form allocates; the caller releases with delete[].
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

    // Converters on the caller's buffers. Sizes are in bytes, also of wide text. Each returns the bytes written without
    // the terminator that follows them; with a null output it only counts.

    // Every unit is encoded alone, so a surrogate pair becomes twice three bytes. Passwords and entry names have become
    // keys that way; for what the system reads, use toUtf8.
    static std::size_t EncodeUTF8(const char16_t* in, std::size_t inBytes, char* out, std::size_t outBytes);
    // Takes real UTF-8 as well as the above; what is neither becomes U+FFFD. Needs an output.
    static std::size_t DecodeUTF8(const char* in, std::size_t inBytes, char16_t* out, std::size_t outBytes);
    // Returns characters and writes no terminator. The unpadded form has '_' in place of '/'.
    static std::size_t EncodeBase64(const void* in, std::size_t inBytes, char* out, std::size_t outChars, bool padded);
    // Characters that XML cannot hold become U+FFFD. The narrow form takes each byte for a character.
    static std::size_t EncodeXML(const char* in, std::size_t inBytes, char* out, std::size_t outBytes);
    static std::size_t EncodeXML(const char16_t* in, std::size_t inBytes, char16_t* out, std::size_t outBytes);

    // Takes any single character for the decimal separator, whatever the locale.
    static double StringToDouble(const char* text);
    static double StringToDouble(const char16_t* text);
    // Puts a point where another character stands between two digits. Returns the text.
    static char16_t* RepairDecimalSeparators(char16_t* text);

    // The index of what is sought, or -1. A reverse search counts its offset from the end.
    static int Find(const char16_t* text, char16_t ch, int offset, bool reverse);
    static int Find(const char16_t* text, const char16_t* sub);
    static int FindLast(const char16_t* text, char16_t ch);

private:
    std::u16string text_;
};

}
