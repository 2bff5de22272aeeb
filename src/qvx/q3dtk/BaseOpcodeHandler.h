// The base of all opcode handlers. A handler holds the data of one opcode. Its owner or Read fills it, Write writes it,
// and Reset prepares it for another object.
#pragma once

#include "qvx/q3dtk/StreamFileToolkit.h"
#include "qvx/q3dtk/TextForm.h"

#include <memory>
#include <string>

class BBaseOpcodeHandler;

namespace q3dtk {
template<bool Writing, bool Text> class Archive;
template<class Handler, class Base> class OpcodeWithFields;
}

class Q3DOpcodeHandler {
public:
    virtual ~Q3DOpcodeHandler() = default;
    virtual void serialize(std::int64_t key) = 0;
    virtual int version() const = 0;
};

// Receives the filled handlers that serialize() passes on, usually to write them. A key other than 0 identifies the
// object.
class BaseOpcodeHandlerObserver {
public:
    virtual ~BaseOpcodeHandlerObserver() = default;
    virtual void notify(BBaseOpcodeHandler& handler, std::int64_t key) = 0;
};

class BBaseOpcodeHandler : public Q3DOpcodeHandler {
public:
    explicit BBaseOpcodeHandler(unsigned char opcode) : opcode_(opcode) {}

    void serialize(std::int64_t key) override;               // passes the handler to its observer, if it has one
    int version() const override { return needed_version_; } // oldest stream version that supports what was written

    // After TK_Pending, provide more room or input and call the function again.
    virtual TK_Status Write(BStreamFileToolkit& tk) = 0;
    virtual TK_Status Read(BStreamFileToolkit& tk) = 0;

    // The same, but always in the text form, whatever the toolkit's ascii_mode says.
    TK_Status WriteAscii(BStreamFileToolkit& tk);
    TK_Status ReadAscii(BStreamFileToolkit& tk);

    virtual TK_Status Execute(BStreamFileToolkit& tk); // applies what was read to the toolkit
    virtual TK_Status Interpret(BStreamFileToolkit& tk, std::int64_t key, const char* text);
    virtual TK_Status Interpret(BStreamFileToolkit& tk, std::int64_t key, int variant);
    virtual void Reset();
    virtual void rewind(); // prepares for another Write or Read, but keeps the data
    virtual bool Query() { return false; }

    // Creates a new handler of the same class, without copying the data.
    virtual TK_Status clone(BStreamFileToolkit& tk, std::unique_ptr<BBaseOpcodeHandler>& copy) const;
    virtual bool can_be_cloned() const { return false; }

    unsigned char opcode() const { return opcode_; }
    void set_opcode(unsigned char opcode) { opcode_ = opcode; } // must be one that the class handles
    void set_observer(BaseOpcodeHandlerObserver* observer) { observer_ = observer; }

    bool wants_tag = false; // tags the object even without the option tag_every_object

    // The next three functions are not virtual. OpcodeWithFields calls the version of the handler's class, or of a base
    // class that several handlers share.

    // Called once before the first byte is written, in both forms. All checks belong here, because a later failure
    // leaves half an opcode in the stream. TK_Not_Applicable skips the opcode without an error.
    TK_Status before_write(BStreamFileToolkit&) { return TK_Ok; }

    // Called after the last byte, and called again if it returns TK_Pending.
    TK_Status after_write(BStreamFileToolkit&) { return TK_Ok; }

    // Whether the element has an end tag in the text form. Elements of the form `<TKE_Name/>` never have one.
    bool has_end_tag() const { return true; }

protected:
    // For before_write: skips an opcode that was introduced with version v if the target version is older.
    TK_Status since(const BStreamFileToolkit& tk, int v)
    {
        if (tk.target_version < v) return TK_Not_Applicable;
        needs(v);
        return TK_Ok;
    }
    // For before_write: refuses a text that is too long for its length field. If the field has 32 bits, pass
    // max_array_bytes.
    template<class T> static TK_Status fits(BStreamFileToolkit& tk, const BArray<T>& text, std::size_t max = 255)
    {
        return text.size() <= max ? TK_Ok : tk.Error("a text is too long for its length field");
    }
    // Both checks in one call.
    template<class T> TK_Status since(BStreamFileToolkit& tk, int v, const BArray<T>& text, std::size_t max = 255)
    {
        const TK_Status s = since(tk, v);
        return s == TK_Ok ? fits(tk, text, max) : s;
    }
    // Shortens a name to 255 bytes, the limit of its field, without splitting a character. A definition and the
    // attributes that refer to it must both use this, or their names no longer match.
    static std::string_view shorten_name(std::string_view name);

