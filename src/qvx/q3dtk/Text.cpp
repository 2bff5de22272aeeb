#include "qvx/q3dtk/Text.h"

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

namespace {

const HandlerFamily texts([](HandlerTable& table) {
    table.add<TK_Text>('T', 'x');
    table.add<TK_Font>();
    table.add<TK_Text_Font>();
});

constexpr const char* unknown_type = "Unknown font type";
constexpr const char* bad_region = "bad Text region count";
constexpr const char* bad_attribute_count = "bad Text attribute count";

// Two small numbers in a byte, where 15 stands for -1.
std::uint8_t pack(const int (&pair)[2]) { return std::uint8_t((pair[0] & 0xF) | (pair[1] & 0xF) << 4); }
void unpack(std::uint8_t byte, int (&pair)[2])
{
    pair[0] = (byte & 0xF) == 15 ? -1 : byte & 0xF;
    pair[1] = byte >> 4 == 15 ? -1 : byte >> 4;
}

}

bool TK_Text::set_string(std::u16string_view text)
{
    encoding = utf16;
    if (!string.assign({reinterpret_cast<const char*>(text.data()), 2 * text.size()})) return false;
    return string.resize(string.size() + 2);
}

void TK_Text::Reset()
{
    std::ranges::fill(position, 0.0f);
    string.clear();
    encoding = options = region_options = region_count = 0;
    attributes.clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_Text::before_write(BStreamFileToolkit& tk)
{
    if (options & has_region && region_count > std::size(region)) return tk.Error(bad_region);
    if (attributes.size() > std::size_t(max_parts)) return tk.Error(bad_attribute_count);
    for (const Attribute& attribute : attributes)
        if (const TK_Status s = fits(tk, attribute.name, max_array_bytes); s != TK_Ok) return s;
    return fits(tk, string, max_array_bytes);
}

template<class Ar> TK_Status TK_Text::attribute_fields(Ar& ar, Attribute& attribute)
{
    BSF_FIELDS
    BSF_STEP(ar.u16("Mask", attribute.mask));
    if (attribute.mask & 0x1) BSF_STEP(ar.string(Length::i32, "Len", "Name", attribute.name));
    if (attribute.mask & 0x2) {
        BSF_STEP(ar.f32("Size", attribute.size));
        BSF_STEP(ar.u8("Size_units", attribute.size_units));
    }
    if (attribute.mask & 0x4) {
        BSF_STEP(ar.f32("Vertical_Offset", attribute.vertical_offset));
        BSF_STEP(ar.u8("Vertical_Offset_Unit", attribute.vertical_offset_units));
    }
    if (attribute.mask & 0x20) BSF_STEP(ar.f32("Slant", attribute.slant));
    if (attribute.mask & 0x80) BSF_STEP(ar.f32("Rotation", attribute.rotation));
    if (attribute.mask & 0x40) BSF_STEP(ar.f32("Width_Scale", attribute.width_scale));
    BSF_END;
}

template<class Ar> TK_Status TK_Text::fields(Ar& ar)
{
    const auto known_options = std::uint8_t(ar.needed(options, {{1002, has_region}, {1210, has_attributes}}));
    auto& o = ar.field(known_options, options);

    BSF_FIELDS
    BSF_STEP(ar.floats("Position", position, 3));
    if (opcode() == 'x') BSF_STEP(ar.u8("Encoding", encoding));

    length_ = std::int32_t(string.size());
    if (ar.version() > 600) {
        BSF_STEP(ar.length(Length::u8_u16_i32, "Length", length_, "bad Text length"));
    } else if (ar.text) {
        BSF_STEP(ar.length(Length::i32, "Length", length_, "bad Text length"));
    } else {
        length_ = std::min(length_, 255); // the limit of these versions
        BSF_STEP(ar.u8("Length", length_));
    }
    if (opcode() == 'x' && encoding == utf32) {
        BSF_STEP(ar.chars32(string, length_ / 4));
    } else if (opcode() == 'x' && encoding == utf16) {
        BSF_STEP(ar.chars16(string, length_ / 2));
    } else {
        BSF_STEP(ar.chars("String", string, length_));
    }
    // The length includes an incomplete last character, whose bytes are not in the stream.
    if (ar.reading && !string.resize(std::size_t(length_))) return ar.fail(no_memory);

    if (ar.reading) options = 0;
    if (ar.since(1002)) BSF_STEP(ar.flags8("Options", o));
    if (o & has_region) {
        BSF_STEP(ar.u8("Region_Options", region_options));
        BSF_STEP(ar.u8("Region_Count", region_count));
        BSF_STEP(ar.floats("Region", {region[0], 12}, {3, region_count}, bad_region));
    }
    if (o & has_attributes) {
        attribute_count_ = std::int32_t(attributes.size());
        BSF_STEP(ar.count("Count", attribute_count_, bad_attribute_count));
        if (!ar.add_parts(attribute_count_)) return ar.fail(bad_attribute_count);
        if (ar.reading) attributes.clear();
        for (ar.progress() = 0; ar.progress() < attribute_count_; ++ar.progress()) {
            if (ar.reading) attributes.emplace_back();
            BSF_STEP(attribute_fields(ar, attributes[std::size_t(ar.progress())]));
        }
    }
    BSF_END;
}

void TK_Font::Reset()
{
    name.clear();
    lookup.clear();
    data.clear();
    encoding = 0;
    OpcodeWithFields::Reset();
}

TK_Status TK_Font::before_write(BStreamFileToolkit& tk)
{
    if (type != 0) return tk.Error(unknown_type);
    if (encoding == TK_Text::utf32)
        if (const TK_Status s = since(tk, 1210); s != TK_Ok) return s;
    for (const BArray<char>* text : {&name, &lookup})
        if (const TK_Status s = fits(tk, *text); s != TK_Ok) return s;
    return fits(tk, data, max_array_bytes);
}

template<class Ar> TK_Status TK_Font::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.flags8("Type", type));
    if (type != 0) return ar.fail(unknown_type);
    BSF_STEP(ar.string(Length::u8, "Name_Length", "Name", name));
    BSF_STEP(ar.u8("Encoding", encoding));
    BSF_STEP(ar.string(Length::u8, "LookUp_Length", "LookUp", lookup, false));
    BSF_STEP(ar.string(Length::i32, "Length", "Bytes", data, false));
    BSF_END;
}

