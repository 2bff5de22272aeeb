#include "qvx/q3dtk/Attributes.h"

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

static const HandlerFamily attributes([](HandlerTable& table) {
    table.add<TK_Heuristics>();
    table.add<TK_Visibility>();
    table.add<TK_Selectability>();
    table.add<TK_Matrix>('$', '%');
    table.add<TK_Size>(0x0E, ' ', '+', '=');
    table.add<TK_Enumerated>('#', '*', 'P', 'h', 'p');
    table.add<TK_Named>(0x0D, '-', '@');
    table.add<TK_Conditions>();
    table.add<TK_User_Options>();
    table.add<TK_Unicode_Options>();
    table.add<TK_User_Index>();
    table.add<TK_User_Value>();
    table.add<TK_Camera>('>', '}');
    table.add<TK_Window>();
    table.add<TK_Callback>();
});

template class q3dtk::OpcodeWithFields<TK_Camera>;
template class q3dtk::OpcodeWithFields<TK_User_Options>;

template<class Ar> TK_Status TK_Heuristics::fields(Ar& ar)
{
    static constexpr const char* weight_tags[] = {"Ordered_Weight_0", "Ordered_Weight_1", "Ordered_Weight_2",
        "Ordered_Weight_3", "Ordered_Weight_4", "Ordered_Weight_5"};

    const std::uint32_t known_mask =
        announce(ar.needed(mask,
                     {{705, ~(extended - 1u)}, {1201, has_culling}, {1401, has_weights | has_internal_polyline_limit},
                         {1515, has_extent_mode}}),
            extended);
    const std::uint32_t newer_culling = ar.needed(known_mask & value & has_culling ? culling : 0,
        {{1415, ~(culling_extended - 1u)}, {1510, has_maximum_extent}, {1550, has_culling_words | has_culling_word}});
    const auto known_culling = std::uint16_t(ar.text ? newer_culling : announce(newer_culling, culling_extended));
    auto& m = ar.field(known_mask, mask);
    auto& c = ar.field(known_culling, culling);
    const auto both = [&](std::uint32_t bits) { return (m & value & bits) != 0; };

    BSF_FIELDS
    if (ar.reading) { // the text form may lack these
        extent_mode = 0;
        std::ranges::fill(culling_words, 0);
        culling_word = 0;
    }
    BSF_STEP(ar.flags16("Mask_Extended", m));
    if (m & extended) BSF_STEP(ar.flags16("Mask_Extended", m, 16));
    BSF_STEP(ar.flags16("Value_Extended", value));
    if (m & extended) BSF_STEP(ar.flags16("Value_Extended", value, 16));
    if (both(has_related_select_limit)) BSF_STEP(ar.i32("Related_Select_Limit", related_select_limit));
    if (both(has_internal_select_limit)) BSF_STEP(ar.i32("Internal_Select_Limit", internal_select_limit));
    if (both(has_extras)) BSF_STEP(ar.flags8("Extras", extras));
    if (both(has_culling) && ar.version() > 705) {
        if (ar.text) {
            BSF_STEP(ar.flags16("Culling", c));
        } else {
            BSF_STEP(ar.flags8("Culling", c));
            if (c & culling_extended) BSF_STEP(ar.flags8("Culling", c, 8));
        }
    } else if (ar.reading) {
        culling = 0;
    }
    if (ar.version() >= 1201) {
        if (c & has_pixel_threshold) BSF_STEP(ar.i32("Pixel_Threshold", pixel_threshold));
        if (c & has_extent_culling) BSF_STEP(ar.i32("Extent_Culling", extent_culling));
        if (c & has_maximum_extent) BSF_STEP(ar.i32("Maximum_Extent_Mode", maximum_extent));
    }
    if (m & has_weights) {
        BSF_STEP(ar.u8("Ordered_Weight_Mask", weight_mask));
        for (ar.progress() = 0; ar.progress() < 6; ++ar.progress())
            if (weight_mask >> ar.progress() & 1) BSF_STEP(ar.f32(weight_tags[ar.progress()], weights[ar.progress()]));
    }
    if (both(has_internal_polyline_limit)) BSF_STEP(ar.i32("Internal_Polyline_Limit", internal_polyline_limit));
    if (m & has_extent_mode) {
        BSF_STEP(ar.binary_only("Extent_Mode", is_present_));
        if (is_present_) BSF_STEP(ar.u8("Extent_Mode", extent_mode));
    }
    if (c & has_culling_words) {
        BSF_STEP(ar.binary_only("Culling_Words", is_present_));
        if (is_present_) BSF_STEP(ar.i32s("Culling_Words", culling_words, 3));
    }
    if (c & has_culling_word) {
        BSF_STEP(ar.binary_only("Culling_Word", is_present_));
        if (is_present_) BSF_STEP(ar.i32("Culling_Word", culling_word));
    }
    BSF_END;
}

