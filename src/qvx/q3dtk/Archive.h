// Writes and reads the fields of opcode handlers, in binary and as text. A handler lists its fields once, in the member
// template `fields(ar)`. The type of the archive decides whether they are written or read, and in which form. Include
// this file only in the .cpp file of a handler family. docs/stream.md describes both forms.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"
#include "qvx/q3dtk/HandlerFamily.h"

#include <cassert>
#include <cmath>
#include <exception>
#include <initializer_list>
#include <new>

namespace q3dtk {

// Macros for field scripts. A `fields` function is a script of steps, and it can be interrupted in any of them, like a
// coroutine. If a step returns TK_Pending because it needs more room or input, the function returns. The next call
// jumps straight back to that step: it does not test conditions again, continues loops where they were, and does not
// repeat statements before the step. Therefore:
// - Local variables do not keep their values from one step to the next. Those before BSF_FIELDS are initialised by
//   every call; the compiler rejects initialised variables between two steps.
// - Every step needs a line of its own, and cannot be inside `if constexpr` or a lambda.
// - A script ends with its last line or with an error. It must not return TK_Ok between two steps.
//
// A step can itself be a script.
#define BSF_FIELDS_AT(where)                       \
    switch (int& bsf_place = (where); bsf_place) { \
    default:                                       \
        return ar.fail(nullptr);                   \
    case 0:
#define BSF_FIELDS                       \
    const auto bsf_script = ar.script(); \
    BSF_FIELDS_AT(bsf_script.place)
#define BSF_STEP(...)                                                                           \
    do {                                                                                        \
        bsf_place = __LINE__;                                                                   \
        [[fallthrough]];                                                                        \
    case __LINE__:                                                                              \
        if (const TK_Status bsf_status = (__VA_ARGS__); bsf_status != TK_Ok) return bsf_status; \
    } while (false)
#define BSF_END_AT(place) \
    bsf_place = (place);  \
    }                     \
    return TK_Ok
#define BSF_END BSF_END_AT(0)

// Instantiates a script that other files use, too. The arguments are its name and the types of its parameters after the
// archive.
#define BSF_SCRIPT(name, ...)                                    \
    template TK_Status name(Archive<true, true>&, __VA_ARGS__);  \
    template TK_Status name(Archive<true, false>&, __VA_ARGS__); \
    template TK_Status name(Archive<false, true>&, __VA_ARGS__); \
    template TK_Status name(Archive<false, false>&, __VA_ARGS__)

// The number of values in a field: a number or, in braces, a product. A negative factor or an overflow makes it -1,
// which every field rejects.
class Count {
public:
    Count(std::int64_t n) : n_(n) {}
    Count(std::initializer_list<std::int64_t> factors)
    {
        for (const std::int64_t factor : factors)
            if (n_ < 0 || factor < 0 || __builtin_mul_overflow(n_, factor, &n_)) n_ = -1;
    }
    operator std::int64_t() const { return n_; }

private:
    std::int64_t n_ = 1;
};

// Many flag words are stored in parts, and a bit in one part says that the next part follows. Returns the word with
// this bit set if there are higher bits. Callers of a writer need not set it.
constexpr std::uint32_t announce(std::uint32_t word, std::uint32_t bit) { return word >= 2 * bit ? word | bit : word; }

// How the length of a text is stored.
enum class Length {
    u8,
    u16,
    i32,
    u8_u16_i32, // a byte; after 254 come 16 more bits, after 255 come 32; "Real_Length" in the text form
    u16_i32,    // 16 bits; after 65535 come 32 more; "Real_Length" in the text form
    u8_i32,     // a byte; after 255 come 32 more bits; the same tag again in the text form
};

template<bool Writing, bool Text> class Archive {
public:
    static constexpr bool writing = Writing, reading = !Writing, text = Text;

    Archive(BStreamFileToolkit& tk, BBaseOpcodeHandler& h) : tk_(tk), h_(h) {}

    BStreamFileToolkit& toolkit() { return tk_; }
    std::int64_t& progress() { return h_.progress_; } // loop counter that survives interruptions
    TK_Status fail(const char* message) { return tk_.Error(message); }

    // The place where a script continues. Every nested script has its own.
    struct Script {
        int& depth;
        int& place;
        ~Script() { --depth; }
    };
    Script script()
    {
        assert(depth_ < std::ssize(h_.places_));
        int& place = h_.places_[depth_++];
        return {depth_, place};
    }

    // The version that decides which fields there are: the target's when writing, the stream's when reading.
    int version() const { return writing ? tk_.target_version : tk_.stream_version; }
    void needs(int v)
    {
        if constexpr (writing) h_.needs(v);
    }
    // Whether there is a field that was introduced with version v.
    bool since(int v)
    {
        if (version() < v) return false;
        needs(v);
        return true;
    }
    // The variable behind a field. A reader fills `member`. A writer writes `written` instead, a value that every call
    // computes anew from the members.
    template<class T> auto& field(const T& written, T& member) const
    {
        if constexpr (writing) return written;
        if constexpr (reading) return member;
    }
    // Flag bits that were introduced with a version.
    struct Newer {
        int version;
        std::uint32_t bits;
    };
    // Returns a flag word without the bits that are too new for the version.
    std::uint32_t known(std::uint32_t word, std::initializer_list<Newer> newer) const
    {
        for (const Newer& n : newer)
            if (version() < n.version) word &= ~n.bits;
        return word;
    }
    // The same for a word that is certain to be written. Also notes which version readers need for the remaining bits.
    std::uint32_t needed(std::uint32_t word, std::initializer_list<Newer> newer)
    {
        word = known(word, newer);
        for (const Newer& n : newer)
            if (word & n.bits) needs(n.version);
        return word;
    }

    // Numbers, decimal in the text form. A writer refuses one that is too large for its field.
    [[gnu::always_inline]] TK_Status i32(const char* tag, auto& v)
    {
        static_assert(sizeof v == 4 && std::is_integral_v<std::remove_reference_t<decltype(v)>>);
        if constexpr (!text) return raw(&v, 4);
        if constexpr (text && writing) return h_.text_.template write<std::int32_t>(tk_, tag, &v, 1);
        if constexpr (text && reading) return h_.text_.template read<std::int32_t, char>(tk_, tag, {bytes(v), 4}, 1);
    }
    [[gnu::always_inline]] TK_Status f32(const char* tag, auto& v)
    {
        static_assert(std::is_same_v<std::remove_cvref_t<decltype(v)>, float>);
        if constexpr (!text) return raw(&v, 4);
        if constexpr (text && writing) return h_.text_.template write<SingleFloat>(tk_, tag, &v, 1);
        if constexpr (text && reading) return h_.text_.template read<float, char>(tk_, tag, {bytes(v), 4}, 1);
    }
    TK_Status i8(const char* tag, auto& v) { return number<std::int8_t>(tag, v); }
    TK_Status u8(const char* tag, auto& v) { return number<std::uint8_t>(tag, v); }
    TK_Status i16(const char* tag, auto& v) { return number<std::int16_t>(tag, v); }
    TK_Status u16(const char* tag, auto& v) { return number<std::uint16_t>(tag, v); }

    // Flag words, or the part that begins at bit `shift`. Reading the part at bit 0 sets the word, reading other parts
    // adds to it. In the text form, flags are hexadecimal, signed flags have their sign extended, and bits are decimal.
    TK_Status flags8(const char* tag, auto& v, int shift = 0) { return part<std::uint8_t, HexWord>(tag, v, shift); }
    TK_Status flags16(const char* tag, auto& v, int shift = 0) { return part<std::uint16_t, HexWord>(tag, v, shift); }
    TK_Status flags32(const char* tag, auto& v) { return part<std::uint32_t, HexWord>(tag, v, 0); }
    TK_Status signed_flags8(const char* tag, auto& v) { return part<std::int8_t, HexWord>(tag, v, 0); }
    TK_Status signed_flags16(const char* tag, auto& v) { return part<std::int16_t, HexWord>(tag, v, 0); }
    TK_Status bits8(const char* tag, auto& v, int shift = 0) { return part<std::uint8_t, std::int32_t>(tag, v, shift); }
    TK_Status bits16(const char* tag, auto& v, int shift = 0)
    {
        return part<std::uint16_t, std::int32_t>(tag, v, shift);
    }

    // The number of elements that follow. If a value is impossible, this function and those below fail with the message
    // `error`.
    TK_Status count(const char* tag, std::int32_t& n, const char* error, std::int32_t max = max_count)
    {
        const TK_Status s = i32(tag, n);
        return s == TK_Ok && (n < 0 || n > max) ? fail(error) : s;
    }
    // The index of one of `total` elements. In the binary form, it has 1, 2 or 4 bytes, depending on `total`.
    TK_Status index(const char* tag, std::int32_t& v, std::int32_t total, const char* error)
    {
        const TK_Status s = total < 256 ? u8(tag, v) : total < 65536 ? u16(tag, v) : i32(tag, v);
        return s == TK_Ok && (v < 0 || v >= total) ? fail(error) : s;
    }

    // Arrays. `v` is a BArray, which grows while it is read, or a plain array, which never overflows.
    TK_Status floats(const char* tag, BValues<float> v, Count n, const char* error = nullptr)
    {
        return values<float>(tag, v, n, error);
    }
    TK_Status i32s(const char* tag, BValues<std::int32_t> v, Count n, const char* error = nullptr)
    {
        return values<std::int32_t>(tag, v, n, error);
    }
    // For reading only: reads numbers as long as `more()` returns true.
    template<class More> TK_Status i32s_while(const char* tag, BArray<std::int32_t>& v, const More& more)
    {
        if constexpr (text && reading) return h_.text_.template read_while<std::int32_t>(tk_, tag, BValues(v), more);
        if constexpr (!text && reading) {
            if (h_.progress_ == 0) v.clear();
            for (; more(); ++h_.progress_) {
                if (const TK_Status s = raw(&h_.number_, 4); s != TK_Ok) return s;
                if (!v.append(&h_.number_, 1)) return fail(no_memory);
            }
            h_.progress_ = 0;
            return TK_Ok;
        }
        return fail(nullptr);
    }
    TK_Status u8s(const char* tag, BValues<char> v, Count n, const char* error = nullptr)
    {
        return values<std::uint8_t>(tag, v, n, error);
    }
    TK_Status hex_bytes(const char* tag, BValues<char> v, Count n, const char* error = nullptr)
    {
        return values<HexByte>(tag, v, n, error);
    }
    // Colour components from 0 to 1, a byte each in the binary form; 256 colours at most.
    TK_Status colors(const char* tag, float* v, Count n, const char* error = nullptr)
    {
        constexpr std::int64_t max = 3 * 256;
        if constexpr (text) return floats(tag, {v, max}, n, error);
        if (n < 0 || n > max) return fail(error);
        std::uint8_t wire[max] = {};
        if constexpr (writing)
            for (std::int64_t i = 0; i < n; ++i)
                wire[i] = v[i] > 0 ? std::uint8_t(std::min(v[i], 1.0f) * 255.999f) : 0;
        const TK_Status s = raw(wire, std::size_t(n));
        if constexpr (reading)
            for (std::int64_t i = 0; s == TK_Ok && i < n; ++i)
                v[i] = float(wire[i]) * 0.003921569f;
        return s;
    }

    // Texts of n characters. In the text form, characters of 16 and 32 bits are numbers.
    TK_Status chars(const char* tag, BValues<char> v, Count n, const char* error = nullptr)
    {
        if (!fits(v, n)) return fail(error);
        if constexpr (!text) return array(v, n);
        Archive& ar = *this;
        BSF_FIELDS
        BSF_STEP(writing ? h_.text_.write_opening(tk_, tag) : h_.text_.read_opening(tk_, tag));
        BSF_STEP(array(v, n));
        BSF_STEP(writing ? h_.text_.write_closing(tk_, tag) : h_.text_.read_closing(tk_, tag));
        BSF_END;
    }
    TK_Status chars16(BValues<char> v, Count n, const char* error = nullptr)
    {
        return values<std::int16_t>("String", v, Count{n, 2}, error);
    }
    TK_Status chars16(BValues<char16_t> v, Count n, const char* error = nullptr)
    {
        return values<std::uint16_t>("String", v, n, error);
    }
    TK_Status chars32(BValues<char> v, Count n, const char* error = nullptr)
    {
        return values<std::int32_t>("String", v, Count{n, 4}, error);
    }
    // The length of a text: one field, or for long texts an escape value and then the full length.
    TK_Status length(Length how, const char* tag, std::int32_t& n, const char* error = nullptr)
    {
        const std::int32_t escape = how == Length::u8_u16_i32 ? 254
            : how == Length::u8_i32                           ? 255
            : how == Length::u16_i32                          ? 65535
                                                              : INT32_MAX;
        const char* const second = how == Length::u8_i32 ? tag : "Real_Length";
        Archive& ar = *this;
        BSF_FIELDS
        h_.code_ = n < escape ? n : how == Length::u8_u16_i32 && n > 65535 ? 255 : escape;
        BSF_STEP(how == Length::i32                            ? i32(tag, h_.code_)
                : how == Length::u16 || how == Length::u16_i32 ? u16(tag, h_.code_)
                                                               : u8(tag, h_.code_));
        // In the text form, the first field can hold the whole length, even if it is too large for the binary field.
        if (h_.code_ < escape || (text && h_.code_ > (how == Length::u16_i32 ? 65535 : 255))) {
            n = h_.code_;
        } else if (h_.code_ == 254 && !text) {
            BSF_STEP(u16(second, n));
        } else {
            BSF_STEP(i32(second, n));
        }
        if (n < 0 || n > max_array_bytes) return fail(error);
        BSF_END;
    }
    // A text, preceded by its length. If `always` is false, the text form leaves out empty texts. If the length has
    // fewer than 32 bits, before_write must check that the text is short enough.
    TK_Status string(Length how, const char* length_tag, const char* tag, BArray<char>& v, bool always = true)
    {
        Archive& ar = *this;
        BSF_FIELDS
        if (writing) h_.length_ = std::int32_t(v.size());
        BSF_STEP(length(how, length_tag, h_.length_));
        if (h_.length_ || (always && text)) {
            BSF_STEP(chars(tag, v, h_.length_));
        } else {
            v.clear();
        }
        BSF_END;
    }

    // For arrays whose n values are written or read one by one. A reader allocates them; a writer checks that they
    // exist.
    template<class T> bool ensure_size(BArray<T>& v, Count n)
    {
        return fits<T>(v, n) && (writing || v.resize(std::size_t(n)));
    }

    // Checks whether the next field has the given tag. This is only possible when reading the text form; otherwise
    // `found` stays as it is.
    TK_Status peek_tag(const char* tag, bool& found)
    {
        if constexpr (text && reading) return h_.text_.find_tag(tk_, tag, found);
        return TK_Ok;
    }

    // Whether a field is present that only the binary form should have. Older files have it in the text form, too.
    TK_Status binary_only(const char* tag, bool& is_present)
    {
        is_present = !text;
        return peek_tag(tag, is_present);
    }

    // Writes or reads a handler inside this one. A pause in it is ignored, because an incomplete object cannot be
    // shown.
    TK_Status nested(BBaseOpcodeHandler& h)
    {
        TK_Status s = writing ? h.Write(tk_) : h.Read(tk_);
        if (s == TK_Paused) s = TK_Ok;
        needs(h.version());
        if (s == TK_Ok) h.rewind();
        return s;
    }

    // Counts parts of the opcode that take more memory than their bytes. Returns false if a stream has too many, see
    // max_parts.
    bool add_parts(std::int64_t parts) { return writing || (tk_.parts_read += parts) <= max_parts; }

    // A named group of fields, which exists only in the text form.
    TK_Status group(const char* tag)
    {
        if constexpr (text && writing) return h_.text_.write_group(tk_, tag, false);
        if constexpr (text && reading) return h_.text_.read_group(tk_);
        return TK_Ok;
    }
    TK_Status end_group(const char* tag)
    {
        if constexpr (text && writing) return h_.text_.write_group(tk_, tag, true);
        if constexpr (text && reading) return h_.text_.read_group(tk_);
        return TK_Ok;
    }
    // Changes the indentation of the following lines in the text form.
    void indent(int tabs) { h_.text_.indent(tabs); }

    // Plain bytes, the same in both forms; for writing only.
    TK_Status put(std::string_view bytes)
    {
        return writing ? h_.write_array(tk_, bytes.data(), bytes.size()) : fail(nullptr);
    }

    // The opcode before the fields. A reader has already read it to find the handler.
    TK_Status start_opcode()
    {
        if constexpr (reading) return TK_Ok;
        return text ? h_.text_.write_element(tk_, h_.opcode_, false) : h_.put_opcode(tk_);
    }
    TK_Status end_opcode()
    {
        if constexpr (!text) return TK_Ok;
        if (reading) return h_.text_.end_element(tk_, h_.opcode_);
        return is_empty_element(h_.opcode_) ? TK_Ok : h_.text_.write_element(tk_, h_.opcode_, true);
    }
    TK_Status rest_of_line() { return text && reading ? h_.text_.read_line(tk_) : TK_Ok; }

private:
    [[gnu::always_inline]] TK_Status raw(auto* v, std::size_t n)
    {
        if constexpr (writing) return tk_.put_bytes(v, n);
        if constexpr (reading) return tk_.get_bytes(v, n);
    }
    static char* bytes(auto& v) { return reinterpret_cast<char*>(&v); }

    // Only a BArray that is being read can get more values than it has.
    template<class T> static bool fits(const BValues<T>& v, std::int64_t n)
    {
        return n >= 0 && n <= max_array_bytes / std::int64_t(sizeof(T)) && (n <= v.size || (reading && v.owner));
    }
    template<class T> TK_Status array(const BValues<T>& v, std::int64_t n)
    {
        if constexpr (writing) return h_.write_array(tk_, v.data, std::size_t(n) * sizeof(T));
        if constexpr (reading) return h_.read_array(tk_, v, std::size_t(n));
    }
    // In the text form, several elements of T can form one value. For example, a text in UTF-16 is an array of bytes,
    // and two of them become one number.
    template<class Shown, class T>
    TK_Status values(const char* tag, const BValues<T>& v, std::int64_t n, const char* error)
    {
        if (!fits(v, n)) return fail(error);
        const auto shown = std::int32_t(n * std::int64_t(sizeof(T)) / std::int64_t(sizeof(Shown)));
        if constexpr (!text) return array(v, n);
        if constexpr (text && writing) return h_.text_.template write<Shown>(tk_, tag, v.data, shown);
        if constexpr (text && reading) return h_.text_.template read<Shown>(tk_, tag, v, shown);
    }
    template<class Wire> TK_Status number(const char* tag, auto& v)
    {
        if (writing && std::remove_cvref_t<decltype(v)>(Wire(v)) != v) return fail(number_does_not_fit);
        return part<Wire, std::int32_t>(tag, v, 0);
    }
    template<class Wire, class Shown, class Word> TK_Status part(const char* tag, Word& word, int shift)
    {
        Wire wire = Wire(word >> shift);
        TK_Status s;
        if constexpr (!text) {
            s = raw(&wire, sizeof wire);
        } else if constexpr (writing) {
            const auto shown = Shown(std::int32_t(wire));
            s = h_.text_.template write<Shown>(tk_, tag, &shown, 1);
        } else {
            s = h_.text_.template read<Shown, char>(tk_, tag, {bytes(h_.number_), 4}, 1);
            wire = Wire(h_.number_);
        }
        if constexpr (reading) {
            // In the text form, the first field can hold the whole word.
            const auto read = text && !shift ? Word(h_.number_) : Word(Word(wire) << shift);
            if (s == TK_Ok) word = Word((shift ? word : Word(0)) | read);
        }
        return s;
    }

    BStreamFileToolkit& tk_;
    BBaseOpcodeHandler& h_;
    int depth_ = 0; // number of nested scripts
};

}

