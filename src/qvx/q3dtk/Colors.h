// Colours for the different kinds of geometry, and the colour map to which colour indices refer.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

// The kinds of geometry to which an attribute applies. In a stored mask, each `extended` bit says that another part
// follows.
namespace q3dtk::Geometry {
enum Kind : std::uint32_t {
    face = 0x1,
    edge = 0x2,
    line = 0x4,
    marker = 0x8,
    text = 0x10,
    window = 0x20,
    extended = 0x80,
    ambient = 0x100,
    face_contrast = 0x400,
    window_contrast = 0x800,
    back = 0x2000,
    vertex = 0x4000,
    extended_twice = 0x8000,
    edge_contrast = 0x10000,
    line_contrast = 0x20000,
    marker_contrast = 0x40000,
    vertex_contrast = 0x80000,
    cut_edge = 0x100000,
    simple_reflection = 0x200000, // from version 1550 on
    cut_face = 0x400000,
    extended_thrice = 0x800000,
    text_contrast = 0x1000000,
};
// These add the `extended` bits. A colour mask is stored in parts of 8 bits, a visibility mask in parts of 8, 16 and 8
// bits.
constexpr std::uint32_t color_mask(std::uint32_t kinds)
{
    std::uint32_t mask = kinds & 0x17F7F7F;
    if (kinds > 0xFF) mask |= extended;
    if (kinds > 0xFFFF) mask |= extended_twice;
    return kinds > 0xFFFFFF ? mask | extended_thrice : mask;
}
constexpr std::uint32_t visibility_mask(std::uint32_t kinds)
{
    std::uint32_t mask = kinds & 0x37FFF7F;
    if (kinds > 0xFF) mask |= extended;
    return kinds > 0xFFFFFF ? mask | extended_thrice : mask;
}
}

// The base of all colours.
class TK_Masked_Color : public BBaseOpcodeHandler {
public:
    using BBaseOpcodeHandler::BBaseOpcodeHandler;

    std::uint32_t mask = 0; // kinds of geometry
    void set_geometry(std::uint32_t kinds) { mask = q3dtk::Geometry::color_mask(kinds); }

    TK_Status before_write(BStreamFileToolkit& tk);

protected:
    template<class Ar> TK_Status mask_fields(Ar& ar, const char* const (&tags)[4]);
};

// A material: up to seven channels, each a colour or the name of a texture.
class TK_Color : public q3dtk::OpcodeWithFields<TK_Color, TK_Masked_Color> {
public:
    TK_Color() : OpcodeWithFields('"') {}

    enum Channels : std::uint16_t {
        has_diffuse = 0x1,
        has_specular = 0x2,
        has_mirror = 0x4,
        has_transmission = 0x8,
        has_emission = 0x10,
        has_gloss = 0x20,
        has_index = 0x40,
        extended = 0x80,
        has_environment = 0x100,
        has_bump = 0x200,
    };
    struct Channel {
        float rgb[3] = {};
        BArray<char> name; // of a texture, instead of rgb; at most 255 bytes, except for diffuse
    };
    std::uint16_t channels = 0;
    Channel diffuse, specular, mirror, transmission, emission;
    BArray<char> environment, bump;
    float gloss = 0, index = 0;

    // Each function enables its channel, or disables it if the name is null. They return false when memory runs out.
    bool set_diffuse_name(const char* name) { return set_name(diffuse.name, has_diffuse, name); }
    bool set_specular_name(const char* name) { return set_name(specular.name, has_specular, name); }
    bool set_mirror_name(const char* name) { return set_name(mirror.name, has_mirror, name); }
    bool set_transmission_name(const char* name) { return set_name(transmission.name, has_transmission, name); }
    bool set_emission_name(const char* name) { return set_name(emission.name, has_emission, name); }
    bool set_environment_name(const char* name) { return set_name(environment, has_environment, name); }
    bool set_bump_name(const char* name) { return set_name(bump, has_bump, name); }

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);

private:
    bool set_name(BArray<char>& to, std::uint16_t channel, const char* name);
};

class TK_Color_RGB final : public q3dtk::OpcodeWithFields<TK_Color_RGB, TK_Masked_Color> {
public:
    TK_Color_RGB() : OpcodeWithFields('~') {}

    float rgb[3] = {};

    template<class Ar> TK_Status fields(Ar& ar);
};

class TK_Color_By_Value final : public q3dtk::OpcodeWithFields<TK_Color_By_Value, TK_Masked_Color> {
public:
    TK_Color_By_Value() : OpcodeWithFields(0x0B) {}

    std::uint8_t space = 0;
    float value[3] = {};

    template<class Ar> TK_Status fields(Ar& ar);
};

// A colour map index of one byte (0x08) or two (0x09).
class TK_Color_By_Index final : public q3dtk::OpcodeWithFields<TK_Color_By_Index, TK_Masked_Color> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    std::int32_t index = -1;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
};

class TK_Color_By_FIndex final : public q3dtk::OpcodeWithFields<TK_Color_By_FIndex, TK_Masked_Color> {
public:
    TK_Color_By_FIndex() : OpcodeWithFields(0x0A) {}

    float index = -1;

    template<class Ar> TK_Status fields(Ar& ar);
};

class TK_Color_Map final : public q3dtk::OpcodeWithFields<TK_Color_Map> {
public:
    TK_Color_Map() : OpcodeWithFields(0x0C) {}

    static constexpr std::int32_t max_colors = 256;
    enum Format : std::uint8_t { colors = 0, text = 1 };
    std::uint8_t format = colors;
    std::int32_t length = 0; // number of colours
    float values[max_colors][3] = {};
    BArray<char> string;

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
};
