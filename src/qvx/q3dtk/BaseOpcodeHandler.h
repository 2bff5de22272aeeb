// The base of all opcode handlers. A handler holds the data of one opcode; it is filled by its owner or by Read,
// written by Write, and Reset before it is used for another object.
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

// Gets a filled handler to write it somewhere. The key, when it is not 0, names the object.
class BaseOpcodeHandlerObserver {
public:
    virtual ~BaseOpcodeHandlerObserver() = default;
    virtual void notify(BBaseOpcodeHandler& handler, std::int64_t key) = 0;
};

class BBaseOpcodeHandler : public Q3DOpcodeHandler {
public:
    explicit BBaseOpcodeHandler(unsigned char opcode) : opcode_(opcode) {}

    void serialize(std::int64_t key) override;               // hands itself to the observer, if there is one
    int version() const override { return needed_version_; } // the oldest that can read what was written

    // TK_Pending: make room or bring input, and call again.
    virtual TK_Status Write(BStreamFileToolkit& tk) = 0;
    virtual TK_Status Read(BStreamFileToolkit& tk) = 0;

    // The same in the text form, whichever the toolkit is set to.
    TK_Status WriteAscii(BStreamFileToolkit& tk);
    TK_Status ReadAscii(BStreamFileToolkit& tk);

    virtual TK_Status Execute(BStreamFileToolkit& tk); // applies what was read to the toolkit
    virtual TK_Status Interpret(BStreamFileToolkit& tk, std::int64_t key, const char* text);
    virtual TK_Status Interpret(BStreamFileToolkit& tk, std::int64_t key, int variant);
    virtual void Reset();
    virtual void rewind(); // makes it ready again, with the data that it has
    virtual bool Query() { return false; }

    // A new handler of the same class, without the data.
    virtual TK_Status clone(BStreamFileToolkit& tk, std::unique_ptr<BBaseOpcodeHandler>& copy) const;
    virtual bool can_be_cloned() const { return false; }

    unsigned char opcode() const { return opcode_; }
    void set_opcode(unsigned char opcode) { opcode_ = opcode; } // one that the class serves
    void set_observer(BaseOpcodeHandlerObserver* observer) { observer_ = observer; }

    bool wants_tag = false; // besides the write option that tags every object

    // A handler may have its own of these, and so may a base that several share.

    // Called once before the first byte, in both forms. Everything that may be refused is refused here, or half an
    // opcode would remain in the stream. TK_Not_Applicable: nothing is written, and that is fine.
    TK_Status before_write(BStreamFileToolkit&) { return TK_Ok; }

    // Called after the last byte, and again while it answers TK_Pending.
    TK_Status after_write(BStreamFileToolkit&) { return TK_Ok; }

    // Whether its element in the text form has an end tag, unless it has nothing but a name.
    bool has_end_tag() const { return true; }

protected:
    // For before_write. An opcode that came with version v is not written for an older one.
    TK_Status since(const BStreamFileToolkit& tk, int v)
    {
        if (tk.target_version < v) return TK_Not_Applicable;
        needs(v);
        return TK_Ok;
    }
    // For before_write. A text must not be longer than its length field can say; with 32 bits, that is the largest
    // array.
    template<class T> static TK_Status fits(BStreamFileToolkit& tk, const BArray<T>& text, std::size_t most = 255)
    {
        return text.size() <= most ? TK_Ok : tk.Error("a text is longer than its length field can say");
    }
    // An opcode that came with version v, and its text.
    template<class T> TK_Status since(BStreamFileToolkit& tk, int v, const BArray<T>& text, std::size_t most = 255)
    {
        const TK_Status s = since(tk, v);
        return s == TK_Ok ? fits(tk, text, most) : s;
    }
    // The names of a style and of what is drawn in it have to match, so one that is too long for its field is cut,
    // between two characters, and both alike.
    static std::string_view cut_name(std::string_view name);

    // For before_write. There must be a value for each that the opcode counts.
    static bool holds(const BArray<float>& values, std::int64_t n)
    {
        return n >= 0 && n <= std::int64_t(values.size()) && n <= q3dtk::largest_array / std::int64_t(sizeof(float));
    }
    // For after_write.
    TK_Status tag_object(BStreamFileToolkit& tk, int variant = -1);

    void needs(int v) { needed_version_ = std::max(needed_version_, v); }

    // Adds to the opcode's line in the log, if the log takes this kind of text.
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
    bool at_work_ = false; // in a call right now
    BaseOpcodeHandlerObserver* observer_ = nullptr;

    // Where the present call goes on. A place is the source line of the step that comes next.
    int stage_ = 0;             // of the whole opcode; -1 when it is finished
    int places_[8] = {};        // in the script of its fields, and in those within it
    std::int64_t progress_ = 0; // element of the script's loop
    std::int32_t length_ = 0;   // of the text under way
    std::int32_t code_ = 0;     // first part of an escaped length
    std::int32_t number_ = 0;   // read as text, while its closing tag has yet to come

    // The array under way, how many of its bytes are done, and how many have memory.
    char* array_ = nullptr;
    std::size_t array_done_ = 0, array_end_ = 0;

    q3dtk::TextForm text_;
};

namespace q3dtk {

// A handler that describes its fields once, in a member template; the four forms follow from that.
//
//     class TK_Example final : public q3dtk::OpcodeWithFields<TK_Example> {
//     public:
//         explicit TK_Example(unsigned char opcode) : OpcodeWithFields(opcode) {}
//         std::int32_t count = 0;
//         template<class Ar> TK_Status fields(Ar& ar);
//     };
//
// The .cpp file of the family includes Archive.h, defines `fields`, and adds the handler to the table (HandlerFamily).
// A class that is not in the table, or has its own Write, Read or clone, also needs
// `template class q3dtk::OpcodeWithFields<TK_Example>;` there. A file that includes Archive.h and makes handlers of
// another family needs `extern template class OpcodeWithFields<TK_Example>;`.
//
// What else a handler may declare takes the place of the members below. Handlers that share data may have a base of
// their own.
template<class Handler, class Base = BBaseOpcodeHandler> class OpcodeWithFields : public Base {
public:
    using Base::Base;

    TK_Status Write(BStreamFileToolkit& tk) override;
    TK_Status Read(BStreamFileToolkit& tk) override;
    TK_Status clone(BStreamFileToolkit& tk, std::unique_ptr<BBaseOpcodeHandler>& copy) const override;
    bool can_be_cloned() const override { return Handler::can_clone; }

    static constexpr bool has_opcode = true;    // false for a part of other opcodes, which has nothing but its fields
    static constexpr bool can_clone = true;     // false: clone is refused
    static constexpr bool writes_again = false; // true: without a Reset in between

    // Messages for a call to a finished handler.
    static constexpr const char *write_lost = nullptr, *read_lost = nullptr;

    template<class Ar> TK_Status fields(Ar&) { return TK_Ok; }

private:
    template<bool Writing, bool Text> TK_Status run(BStreamFileToolkit& tk);
    template<class Ar> TK_Status opcode_around(BStreamFileToolkit& tk, Ar& ar);
    Handler& self() { return static_cast<Handler&>(*this); }
};

}
