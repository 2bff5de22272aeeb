#include "qvx/q3dtk/TextForm.h"
#include "qvx/q3dtk/OpcodeNames.h"

#include <charconv>
#include <cmath>

namespace q3dtk {

namespace {

constexpr std::size_t max_word_length = 1024;

// Formats like printf, but does not depend on the locale.
template<class... How> void append_number(std::string& to, auto v, How... how)
{
    char buffer[64];
    to.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, v, how...).ptr);
}

void append_hex(std::string& to, std::uint32_t v, int digits)
{
    while (digits--)
        to += "0123456789ABCDEF"[v >> 4 * digits & 15];
}

bool parse_number(std::string_view word, auto& v, auto... how)
{
    if (word.starts_with('+') && !word.starts_with("+-")) word.remove_prefix(1); // from_chars only accepts a minus
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), v, how...);
    return error == std::errc{} && end == word.data() + word.size();
}

std::string tabs(int n) { return std::string(std::size_t(std::max(n, 0)), '\t'); }

}

void append_text(std::string& to, std::int32_t v) { append_number(to, v); }
void append_text(std::string& to, float v) { append_number(to, v, std::chars_format::general, 6); }
void append_text(std::string& to, SingleFloat v)
{
    // Six decimals, unless they would lose what six significant digits keep.
    const bool small = v.value != 0 && std::abs(v.value) < 0.1f;
    append_number(to, v.value, small ? std::chars_format::general : std::chars_format::fixed, 6);
}
void append_text(std::string& to, HexByte v) { append_hex(to, std::uint32_t(v), 2); }
void append_text(std::string& to, HexWord v) { append_hex(to += "0x", std::uint32_t(v), 8); }

bool parse_text(std::string_view word, std::int32_t& v) { return parse_number(word, v); }
bool parse_text(std::string_view word, float& v)
{
    double wide = 0; // so that numbers that are too small for a float become 0
    if (!parse_number(word, wide)) return false;
    v = float(wide);
    return std::isfinite(v) || !std::isfinite(wide);
}
bool parse_text(std::string_view word, HexByte& v)
{
    std::uint8_t byte = 0;
    const bool good = parse_number(word, byte, 16);
    v = HexByte(byte);
    return good;
}
bool parse_text(std::string_view word, HexWord& v)
{
    std::uint32_t wide = 0;
    const bool good = word.starts_with("0x") && parse_number(word.substr(2), wide, 16);
    v = HexWord(wide);
    return good;
}

bool is_empty_element(unsigned char opcode)
{
    return opcode <= 1 || std::string_view(")Zzq9:").find(char(opcode)) != std::string_view::npos;
}

TK_Status TextForm::write_element(BStreamFileToolkit& tk, unsigned char opcode, bool is_end)
{
    std::string line = tabs(tk.tab_level) + (is_end ? "</TKE_" : "<TKE_") + opcode_name(opcode);
    line += is_empty_element(opcode) ? "/>" : ">";
    if (opcode != ';' || is_end) line += "\r\n"; // a comment follows on the same line
    const TK_Status s = tk.put_bytes(line.data(), line.size());
    if (s == TK_Ok) tk.count_opcode(opcode);
    return s;
}

TK_Status TextForm::end_element(BStreamFileToolkit& tk, unsigned char opcode)
{
    if (is_empty_element(opcode) || opcode == ';') return TK_Ok; // a comment has already read its end tag
    return read_group(tk);
}

TK_Status TextForm::write_group(BStreamFileToolkit& tk, const char* tag, bool is_end)
{
    const std::string line = tabs(tk.tab_level + 1 + depth_ - is_end) + (is_end ? "</" : "<") + tag + ">\r\n";
    const TK_Status s = tk.put_bytes(line.data(), line.size());
    if (s == TK_Ok) depth_ += is_end ? -1 : 1;
    return s;
}

