// Attributes of a segment, except for colours, fonts and rendering options.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"
#include "qvx/q3dtk/Colors.h"

// How the segment is selected, culled and simplified. The mask says which settings are specified, the value says which
// of them are on.
class TK_Heuristics final : public q3dtk::OpcodeWithFields<TK_Heuristics> {
public:
    TK_Heuristics() : OpcodeWithFields('H') {}

    enum Bit : std::uint32_t {
        culls_back_faces = 0x2,
        has_extras = 0xC,
        has_related_select_limit = 0x40,
        has_internal_select_limit = 0x80,
        extended = 0x8000,
        has_culling = 0x10000,
        has_weights = 0x200000,
        has_internal_polyline_limit = 0x400000,
        has_extent_mode = 0x1000000,
    };
    std::uint32_t mask = 0, value = 0;
    std::int32_t related_select_limit = 0, internal_select_limit = 0, internal_polyline_limit = 0;
    std::uint8_t extras = 0, weight_mask = 0, extent_mode = 0;
    enum Culling : std::uint16_t {
        has_pixel_threshold = 0x2,
        has_extent_culling = 0x4,
        culling_extended = 0x80,
        has_maximum_extent = 0x200,
        has_culling_words = 0x400,
        has_culling_word = 0x800,
    };
    std::uint16_t culling = 0; // says which of the next fields are present
    std::int32_t pixel_threshold = 0, extent_culling = 0, maximum_extent = 0, culling_words[3] = {}, culling_word = 0;
    float weights[6] = {};

    template<class Ar> TK_Status fields(Ar& ar);

private:
    bool is_present_ = false; // for fields that the text form may lack
};

class TK_Visibility : public q3dtk::OpcodeWithFields<TK_Visibility> {
public:
    TK_Visibility() : OpcodeWithFields('V') {}

    std::uint32_t mask = 0, value = 0; // kinds of geometry
    void set_geometry(std::uint32_t kinds) { mask = q3dtk::Geometry::visibility_mask(kinds); }

    template<class Ar> TK_Status fields(Ar& ar);
};

class TK_Selectability final : public q3dtk::OpcodeWithFields<TK_Selectability> {
public:
    TK_Selectability() : OpcodeWithFields('!') {}

    static constexpr std::uint32_t wide = 0x80; // in the mask: all words have 16 bits instead of 8
    std::uint32_t mask = 0;
    std::uint32_t down = 0, up = 0, move_down = 0, move_up = 0, invisible = 0;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
};

// The matrix of textures ('$') or of the model ('%').
class TK_Matrix : public q3dtk::OpcodeWithFields<TK_Matrix> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    float matrix[16] = {}; // row by row; the last column is not stored, and read as 0, 0, 0, 1
    void set_matrix(const float (&m)[16]) { std::ranges::copy(m, matrix); }

    template<class Ar> TK_Status fields(Ar& ar);
};

// An edge weight (0x0E), a text spacing (' '), a marker size ('+') or a line weight ('=').
class TK_Size final : public q3dtk::OpcodeWithFields<TK_Size> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    static constexpr std::uint8_t no_units = 6;
    float value = 0; // not negative
    std::uint8_t units = no_units;

    template<class Ar> TK_Status fields(Ar& ar);

private:
    float wire_value_ = 0;
};

// A window frame ('#'), text alignment ('*'), face pattern ('P'), handedness ('h') or window pattern ('p').
class TK_Enumerated final : public q3dtk::OpcodeWithFields<TK_Enumerated> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    std::int8_t index = 0;

    template<class Ar> TK_Status fields(Ar& ar);
};

// An edge pattern (0x0D), a line pattern ('-') or a marker symbol ('@'), by name or by index.
class TK_Named final : public q3dtk::OpcodeWithFields<TK_Named> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    std::int32_t index = 0; // 16 bits, 8 for symbols; a low byte of 255 is not allowed, as it marks a name
    BArray<char> name;      // at most 255 bytes

    [[nodiscard]] bool set_name(const char* text) { return name.assign(shorten_name(text)); }
    [[nodiscard]] bool set_name_length(std::size_t n) { return name.resize(n); }
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);

