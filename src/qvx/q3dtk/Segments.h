// Opcodes that build the tree of segments, give objects the indices by which later opcodes refer to them, and change
// the key of an object.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

class TK_Open_Segment final : public q3dtk::OpcodeWithFields<TK_Open_Segment> {
public:
    TK_Open_Segment() : OpcodeWithFields('(') {}

    BArray<char> name; // at most 255 bytes

    [[nodiscard]] bool set_segment(const char* text) { return name.assign(text); }
    [[nodiscard]] bool set_segment_length(std::size_t n) { return name.resize(n); }
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk) { return fits(tk, name); }
};

class TK_Close_Segment final : public q3dtk::OpcodeWithFields<TK_Close_Segment> {
public:
    TK_Close_Segment() : OpcodeWithFields(')') {}

    static constexpr bool writes_again = true;
    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk, 0); }
};

class TK_Reopen_Segment final : public q3dtk::OpcodeWithFields<TK_Reopen_Segment> {
public:
    TK_Reopen_Segment() : OpcodeWithFields('s') {}

    std::int32_t index = 0; // from the segment's tag

    template<class Ar> TK_Status fields(Ar& ar);
};

class TK_Tag final : public q3dtk::OpcodeWithFields<TK_Tag> {
public:
    TK_Tag() : OpcodeWithFields('q') {}

    TK_Status Execute(BStreamFileToolkit& tk) override; // gives the next index to the first of last_keys
    using OpcodeWithFields::Interpret;
    TK_Status Interpret(BStreamFileToolkit& tk, std::int64_t key, int variant) override;

    static constexpr bool can_clone = false;
};

class TK_Renumber final : public q3dtk::OpcodeWithFields<TK_Renumber> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    std::int64_t key = 0; // only the low 32 bits are stored

    template<class Ar> TK_Status fields(Ar& ar);

private:
    std::int32_t low_ = 0;
};

// Begins the attributes of a single geometry. TK_Close_Geometry_Attributes ends them.
class TK_Geometry_Attributes final : public q3dtk::OpcodeWithFields<TK_Geometry_Attributes> {
public:
    TK_Geometry_Attributes() : OpcodeWithFields(':') {}
    TK_Status Execute(BStreamFileToolkit& tk) override;
    static constexpr bool can_clone = false;
};

class TK_Close_Geometry_Attributes final : public q3dtk::OpcodeWithFields<TK_Close_Geometry_Attributes> {
public:
    TK_Close_Geometry_Attributes() : OpcodeWithFields('9') {}
    TK_Status Execute(BStreamFileToolkit& tk) override;
    static constexpr bool can_clone = false;
};