void TK_Text_Font::Reset()
{
    names.clear();
    renderers[0] = renderers[1] = preferences[0] = preferences[1] = -1;
    renderer_cutoff = preference_cutoff = -1;
    OpcodeWithFields::Reset();
}

TK_Status TK_Text_Font::before_write(BStreamFileToolkit& tk)
{
    const auto is_out_of_range = [](const int(&pair)[2], int max) {
        return std::min(pair[0], pair[1]) < -1 || std::max(pair[0], pair[1]) > max;
    };
    constexpr int max = 14;
    if (mask & has_renderers && is_out_of_range(renderers, tk.target_version < 1325 ? INT8_MAX : max))
        return tk.Error(number_does_not_fit);
    if (mask & has_preferences && is_out_of_range(preferences, max)) return tk.Error(number_does_not_fit);
    return fits(tk, names);
}

template<class Ar> TK_Status TK_Text_Font::fields(Ar& ar)
{
    const std::uint32_t newer_mask = ar.needed(mask, {{1210, ~0x7FFFu}, {1220, ~0x3FFFFu}, {1325, ~0x1FFFFFu}});
    const std::uint32_t known_mask = announce(announce(newer_mask, extended_twice), extended);
    auto& m = ar.field(known_mask, mask);
    const auto both = [&](std::uint32_t bit) { return (m & value & bit) != 0; };

    BSF_FIELDS
    BSF_STEP(ar.flags8("Mask", m));
    BSF_STEP(ar.flags8("Value", value));
    if (m & extended) {
        BSF_STEP(ar.flags8("Extended_Mask", m, 8));
        BSF_STEP(ar.bits8("Extended_Value", value, 8));
    }
    if (m & extended_twice) {
        BSF_STEP(ar.bits16("Font_Extended2", m, 16));
        BSF_STEP(ar.bits16("Font_Extended2", value, 16));
    }
    if (both(has_names)) BSF_STEP(ar.string(Length::u8, "Name_Length", "Font_Name", names));
    if (both(has_size)) {
        BSF_STEP(ar.f32("Font_Size", size));
        BSF_STEP(ar.u8("Size_Units", size_units));
    }
    if (both(has_size_tolerance)) {
        BSF_STEP(ar.f32("Font_Size_Tolerence", size_tolerance));
        BSF_STEP(ar.u8("Font_Size_Tolerence", size_tolerance_units));
    }
    if (both(has_transforms)) BSF_STEP(ar.u8("Font_Transforms", transforms));
    if (both(has_rotation)) BSF_STEP(ar.f32("Font_Rotation", rotation));
    if (both(has_slant)) BSF_STEP(ar.f32("Font_Slant", slant));
    if (both(has_width_scale)) BSF_STEP(ar.f32("Font_Width_Scale", width_scale));
    if (both(has_extra_space)) {
        BSF_STEP(ar.f32("Font_Extra_Space", extra_space));
        BSF_STEP(ar.u8("Font_Extra_Space_Units", extra_space_units));
    }
    if (both(has_line_spacing)) BSF_STEP(ar.f32("Font_Line_Spacing", line_spacing));
    if (both(has_greeking_limit)) {
        BSF_STEP(ar.f32("Greeking_Limit", greeking_limit));
        BSF_STEP(ar.u8("Greeking_Units", greeking_units));
    }
    if (both(has_greeking_mode)) BSF_STEP(ar.u8("Greeking_Mode", greeking_mode));
    if (m & has_renderers) {
        pair_ = ar.version() < 1325 ? std::uint8_t(renderers[0]) : pack(renderers);
        BSF_STEP(ar.u8("Font_Renderer", pair_));
        if (ar.reading && ar.version() < 1325) renderers[0] = renderers[1] = std::int8_t(pair_);
        if (ar.reading && ar.version() >= 1325) unpack(pair_, renderers);
        if (ar.since(1325)) {
            BSF_STEP(ar.f32("Font_Renderer_Cutoff", renderer_cutoff));
            BSF_STEP(ar.u8("Font_Renderer_Cutoff_Units", renderer_cutoff_units));
        }
    }
    if (m & has_preferences) {
        pair_ = pack(preferences);
        BSF_STEP(ar.u8("Font_Preferences", pair_));
        if (ar.reading) unpack(pair_, preferences);
        BSF_STEP(ar.f32("Font_Preferences_Cutoff", preference_cutoff));
        BSF_STEP(ar.u8("Font_Preferences_Cutoff", preference_cutoff_units));
    }
    BSF_END;
}
