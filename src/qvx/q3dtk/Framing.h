// Opcodes that frame a stream: header, comments, file information, terminations, and the compressed part.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

#include <string_view>

// The first comment of a stream contains its version.
class TK_Comment final : public q3dtk::OpcodeWithFields<TK_Comment> {
public:
    explicit TK_Comment(const char* text = "") : OpcodeWithFields(';') { set_text(text); }

    void set_text(std::string_view text); // replaces line feeds by blanks, because a comment ends at the first one
    std::string_view text() const { return comment_; }

    TK_Status Execute(BStreamFileToolkit& tk) override;
    void Reset() override;

    static constexpr bool can_clone = false;
    template<class Ar> TK_Status fields(Ar& ar);

private:
    TK_Status read_text(BStreamFileToolkit& tk);

    std::string comment_;
};

class TK_File_Info final : public q3dtk::OpcodeWithFields<TK_File_Info> {
public:
    TK_File_Info() : OpcodeWithFields('I') {}

    std::uint32_t flags = 0; // the write options

    TK_Status Execute(BStreamFileToolkit& tk) override;
    using OpcodeWithFields::Interpret;
    // Copies the toolkit's write options.
    TK_Status Interpret(BStreamFileToolkit& tk, std::int64_t key, int variant) override;

    static constexpr bool can_clone = false;
    template<class Ar> TK_Status fields(Ar& ar);
};

// Writes the comment with the version, and the file information. A reader gets them as two separate opcodes.
class TK_Header final : public q3dtk::OpcodeWithFields<TK_Header> {
public:
    TK_Header() : OpcodeWithFields(0xFE) {}

    void Reset() override;

    static constexpr bool has_opcode = false, can_clone = false;
    template<class Ar> TK_Status fields(Ar& ar);

private:
    std::unique_ptr<BBaseOpcodeHandler> part_; // the part that is being written
};

// Opcode 0 ends the stream. Opcode 1 is a pause, up to which a reader can already show the model.
class TK_Terminator final : public q3dtk::OpcodeWithFields<TK_Terminator> {
public:
    // Inside another opcode, a 0 only ends a list, so `ends_document` must be false.
    explicit TK_Terminator(unsigned char opcode, bool ends_document = true)
        : OpcodeWithFields(opcode),
          ends_document_(ends_document)
    {
    }

    TK_Status Read(BStreamFileToolkit& tk) override;
    TK_Status Execute(BStreamFileToolkit& tk) override
    {
        return opcode() == q3dtk::pause_opcode ? TK_Ok : tk.Error(nullptr);
    }

    static constexpr bool can_clone = false, writes_again = true;
    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status after_write(BStreamFileToolkit& tk);

private:
    bool ends_document_;
};

// The bytes after 'Z' are a zlib stream, and its last decompressed byte is 'z'. The text form contains both opcodes,
// but nothing is compressed.
class TK_Compression final : public q3dtk::OpcodeWithFields<TK_Compression> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    TK_Status Execute(BStreamFileToolkit& tk) override;

    static constexpr bool can_clone = false;
    template<class Ar> TK_Status fields(Ar& ar);
};
