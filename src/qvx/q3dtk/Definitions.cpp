#include "qvx/q3dtk/Definitions.h"

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

static const HandlerFamily definitions([](HandlerTable& table) {
    table.add<TK_Texture>();
    table.add<TK_Glyph_Definition>();
    table.add<TK_Line_Style>();
    table.add<Q3D_Image>();
});

void TK_Texture::Reset()
{
    name.clear();
    image.clear();
    flags = 0;
    param_source = tiling = interpolation = decimation = red_mapping = green_mapping = blue_mapping = alpha_mapping = 0;
    parameter_function = layout = apply_mode = param_offset = 0;
    std::ranges::fill(value_scale, 0.0f);
    transform.clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_Texture::before_write(BStreamFileToolkit& tk)
{
    if (flags == 0 && name.view() == image.view()) return TK_Not_Applicable;
    for (const BArray<char>* text : {&name, &image})
        if (const TK_Status s = fits(tk, *text, max_array_bytes); s != TK_Ok) return s;
    return fits(tk, transform);
}

template<class Ar> TK_Status TK_Texture::fields(Ar& ar)
{
    const std::uint32_t known_flags = announce(ar.needed(flags, {{1165, ~0x7FFFu}}), extended);
    const auto known_decimation = std::uint8_t(decimation == 7 && ar.version() < 1410 ? 3 : decimation);
    auto& f = ar.field(known_flags, flags);

    BSF_FIELDS
    BSF_STEP(ar.string(Length::u8_i32, "Name_Length", "Name", name));
    BSF_STEP(ar.string(Length::u8_i32, "Image_Length", "Image", image));
    BSF_STEP(ar.flags16("Flags", f));
    if (f & extended) BSF_STEP(ar.bits16("Texture_Extended", f, 16));
    if (f & has_param_source) BSF_STEP(ar.u8("Texture_Param_Source", param_source));
    if (f & has_tiling) BSF_STEP(ar.u8("Texture_Tiling", tiling));
    if (f & has_interpolation) BSF_STEP(ar.u8("Texture_Interpolation", interpolation));
    if (f & has_decimation) {
        if (known_decimation == 7) ar.needs(1410);
        BSF_STEP(ar.u8("Texture_Decimation", ar.field(known_decimation, decimation)));
    }
    if (f & has_red_mapping) BSF_STEP(ar.u8("Texture_Red_Mapping", red_mapping));
    if (f & has_green_mapping) BSF_STEP(ar.u8("Texture_Green_Mapping", green_mapping));
    if (f & has_blue_mapping) BSF_STEP(ar.u8("Texture_Blue_Mapping", blue_mapping));
    if (f & has_alpha_mapping) BSF_STEP(ar.u8("Texture_Alpha_Mapping", alpha_mapping));
    if (f & has_parameter_function) BSF_STEP(ar.u8("Texture_Parameter_Function", parameter_function));
    if (f & has_layout) BSF_STEP(ar.u8("Texture_Layout", layout));
    if (f & has_value_scale) BSF_STEP(ar.floats("Texture_Value_Scale", value_scale, 2));
    if (f & has_transform) BSF_STEP(ar.string(Length::u8, "Length", "Texture_Transform", transform));
    if (f & has_apply_mode) BSF_STEP(ar.u8("Apply_Mode", apply_mode));
    if (f & has_param_offset) BSF_STEP(ar.u8("Texture_Param_Offset", param_offset));
    BSF_END;
}

void TK_Glyph_Definition::Reset()
{
    name.clear();
    data.clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_Glyph_Definition::before_write(BStreamFileToolkit& tk)
{
    const TK_Status s = since(tk, 1160, name);
    return s == TK_Ok ? fits(tk, data, 65535) : s;
}

template<class Ar> TK_Status TK_Glyph_Definition::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.string(Length::u8, "Name_Length", "Name", name));
    BSF_STEP(ar.string(Length::u16, "Size", "Data", data));
    BSF_END;
}

void TK_Line_Style::Reset()
{
    name.clear();
    definition.clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_Line_Style::before_write(BStreamFileToolkit& tk)
{
    const TK_Status s = since(tk, 1160, name);
    return s == TK_Ok ? fits(tk, definition, 65535) : s;
}

template<class Ar> TK_Status TK_Line_Style::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.string(Length::u8, "Name_Length", "Name", name));
    BSF_STEP(ar.string(Length::u16, "Definition_Length", "Definition", definition));
    BSF_END;
}

void Q3D_Image::Reset()
{
    name.clear();
    OpcodeWithFields::Reset();
}

// The text form leaves out the length if there is no name.
template<class Ar> TK_Status Q3D_Image::fields(Ar& ar)
{
    BSF_FIELDS
    has_name_ = !ar.text || !name.empty();
    BSF_STEP(ar.peek_tag("Name_Length", has_name_));
    if (has_name_) {
        BSF_STEP(ar.string(Length::u8, "Name_Length", "Name", name));
    } else if (ar.reading) {
        name.clear();
    }
    BSF_STEP(ar.i32("Width", width));
    BSF_STEP(ar.i32("Height", height));
    BSF_STEP(ar.u8("Bits_Per_Pixel", bits_per_pixel));
    BSF_END;
}
