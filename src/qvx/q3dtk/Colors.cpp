#include "qvx/q3dtk/Colors.h"

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

static const HandlerFamily colors([](HandlerTable& table) {
    table.add<TK_Color>();
    table.add<TK_Color_RGB>();
    table.add<TK_Color_By_Value>();
    table.add<TK_Color_By_Index>(0x08, 0x09);
    table.add<TK_Color_By_FIndex>();
    table.add<TK_Color_Map>();
});

static constexpr const char* plain_mask[] = {"Mask", "Mask", "Mask", "Mask"};

// Skips a colour for kinds of geometry that the target version does not know.
TK_Status TK_Masked_Color::before_write(BStreamFileToolkit& tk)
{
    using namespace Geometry;
    if (tk.target_version >= 1550) return TK_Ok;
    return mask & ~(simple_reflection | extended | extended_twice | extended_thrice) ? TK_Ok : TK_Not_Applicable;
}

template<class Ar> TK_Status TK_Masked_Color::mask_fields(Ar& ar, const char* const (&tags)[4])
{
    using namespace Geometry;
    const std::uint32_t newer_mask = ar.needed(mask, {{1550, simple_reflection}});
    const std::uint32_t known_mask =
        announce(announce(announce(newer_mask, extended_thrice), extended_twice), extended);
    auto& m = ar.field(known_mask, mask);

    BSF_FIELDS
    BSF_STEP(ar.flags8(tags[0], m));
    if (m & extended) BSF_STEP(ar.flags8(tags[1], m, 8));
    if (m & extended_twice) BSF_STEP(ar.flags8(tags[2], m, 16));
    if (m & extended_thrice) BSF_STEP(ar.flags8(tags[3], m, 24));
    BSF_END;
}

bool TK_Color::set_name(BArray<char>& to, std::uint16_t channel, const char* name)
{
    channels = std::uint16_t(name ? channels | channel : channels & ~channel);
    return to.assign(name ? name : "");
}

void TK_Color::Reset()
{
    mask = 0;
    channels = 0;
    for (BArray<char>* name :
        {&diffuse.name, &specular.name, &mirror.name, &transmission.name, &emission.name, &environment, &bump})
        name->clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_Color::before_write(BStreamFileToolkit& tk)
{
    const struct {
        std::uint16_t channel;
        const BArray<char>& name;
        const char* error;
    } names[] = {
        {has_specular, specular.name, ">255 specular texture not yet supported"},
        {has_mirror, mirror.name, ">255 mirror texture not yet supported"},
        {has_transmission, transmission.name, ">255 transmission texture not yet supported"},
        {has_emission, emission.name, ">255 emission texture not yet supported"},
        {has_environment, environment, ">255 environment texture not yet supported"},
        {has_bump, bump, ">255 bump texture not yet supported"},
    };
    for (const auto& [channel, name, error] : names)
        if (channels & channel && name.size() > 255) return tk.Error(error);
    const TK_Status s = fits(tk, diffuse.name, max_array_bytes);
    return s == TK_Ok ? TK_Masked_Color::before_write(tk) : s;
}

template<class Ar> TK_Status TK_Color::fields(Ar& ar)
{
    static constexpr const char* mask_tags[] = {"Mask", "Extended_Mask", "Extended_Colors", "Extended2"};
    static constexpr struct {
        std::uint16_t bit;
        Channel TK_Color::*channel;
        const char *name, *rgb;
    } all[] = {
        {has_diffuse, &TK_Color::diffuse, "Diffuse_Name", "Diffuse_RGB"},
        {has_specular, &TK_Color::specular, "Specular_Name", "Specular_RGB"},
        {has_mirror, &TK_Color::mirror, "Mirror_Name", "Mirror_RGB"},
        {has_transmission, &TK_Color::transmission, "Transmission_Name", "Transmission_RGB"},
        {has_emission, &TK_Color::emission, "Emission_Name", "Emission_RGB"},
    };
    const auto wire_channels = std::uint16_t(announce(channels, extended));
    auto& c = ar.field(wire_channels, channels);
    const auto channel = [&]() -> Channel& { return this->*all[ar.progress()].channel; };

    BSF_FIELDS
    BSF_STEP(mask_fields(ar, mask_tags));
    BSF_STEP(ar.flags8("Channels", c));
    if (c & extended) BSF_STEP(ar.flags8("Channels_Extended", c, 8));
    for (ar.progress() = 0; ar.progress() < std::ssize(all); ++ar.progress()) {
        if (!(c & all[ar.progress()].bit)) continue;
        // Only a diffuse name may be long.
        BSF_STEP(ar.string(ar.text   ? Length::i32
                : ar.progress() == 0 ? Length::u8_i32
                                     : Length::u8,
            "Length", all[ar.progress()].name, channel().name, false));
        if (channel().name.empty()) BSF_STEP(ar.colors(all[ar.progress()].rgb, channel().rgb, 3));
    }
    if (c & has_diffuse && ar.version() >= 1450 && diffuse.name.view().find(',') != std::string_view::npos)
        ar.needs(1450);
    if (c & has_gloss) BSF_STEP(ar.f32("Gloss", gloss));
    if (c & has_index) BSF_STEP(ar.f32("Index", index));
    if (c & has_environment) BSF_STEP(ar.string(Length::u8, "Length", "Environment", environment));
    if (c & has_bump) BSF_STEP(ar.string(Length::u8, "Length", "Bump", bump));
    BSF_END;
}

template<class Ar> TK_Status TK_Color_RGB::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(mask_fields(ar, plain_mask));
    BSF_STEP(ar.colors("RGB", rgb, 3));
    BSF_END;
}

template<class Ar> TK_Status TK_Color_By_Value::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(mask_fields(ar, plain_mask));
    BSF_STEP(ar.u8("Space", space));
    BSF_STEP(ar.floats("Value", value, 3));
    BSF_END;
}

TK_Status TK_Color_By_Index::before_write(BStreamFileToolkit& tk)
{
    return opcode() == 0x08 || opcode() == 0x09 ? TK_Masked_Color::before_write(tk) : tk.Error(nullptr);
}

template<class Ar> TK_Status TK_Color_By_Index::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(mask_fields(ar, plain_mask));
    if (ar.text) {
        BSF_STEP(ar.i32("Index", index));
    } else {
        index &= opcode() == 0x08 ? 0xFF : 0xFFFF; // the stream has no more bits
        BSF_STEP(opcode() == 0x08 ? ar.u8("Index", index) : ar.u16("Index", index));
    }
    BSF_END;
}

template<class Ar> TK_Status TK_Color_By_FIndex::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(mask_fields(ar, plain_mask));
    BSF_STEP(ar.f32("Index", index));
    BSF_END;
}

void TK_Color_Map::Reset()
{
    string.clear();
    format = colors;
    OpcodeWithFields::Reset();
}

TK_Status TK_Color_Map::before_write(BStreamFileToolkit& tk)
{
    if (format != text) return length < 0 || length > max_colors ? tk.Error("bad Color Map length") : TK_Ok;
    if (since(tk, 1345) != TK_Ok) return tk.Error("String Color Maps not supported in this file version");
    return fits(tk, string, max_array_bytes);
}

template<class Ar> TK_Status TK_Color_Map::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.u8("Format", format));
    if (format == text) {
        BSF_STEP(ar.string(Length::i32, "Length", "String", string));
    } else {
        BSF_STEP(ar.count("Length", length, "bad Color Map length", max_colors));
        BSF_STEP(ar.colors("Values", values[0], {3, length}));
    }
    BSF_END;
}
