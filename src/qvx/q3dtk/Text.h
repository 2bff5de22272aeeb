// Texts, embedded fonts, and the font attribute of a segment.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

#include <string_view>
#include <vector>

// A text at a point. 'x' has an encoding, the text of 'T' is plain bytes.
class TK_Text final : public q3dtk::OpcodeWithFields<TK_Text> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    enum Encoding : std::uint8_t { utf16 = 5, utf32 = 6 }; // all other encodings have one byte per character
    enum Options : std::uint8_t { has_region = 0x1, has_attributes = 0x2 };

    // The style of a character. The mask says which members are used.
    struct Attribute {
        std::uint16_t mask = 0;
        BArray<char> name;
        float size = 0, vertical_offset = 0, slant = 0, rotation = 0, width_scale = 0;
        std::uint8_t size_units = 0, vertical_offset_units = 0;
    };

    float position[3] = {};
    BArray<char> string; // the bytes of the encoded text
    std::uint8_t encoding = 0, options = 0, region_options = 0, region_count = 0;
    float region[4][3] = {};
    std::vector<Attribute> attributes;

    [[nodiscard]] bool set_string(std::u16string_view text);                         // stored with a terminating zero
    [[nodiscard]] bool set_string_length(std::size_t n) { return string.resize(n); } // in bytes
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }

private:
    template<class Ar> TK_Status attribute_fields(Ar& ar, Attribute& attribute);

    std::int32_t length_ = 0, attribute_count_ = 0;
};

class TK_Font final : public q3dtk::OpcodeWithFields<TK_Font> {
public:
    TK_Font() : OpcodeWithFields('f') {}

    std::uint8_t type = 0, encoding = 0;
    BArray<char> name, lookup; // at most 255 bytes each
    BArray<char> data;

    [[nodiscard]] bool set_name_length(std::size_t n) { return name.resize(n); }
    [[nodiscard]] bool set_lookup_length(std::size_t n) { return lookup.resize(n); }
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
};

class TK_Text_Font final : public q3dtk::OpcodeWithFields<TK_Text_Font> {
public:
    TK_Text_Font() : OpcodeWithFields('F') {}

    std::uint32_t mask = 0, value = 0; // which settings are specified, and which of them are on
    enum Bit : std::uint32_t {
        has_names = 0x1,
        has_size = 0x2,
        has_size_tolerance = 0x4,
        has_transforms = 0x8,
        has_rotation = 0x10,
        has_slant = 0x20,
        has_width_scale = 0x40,
        extended = 0x80,
        has_extra_space = 0x100,
        has_line_spacing = 0x200,
        extended_twice = 0x8000,
        has_greeking_limit = 0x10000,
        has_renderers = 0x100000,
        has_greeking_mode = 0x200000,
        has_preferences = 0x400000,
    };

    BArray<char> names; // at most 255 bytes
    float size = 0, size_tolerance = 0, rotation = 0, slant = 0, width_scale = 0, extra_space = 0, line_spacing = 0;
    float greeking_limit = 0, renderer_cutoff = -1, preference_cutoff = -1;
    std::uint8_t size_units = 0, size_tolerance_units = 0, transforms = 0, extra_space_units = 0, greeking_units = 0;
    std::uint8_t greeking_mode = 0, renderer_cutoff_units = 0, preference_cutoff_units = 0;
    int renderers[2] = {-1, -1}, preferences[2] = {-1, -1}; // 0 to 14; -1: none

    [[nodiscard]] bool set_names(const char* text) { return names.assign(text ? text : ""); }
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);

private:
    std::uint8_t pair_ = 0;
};