    // For before_write: whether the array has the n values that the opcode announces.
    static bool holds(const BArray<float>& values, std::int64_t n)
    {
        return n >= 0 && n <= std::int64_t(values.size()) && n <= q3dtk::max_array_bytes / std::int64_t(sizeof(float));
    }
    // For after_write: tags the object if wants_tag or the write options ask for it.
    TK_Status tag_object(BStreamFileToolkit& tk, int variant = -1);

    void needs(int v) { needed_version_ = std::max(needed_version_, v); }

    // Appends to the opcode's line in the log, if the log options include this kind of text.
    [[gnu::format(printf, 4, 5)]] void log(
        BStreamFileToolkit& tk, BStreamFileToolkit::LogOption, const char* format, ...);

private:
    template<bool Writing, bool Text> friend class q3dtk::Archive;
    template<class Handler, class Base> friend class q3dtk::OpcodeWithFields;

    TK_Status put_opcode(BStreamFileToolkit& tk);
    TK_Status write_array(BStreamFileToolkit& tk, const void* data, std::size_t size);
    template<class T> TK_Status read_array(BStreamFileToolkit& tk, const BValues<T>& to, std::size_t n);

    int needed_version_ = 0;
    unsigned char opcode_;
    bool is_running_ = false; // in Write or Read
    BaseOpcodeHandlerObserver* observer_ = nullptr;

    // Where the next call of Write or Read continues. A place is the source line of the next step, see BSF_STEP.
    int stage_ = 0;             // of the whole opcode; -1: finished
    int places_[8] = {};        // in the script of its fields and in nested scripts
    std::int64_t progress_ = 0; // loop counter of the script
    std::int32_t length_ = 0;   // of the current text
    std::int32_t code_ = 0;     // first part of an escaped length
    std::int32_t number_ = 0;   // read from the text form, kept until the closing tag has been read

    // The array that is being written or read, how many of its bytes are done, and how many can be done before the
    // script has to continue: all of them, or when reading, those that already have memory.
    char* array_ = nullptr;
    std::size_t array_done_ = 0, array_end_ = 0;

    q3dtk::TextForm text_;
};

namespace q3dtk {

// Base class of handlers that list their fields once, in the member template `fields`. Writing and reading, in binary
// and as text, all use that list.
//
//     class TK_Example final : public q3dtk::OpcodeWithFields<TK_Example> {
//     public:
//         explicit TK_Example(unsigned char opcode) : OpcodeWithFields(opcode) {}
//         std::int32_t count = 0;
//         template<class Ar> TK_Status fields(Ar& ar);
//     };
//
// The .cpp file of the family includes Archive.h, defines `fields`, and registers the handler (see HandlerFamily.h). A
// class that is not registered, or has its own Write, Read or clone, also needs
// `template class q3dtk::OpcodeWithFields<TK_Example>;` there. A file that includes Archive.h and creates handlers of
// another family needs `extern template class OpcodeWithFields<TK_Example>;`.
//
// A handler can redeclare the public members below to change their defaults. Handlers that share data can have a common
// base class, which is then the second template argument.
template<class Handler, class Base = BBaseOpcodeHandler> class OpcodeWithFields : public Base {
public:
    using Base::Base;

    TK_Status Write(BStreamFileToolkit& tk) override;
    TK_Status Read(BStreamFileToolkit& tk) override;
    TK_Status clone(BStreamFileToolkit& tk, std::unique_ptr<BBaseOpcodeHandler>& copy) const override;
    bool can_be_cloned() const override { return Handler::can_clone; }

    static constexpr bool has_opcode = true;    // false: a part of other opcodes, without an opcode byte
    static constexpr bool can_clone = true;     // false: clone fails
    static constexpr bool writes_again = false; // true: may be written again without a Reset

    // Error messages for calling Write or Read again after the opcode is finished.
    static constexpr const char *write_again_error = nullptr, *read_again_error = nullptr;

    template<class Ar> TK_Status fields(Ar&) { return TK_Ok; }

private:
    template<bool Writing, bool Text> TK_Status run(BStreamFileToolkit& tk);
    template<class Ar> TK_Status run_opcode(BStreamFileToolkit& tk, Ar& ar);
    Handler& self() { return static_cast<Handler&>(*this); }
};

}