template<class Ar> TK_Status TK_Visibility::fields(Ar& ar)
{
    using namespace Geometry;
    const std::uint32_t newer_mask = ar.needed(mask, {{1305, ~0x7FFFFFu}});
    const std::uint32_t known_mask = announce(announce(newer_mask, extended_thrice), extended);
    auto& m = ar.field(known_mask, mask);

    BSF_FIELDS
    BSF_STEP(ar.flags8("Mask", m));
    BSF_STEP(ar.flags8("Value", value));
    if (m & extended) {
        BSF_STEP(ar.flags16("Geo_Extended_Mask", m, 8));
        BSF_STEP(ar.flags16("Geo_Extended_Value", value, 8));
    }
    if (m & extended_thrice) {
        BSF_STEP(ar.flags8("Geo_Extended2_Mask", m, 24));
        BSF_STEP(ar.flags8("Geo_Extended2_Value", value, 24));
    }
    BSF_END;
}

TK_Status TK_Selectability::before_write(BStreamFileToolkit& tk)
{
    const std::uint32_t max = !(mask & wide) ? 0xFF : tk.ascii_mode ? ~0u : 0xFFFF;
    const bool good = std::max({down, up, move_down, move_up, invisible}) <= max;
    const TK_Status s = since(tk, 650);
    return s == TK_Ok && !good ? tk.Error(number_does_not_fit) : s;
}

template<class Ar> TK_Status TK_Selectability::fields(Ar& ar)
{
    static constexpr struct {
        const char* tag;
        std::uint32_t TK_Selectability::*word;
    } words[] = {
        {"Mask", &TK_Selectability::mask},
        {"Mouse_Down", &TK_Selectability::down},
        {"Mouse_Up", &TK_Selectability::up},
        {"Mouse_Move_Down", &TK_Selectability::move_down},
        {"Mouse_Move_Up", &TK_Selectability::move_up},
        {"Invisible", &TK_Selectability::invisible},
    };
    const auto word = [&]() -> std::uint32_t& { return this->*words[ar.progress()].word; };
    const auto tag = [&] { return words[ar.progress()].tag; };

    BSF_FIELDS
    for (ar.progress() = 0; ar.progress() < std::ssize(words); ++ar.progress()) {
        if (ar.text && (ar.reading || mask & wide)) {
            BSF_STEP(ar.flags32(tag(), word()));
        } else {
            BSF_STEP(ar.flags8(tag(), word()));
            if (mask & wide) BSF_STEP(ar.flags8(tag(), word(), 8));
        }
    }
    BSF_END;
}

template<class Ar> TK_Status TK_Matrix::fields(Ar& ar)
{
    static constexpr const char* rows[] = {"Matrix_0-3", "Matrix_4-8", "Matrix_9-12", "Matrix_13-16"};
    BSF_FIELDS
    for (ar.progress() = 0; ar.progress() < 4; ++ar.progress()) {
        BSF_STEP(ar.floats(rows[ar.progress()], {matrix + 4 * ar.progress(), 3}, 3));
        if (ar.reading) matrix[4 * ar.progress() + 3] = ar.progress() == 3;
    }
    BSF_END;
}

// A negative sign says that units follow, even if the value is -0.
template<class Ar> TK_Status TK_Size::fields(Ar& ar)
{
    BSF_FIELDS
    wire_value_ = std::copysign(value, units == no_units ? 1.0f : -1.0f);
    BSF_STEP(ar.f32("Value", wire_value_));
    if (std::signbit(wire_value_)) {
        BSF_STEP(ar.u8("Units", units));
    } else {
        units = no_units;
    }
    value = std::abs(wire_value_);
    BSF_END;
}

template<class Ar> TK_Status TK_Enumerated::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.i8("Index", index));
    BSF_END;
}

void TK_Named::Reset()
{
    index = 0;
    name.clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_Named::before_write(BStreamFileToolkit& tk)
{
    if (const TK_Status s = since(tk, 1160); s != TK_Ok) return s;
    if (!name.empty()) return fits(tk, name);
    if ((index & 0xFF) == name_follows) return tk.Error("an index whose low byte is 255 would be read as a name");
    return index == (opcode() == '@' ? std::int8_t(index) : std::int16_t(index)) ? TK_Ok
                                                                                 : tk.Error(number_does_not_fit);
}

template<class Ar> TK_Status TK_Named::fields(Ar& ar)
{
    BSF_FIELDS
    pattern_ = name.empty() ? index : name_follows;
    high_ = std::uint8_t(pattern_ >> 8);
    if (ar.text) {
        BSF_STEP(ar.i32("Pattern", pattern_));
    } else {
        BSF_STEP(ar.bits8("Pattern", pattern_));
    }
    if (pattern_ == name_follows) {
        BSF_STEP(ar.string(Length::u8, "Name_Length", "Name", name));
    } else {
        if (!ar.text && opcode() != '@') {
            BSF_STEP(ar.u8("Pattern", high_));
            pattern_ = std::int16_t((pattern_ & 0xFF) | high_ << 8);
        } else if (!ar.text) {
            pattern_ = std::int8_t(pattern_);
        }
        if (ar.reading) index = pattern_;
        name.clear();
    }
    BSF_END;
}

void TK_Conditions::Reset()
{
    string.clear();
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_Conditions::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.string(Length::u8_u16_i32, "Length", "String", string));
    BSF_END;
}