private:
    static constexpr std::uint8_t name_follows = 255;
    std::int32_t pattern_ = 0;
    std::uint8_t high_ = 0;
};

class TK_Conditions final : public q3dtk::OpcodeWithFields<TK_Conditions> {
public:
    TK_Conditions() : OpcodeWithFields('?') {}

    BArray<char> string;

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk) { return since(tk, 1150, string, q3dtk::max_array_bytes); }
};

class TK_User_Options final : public q3dtk::OpcodeWithFields<TK_User_Options> {
public:
    TK_User_Options() : OpcodeWithFields('U') {}

    BArray<char> string; // empty: nothing is written

    // Further opcodes, which are written after this one, even if `string` is empty. A reader gets them as separate
    // opcodes.
    std::unique_ptr<BBaseOpcodeHandler> nested[2];

    [[nodiscard]] bool set_options(const char* text) { return string.assign(text); }
    TK_Status Write(BStreamFileToolkit& tk) override;
    void Reset() override;
    void rewind() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk)
    {
        return string.empty() ? TK_Not_Applicable : fits(tk, string, q3dtk::max_array_bytes);
    }

private:
    std::size_t written_ = 0; // number of opcodes written so far, including this one
};

class TK_Unicode_Options final : public q3dtk::OpcodeWithFields<TK_Unicode_Options> {
public:
    TK_Unicode_Options() : OpcodeWithFields(0x16) {}

    BArray<char16_t> string; // empty: nothing is written

    [[nodiscard]] bool set_length(std::size_t n) { return string.resize(n); }
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk)
    {
        return string.empty() ? TK_Not_Applicable : since(tk, 905, string, q3dtk::max_array_bytes / sizeof(char16_t));
    }

private:
    std::int32_t length_ = 0;
};

class TK_User_Index final : public q3dtk::OpcodeWithFields<TK_User_Index> {
public:
    TK_User_Index() : OpcodeWithFields('n') {}

    BArray<std::int32_t> indices, values; // of equal length

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);

private:
    std::int32_t count_ = 0;
};

class TK_User_Value final : public q3dtk::OpcodeWithFields<TK_User_Value> {
public:
    TK_User_Value() : OpcodeWithFields('v') {}

    std::int32_t value = 0;

    template<class Ar> TK_Status fields(Ar& ar);
};

// The camera of a segment ('>') or a named view ('}').
class TK_Camera final : public q3dtk::OpcodeWithFields<TK_Camera> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    enum Projection : std::uint8_t { has_oblique_y = 0x4, has_oblique_x = 0x8, has_near_limit = 0x10 };
    std::uint8_t projection = 0;
    float settings[11] = {}; // position, target and up vector, then the width and height of the field
    float oblique_y = 0, oblique_x = 0, near_limit = 0;
    BArray<char> name; // at most 255 bytes

    [[nodiscard]] bool set_default_name() { return name.assign("default"); }
    [[nodiscard]] bool set_name_length(std::size_t n) { return name.resize(n); }

    // The copy always has the opcode of a camera, even if this is a named view.
    TK_Status clone(BStreamFileToolkit& tk, std::unique_ptr<BBaseOpcodeHandler>& copy) const override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
};

class TK_Window final : public q3dtk::OpcodeWithFields<TK_Window> {
public:
    TK_Window() : OpcodeWithFields('W') {}

    float window[4] = {};

    template<class Ar> TK_Status fields(Ar& ar);
};

class TK_Callback final : public q3dtk::OpcodeWithFields<TK_Callback> {
public:
    TK_Callback() : OpcodeWithFields(0x07) {}

    BArray<char> name; // at most 65535 bytes; empty: nothing is written

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk) { return name.empty() ? TK_Not_Applicable : fits(tk, name, 65535); }
};
