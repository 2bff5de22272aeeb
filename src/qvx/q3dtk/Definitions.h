// Definitions that attributes refer to by name: textures, glyphs, line styles, and images of the package.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

// How an image is mapped onto geometry.
class TK_Texture final : public q3dtk::OpcodeWithFields<TK_Texture> {
public:
    TK_Texture() : OpcodeWithFields('t') {}

    enum Flags : std::uint32_t {
        has_param_source = 0x1,
        has_tiling = 0x2,
        has_interpolation = 0x4,
        has_decimation = 0x8,
        has_red_mapping = 0x10,
        has_green_mapping = 0x20,
        has_blue_mapping = 0x40,
        has_alpha_mapping = 0x80,
        has_parameter_function = 0x100,
        has_layout = 0x200,
        has_transform = 0x400,
        has_value_scale = 0x800,
        extended = 0x8000,
        has_apply_mode = 0x30000,
        has_param_offset = 0x40000,
    };
    std::uint32_t flags = 0;
    BArray<char> name, image; // if they are equal and there are no flags, nothing is written
    std::uint8_t param_source = 0, tiling = 0, interpolation = 0, decimation = 0;
    std::uint8_t red_mapping = 0, green_mapping = 0, blue_mapping = 0, alpha_mapping = 0;
    std::uint8_t parameter_function = 0, layout = 0, apply_mode = 0, param_offset = 0;
    float value_scale[2] = {};
    BArray<char> transform; // name of a transform; at most 255 bytes

    [[nodiscard]] bool set_transform_length(std::size_t n) { return transform.resize(n); }
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
};

class TK_Glyph_Definition final : public q3dtk::OpcodeWithFields<TK_Glyph_Definition> {
public:
    TK_Glyph_Definition() : OpcodeWithFields('j') {}

    BArray<char> name; // at most 255 bytes
    BArray<char> data; // at most 65535 bytes

    [[nodiscard]] bool set_name(const char* text) { return name.assign(shorten_name(text)); }
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
};

class TK_Line_Style final : public q3dtk::OpcodeWithFields<TK_Line_Style> {
public:
    TK_Line_Style() : OpcodeWithFields('J') {}

    BArray<char> name;       // at most 255 bytes
    BArray<char> definition; // at most 65535 bytes

    [[nodiscard]] bool set_name(const char* text) { return name.assign(shorten_name(text)); }
    [[nodiscard]] bool set_definition_length(std::size_t n) { return definition.resize(n); }
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
};

// Refers to an image that is stored as a resource of the package.
class Q3D_Image final : public q3dtk::OpcodeWithFields<Q3D_Image> {
public:
    Q3D_Image() : OpcodeWithFields(0xE0) {}

    BArray<char> name; // at most 255 bytes
    std::int32_t width = 0, height = 0;
    std::uint8_t bits_per_pixel = 0;

    [[nodiscard]] bool set_name(const char* text) { return name.assign(text ? text : ""); }
    [[nodiscard]] bool set_name_length(std::size_t n) { return name.resize(n); }
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk) { return fits(tk, name); }
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }

private:
    bool has_name_ = false;
};