void TK_User_Options::Reset()
{
    string.clear();
    for (auto& handler : nested)
        handler.reset();
    OpcodeWithFields::Reset();
}

void TK_User_Options::rewind()
{
    written_ = 0;
    for (const auto& handler : nested)
        if (handler) handler->rewind();
    OpcodeWithFields::rewind();
}

TK_Status TK_User_Options::Write(BStreamFileToolkit& tk)
{
    if (written_ == 0) {
        if (const TK_Status s = OpcodeWithFields::Write(tk); s != TK_Ok) return s;
        written_ = 1;
    }
    for (; written_ <= std::size(nested); ++written_) {
        BBaseOpcodeHandler* const handler = nested[written_ - 1].get();
        if (!handler) continue;
        if (const TK_Status s = handler->Write(tk); s != TK_Ok) return s;
        needs(handler->version());
    }
    written_ = 0;
    return TK_Ok;
}

template<class Ar> TK_Status TK_User_Options::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.string(ar.text ? Length::i32 : Length::u16_i32, "Length", "String", string, false));
    BSF_END;
}

void TK_Unicode_Options::Reset()
{
    string.clear();
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_Unicode_Options::fields(Ar& ar)
{
    BSF_FIELDS
    length_ = std::int32_t(string.size());
    BSF_STEP(ar.length(Length::u16_i32, "Length", length_));
    BSF_STEP(ar.chars16(string, length_));
    BSF_END;
}

void TK_User_Index::Reset()
{
    indices.clear();
    values.clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_User_Index::before_write(BStreamFileToolkit& tk)
{
    const bool good = indices.size() == values.size() && indices.size() <= std::size_t(max_count);
    return good ? TK_Ok : tk.Error("bad User Index count");
}

template<class Ar> TK_Status TK_User_Index::fields(Ar& ar)
{
    BSF_FIELDS
    count_ = std::int32_t(indices.size());
    BSF_STEP(ar.count("Count", count_, "bad User Index count"));
    BSF_STEP(ar.i32s("Indices", indices, count_));
    if (!ar.ensure_size(values, count_)) return ar.fail(no_memory);
    for (ar.progress() = 0; ar.progress() < count_; ++ar.progress())
        BSF_STEP(ar.i32("Values", values[std::size_t(ar.progress())]));
    BSF_END;
}

template<class Ar> TK_Status TK_User_Value::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.i32("Value", value));
    BSF_END;
}

TK_Status TK_Camera::clone(BStreamFileToolkit& tk, std::unique_ptr<BBaseOpcodeHandler>& copy) const
{
    const TK_Status s = OpcodeWithFields::clone(tk, copy);
    if (copy) copy->set_opcode('>');
    return s;
}

TK_Status TK_Camera::before_write(BStreamFileToolkit& tk) { return opcode() == '}' ? since(tk, 610, name) : TK_Ok; }

template<class Ar> TK_Status TK_Camera::fields(Ar& ar)
{
    const auto known_projection = std::uint8_t(ar.needed(projection, {{1001, has_near_limit}}));
    auto& p = ar.field(known_projection, projection);

    BSF_FIELDS
    BSF_STEP(ar.signed_flags8("Projection", p));
    BSF_STEP(ar.floats("Setting", settings, 11));
    if (p & has_oblique_y) BSF_STEP(ar.f32("Camera_Oblique_Y", oblique_y));
    if (p & has_oblique_x) BSF_STEP(ar.f32("Camera_Oblique_X", oblique_x));
    if (p & has_near_limit) BSF_STEP(ar.f32("Camera_Near_Limit", near_limit));
    if (opcode() == '}') BSF_STEP(ar.string(Length::u8, "Length", "Name", name, false));
    BSF_END;
}

template<class Ar> TK_Status TK_Window::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.floats("Window", window, 4));
    BSF_END;
}

void TK_Callback::Reset()
{
    name.clear();
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_Callback::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.string(Length::u16, "Length", "String", name));
    BSF_END;
}