TK_Status TextForm::read_group(BStreamFileToolkit& tk)
{
    const TK_Status s = get_tag(tk);
    if (s == TK_Ok) text_.clear();
    return s;
}

std::string TextForm::opening(const BStreamFileToolkit& tk, const char* tag) const
{
    return tabs(tk.tab_level + 1 + depth_) + '<' + tag + "> \"";
}

TK_Status TextForm::write_opening(BStreamFileToolkit& tk, const char* tag)
{
    const std::string start = opening(tk, tag);
    return tk.put_bytes(start.data(), start.size());
}

TK_Status TextForm::write_closing(BStreamFileToolkit& tk, const char* tag)
{
    const std::string end = std::string("\" </") + tag + ">\r\n";
    return tk.put_bytes(end.data(), end.size());
}

inline TK_Status TextForm::get_character(BStreamFileToolkit& tk, char& c)
{
    return text_.size() > max_word_length ? tk.Error("a word is too long") : tk.get_bytes(&c, 1);
}

// Reads a tag, with the white space before it and the blank or line end after its '>'. Tags can contain blanks.
TK_Status TextForm::get_tag(BStreamFileToolkit& tk)
{
    for (char c = 0; !has_tag_;) {
        if (const TK_Status s = get_character(tk, c); s != TK_Ok) return s;
        if ((c == ' ' || c == '\n') && text_.ends_with('>')) break;
        if (c == ' ' ? !text_.empty() : c != '\r' && c != '\n' && c != '\t' && c != '\0') text_ += c;
    }
    has_tag_ = false;
    return TK_Ok;
}

TK_Status TextForm::find_tag(BStreamFileToolkit& tk, const char* tag, bool& found)
{
    if (const TK_Status s = get_tag(tk); s != TK_Ok) return s;
    has_tag_ = true;
    const std::string expected = std::string("<") + tag + '>';
    found = equals_ignoring_case(text_, expected);
    if (found) text_ = expected; // the field expects the exact spelling
    return TK_Ok;
}

TK_Status TextForm::get_expected_tag(BStreamFileToolkit& tk, const char* tag)
{
    if (const TK_Status s = get_tag(tk); s != TK_Ok) return s;
    const std::string found = std::exchange(text_, {});
    if (found == std::string("<") + tag + '>') return TK_Ok;
    return tk.report("expected %s not found", tag);
}

// Reads one value, without the quotes around the whole array.
TK_Status TextForm::get_value(BStreamFileToolkit& tk, std::string_view& value)
{
    for (char c = 0;;) { // ends, because each turn reads a byte and the length of a word is limited
        if (const TK_Status s = get_character(tk, c); s != TK_Ok) return s;
        if (c == ' ' || c == '\n') break;
        if (c != '\r') text_ += c;
    }
    value = text_;
    if (value.starts_with('"')) value.remove_prefix(1);
    value = value.substr(0, value.find('"'));
    return TK_Ok;
}

TK_Status TextForm::read_opening(BStreamFileToolkit& tk, const char* tag)
{
    if (stage_ == 0) {
        if (const TK_Status s = get_expected_tag(tk, tag); s != TK_Ok) return s;
        stage_ = 1;
    }
    char quote;
    if (const TK_Status s = tk.get_bytes(&quote, 1); s != TK_Ok) return s;
    stage_ = 0;
    return TK_Ok;
}

TK_Status TextForm::read_closing(BStreamFileToolkit& tk, const char* tag)
{
    if (const TK_Status s = get_tag(tk); s != TK_Ok) return s;
    const std::string end = std::exchange(text_, {});
    if (!end.starts_with("\" ")) return tk.Error("expected \"  not found");
    return end == std::string("\" </") + tag + '>' ? TK_Ok : tk.report("expected %s not found", tag);
}

TK_Status TextForm::read_line(BStreamFileToolkit& tk)
{
    for (char c = 0; c != '\n';)
        if (const TK_Status s = tk.get_bytes(&c, 1); s != TK_Ok) return s;
    return TK_Ok;
}

}
