// Opcodes that refer to earlier objects of the stream, and bounding boxes and spheres.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

// Includes another segment ('<'), or only its style ('{').
class TK_Referenced_Segment final : public q3dtk::OpcodeWithFields<TK_Referenced_Segment> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    BArray<char> segment, condition; // at most 255 bytes each

    [[nodiscard]] bool set_segment(const char* path) { return segment.assign(path); }
    [[nodiscard]] bool set_condition_length(std::size_t n) { return condition.resize(n); }
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }

private:
    bool has_condition_ = false, has_length_ = false;
    std::uint8_t mark_ = 0;
    std::int32_t length_ = 0;
};

class TK_Reference final : public q3dtk::OpcodeWithFields<TK_Reference> {
public:
    TK_Reference() : OpcodeWithFields('r') {}

    std::int32_t index = 0; // from the object's tag
    BArray<char> condition; // at most 255 bytes

    [[nodiscard]] bool set_condition_length(std::size_t n) { return condition.resize(n); }
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

// Repeats a variant of an object at another place.
class TK_Instance final : public q3dtk::OpcodeWithFields<TK_Instance> {
public:
    TK_Instance() : OpcodeWithFields('&') {}

    std::int32_t from_index = 0, from_variant = 0, to_index = 0, to_variant = 0;
    std::uint8_t options = 0;
    float matrix[16] = {}; // row by row; the last column is not stored, and read as 0, 0, 0, 1

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk); // tags the new object
};

class TK_Delete_Object final : public q3dtk::OpcodeWithFields<TK_Delete_Object> {
public:
    TK_Delete_Object() : OpcodeWithFields(0x7F) {}

    std::int32_t index = 0; // from the object's tag

    template<class Ar> TK_Status fields(Ar& ar);
};

// A bounding box or sphere of a segment ('b') or of the whole model ('B'). The latter also sets the toolkit's
// world_bounding.
class TK_Bounding final : public q3dtk::OpcodeWithFields<TK_Bounding> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    static constexpr std::uint8_t sphere = 1;
    std::uint8_t type = 0; // all other values: box
    float values[6] = {};  // minimum and maximum, or centre and radius

    void set_box(const float (&minimum)[3], const float (&maximum)[3]);
    void set_sphere(const float (&center)[3], float radius);

    static constexpr const char* write_again_error = "internal error in TK_Bounding::Write";
    static constexpr const char* read_again_error = "internal error in TK_Bounding::Read";
    template<class Ar> TK_Status fields(Ar& ar);
};

// Another opcode for a pause. It is read but never written.
class TK_Streaming final : public q3dtk::OpcodeWithFields<TK_Streaming> {
public:
    TK_Streaming() : OpcodeWithFields(',') {}

    TK_Status Write(BStreamFileToolkit&) override { return TK_Ok; }
    TK_Status Read(BStreamFileToolkit&) override { return TK_Paused; }
};
