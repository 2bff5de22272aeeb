// Writes and reads the fields of a handler in the text form, each on its own line: `<Tag> "value" </Tag>`. Every
// function can return TK_Pending at any byte. The next call continues from there.
#pragma once

#include "qvx/q3dtk/Array.h"
#include "qvx/q3dtk/StreamFileToolkit.h"

#include <string>
#include <string_view>

namespace q3dtk {

// The type of a value decides how it is formatted. Besides integers and the floats of an array, there are these types:
struct SingleFloat {
    float value; // not in an array; usually has six decimals
};
enum class HexByte : std::uint8_t {};  // two hexadecimal digits
enum class HexWord : std::uint32_t {}; // 0x and eight hexadecimal digits

void append_text(std::string& to, std::int32_t v);
void append_text(std::string& to, float v);
void append_text(std::string& to, SingleFloat v);
void append_text(std::string& to, HexByte v);
void append_text(std::string& to, HexWord v);

bool parse_text(std::string_view word, std::int32_t& v);
bool parse_text(std::string_view word, float& v);
bool parse_text(std::string_view word, HexByte& v);
bool parse_text(std::string_view word, HexWord& v);
// Keeps the low bits: 40000 and -25536 are the same 16 bits.
template<class Small> bool parse_text(std::string_view word, Small& v)
{
    std::int32_t wide = 0;
    const bool good = parse_text(word, wide);
    v = Small(wide);
    return good;
}

// Whether the opcode has no fields, so that its element is `<TKE_Name/>`.
bool is_empty_element(unsigned char opcode);

class TextForm {
public:
    void reset()
    {
        depth_ = stage_ = index_ = 0;
        has_tag_ = false;
        text_.clear();
    }

    TK_Status write_element(BStreamFileToolkit& tk, unsigned char opcode, bool is_end);
    TK_Status end_element(BStreamFileToolkit& tk, unsigned char opcode); // reads the end tag

    TK_Status write_group(BStreamFileToolkit& tk, const char* tag, bool is_end);
    TK_Status read_group(BStreamFileToolkit& tk); // accepts any tag
    void indent(int tabs) { depth_ += tabs; }

    // Checks whether the next tag is the given one, without consuming it.
    TK_Status find_tag(BStreamFileToolkit& tk, const char* tag, bool& found);

    // An array is n values separated by blanks. An empty array is one quotation mark instead of two.
    template<class Value> TK_Status write(BStreamFileToolkit& tk, const char* tag, const void* values, std::int32_t n);
    template<class Value, class T>
    TK_Status read(BStreamFileToolkit& tk, const char* tag, const BValues<T>& to, std::int32_t n)
    {
        return read_while<Value>(tk, tag, to, [&] { return index_ < n; });
    }
    template<class Value, class T, class More>
    TK_Status read_while(BStreamFileToolkit& tk, const char* tag, const BValues<T>& to, const More& more);

    // The tags and quotes around the raw bytes of a text.
    TK_Status write_opening(BStreamFileToolkit& tk, const char* tag);
    TK_Status write_closing(BStreamFileToolkit& tk, const char* tag);
    TK_Status read_opening(BStreamFileToolkit& tk, const char* tag);
    TK_Status read_closing(BStreamFileToolkit& tk, const char* tag);

    TK_Status read_line(BStreamFileToolkit& tk); // ignores the rest of the line

private:
    std::string opening(const BStreamFileToolkit& tk, const char* tag) const;
    TK_Status get_character(BStreamFileToolkit& tk, char& c);
    TK_Status get_tag(BStreamFileToolkit& tk);
    TK_Status get_expected_tag(BStreamFileToolkit& tk, const char* tag);
    TK_Status get_value(BStreamFileToolkit& tk, std::string_view& value);

    int depth_ = 0; // number of open groups, for the indentation
    int stage_ = 0;
    std::int32_t index_ = 0;
    bool has_tag_ = false; // text_ is a tag that find_tag has read ahead
    std::string text_;     // the word or tag being read
};

template<class Value>
TK_Status TextForm::write(BStreamFileToolkit& tk, const char* tag, const void* values, std::int32_t n)
{
    constexpr std::int32_t at_a_time = 4096;
    do {
        std::string piece = index_ ? std::string() : opening(tk, tag);
        const std::int32_t end = n - index_ > at_a_time ? index_ + at_a_time : n;
        for (std::int32_t i = index_; i < end; ++i) {
            Value value;
            std::memcpy(&value, static_cast<const char*>(values) + std::size_t(i) * sizeof value, sizeof value);
            append_text(piece, value);
            piece += ' ';
        }
        if (end == n) piece.back() = '"', piece.append(" </").append(tag).append(">\r\n");
        if (const TK_Status s = tk.put_bytes(piece.data(), piece.size()); s != TK_Ok) return s;
        index_ = end;
    } while (index_ < n);
    index_ = 0;
    return TK_Ok;
}

template<class Value, class T, class More>
TK_Status TextForm::read_while(BStreamFileToolkit& tk, const char* tag, const BValues<T>& to, const More& more)
{
    if (stage_ == 0) {
        if (const TK_Status s = get_expected_tag(tk, tag); s != TK_Ok) return s;
        if (to.owner && !to.owner->resize(0)) return tk.Error(no_memory);
        stage_ = 1;
    }
    for (; more(); ++index_) {
        std::string_view word;
        if (const TK_Status s = get_value(tk, word); s != TK_Ok) return s;
        Value value;
        if (!parse_text(word, value)) return tk.Error(nullptr);
        text_.clear();
        if (!to.owner)
            std::memcpy(reinterpret_cast<char*>(to.data) + std::size_t(index_) * sizeof value, &value, sizeof value);
        else if (!to.owner->append(reinterpret_cast<const T*>(&value), sizeof value / sizeof(T)))
            return tk.Error(no_memory);
    }
    // Reads the closing tag and, for an empty array, its only quotation mark.
    if (const TK_Status s = get_tag(tk); s != TK_Ok) return s;
    text_.clear();
    stage_ = index_ = 0;
    return TK_Ok;
}

}