// Allocates a long array in steps, so that a wrong count alone cannot use up the memory: beyond 64 KB, the array is at
// most 32 times as long as the data that has arrived. There are few such steps, and each copies no more than a
// thirtieth of the new array.
template<class T> TK_Status BBaseOpcodeHandler::read_array(BStreamFileToolkit& tk, const BValues<T>& to, std::size_t n)
{
    const std::size_t size = n * sizeof(T);
    if (!to.owner) return tk.get_bytes(to.data, size);
    BArray<T>& array = *to.owner;
    if (array_done_ == 0) array.clear();
    do {
        if (array_done_ == array.capacity() * sizeof(T)) {
            std::size_t next = n;
            while (next / 32 > std::max<std::size_t>(array.capacity(), 512))
                next /= 32;
            if (!array.reserve(next)) return tk.Error(q3dtk::no_memory);
        }
        array_ = reinterpret_cast<char*>(array.data());
        array_end_ = std::min(size, array.capacity() * sizeof(T));
        if (const TK_Status s = tk.get_some(array_, array_end_, array_done_); s != TK_Ok) return s;
    } while (array_done_ < size);
    array_done_ = array_end_ = 0;
    array.set_size(n);
    return TK_Ok;
}

namespace q3dtk {

// An interrupted array is continued without running the script. With small areas, this saves a fifth of the time.
template<class Handler, class Base> TK_Status OpcodeWithFields<Handler, Base>::Write(BStreamFileToolkit& tk)
{
    if (this->array_end_)
        if (const TK_Status s = tk.put_some(this->array_, this->array_end_, this->array_done_); s != TK_Ok) return s;
    return tk.ascii_mode ? run<true, true>(tk) : run<true, false>(tk);
}

template<class Handler, class Base> TK_Status OpcodeWithFields<Handler, Base>::Read(BStreamFileToolkit& tk)
{
    if (this->array_end_)
        if (const TK_Status s = tk.get_some(this->array_, this->array_end_, this->array_done_); s != TK_Ok) return s;
    return tk.ascii_mode ? run<false, true>(tk) : run<false, false>(tk);
}

// Every call of a handler passes through here. It limits the nesting, prevents a handler from being called inside
// itself, and turns exceptions into errors.
template<class Handler, class Base> template<bool Writing, bool Text>
TK_Status OpcodeWithFields<Handler, Base>::run(BStreamFileToolkit& tk)
{
    if (this->is_running_) return tk.Error("an opcode cannot contain itself");
    if (tk.nesting >= max_nesting_depth) return tk.Error("handlers nested too deep");
    struct RunGuard {
        int& nesting;
        bool& is_running;
        RunGuard(int& n, bool& r) : nesting(n), is_running(r) { ++nesting, is_running = true; }
        ~RunGuard() { --nesting, is_running = false; }
    } const guard(tk.nesting, this->is_running_);
    try {
        Archive<Writing, Text> ar(tk, *this);
        if constexpr (Handler::has_opcode) return run_opcode(tk, ar);
        if constexpr (!Handler::has_opcode) return self().fields(ar);
    } catch (const std::bad_alloc&) {
        return tk.Error(no_memory);
    } catch (const std::exception& e) {
        return tk.Error(e.what());
    }
}

// Writes or reads a whole opcode: its code, its fields and, in the text form, its end tag.
template<class Handler, class Base> template<class Ar>
TK_Status OpcodeWithFields<Handler, Base>::run_opcode(BStreamFileToolkit& tk, Ar& ar)
{
    if (this->stage_ < 0) return tk.Error(ar.writing ? Handler::write_again_error : Handler::read_again_error);
    const AsciiIndentGuard guard(tk);
    BSF_FIELDS_AT(this->stage_)
    if (ar.writing) {
        if (const TK_Status s = self().before_write(tk); s != TK_Ok) return s == TK_Not_Applicable ? TK_Ok : s;
        tk.begin_object(this->opcode_);
    } else if (tk.nesting == 1) {
        tk.parts_read = 0;
    }
    BSF_STEP(ar.start_opcode());
    BSF_STEP(self().fields(ar));
    if (self().has_end_tag()) BSF_STEP(ar.end_opcode());
    if (ar.writing) BSF_STEP(self().after_write(tk));
    BSF_END_AT(Handler::writes_again && ar.writing ? 0 : -1);
}

// Returns the name of a class, which the compiler includes in the signature of this function.
template<class Class> constexpr std::string_view class_name()
{
    constexpr std::string_view function = __PRETTY_FUNCTION__;
    constexpr std::size_t start = function.find("Class = ") + 8;
    return function.substr(start, function.find_first_of(";]", start) - start);
}

template<class Handler, class Base> TK_Status OpcodeWithFields<Handler, Base>::clone(
    BStreamFileToolkit& tk, std::unique_ptr<BBaseOpcodeHandler>& copy) const
{
    if constexpr (Handler::can_clone && std::is_constructible_v<Handler, unsigned char>)
        copy.reset(new (std::nothrow) Handler(this->opcode()));
    else if constexpr (Handler::can_clone)
        copy.reset(new (std::nothrow) Handler());
    else
        return Base::clone(tk, copy);
    if (copy) return TK_Ok;
    constexpr std::string_view name = class_name<Handler>();
    return tk.report("memory allocation in%.*s::clone failed", int(name.size()), name.data());
}

}
