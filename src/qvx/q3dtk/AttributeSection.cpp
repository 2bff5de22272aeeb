#include "qvx/q3dtk/AttributeSection.h"

#include "qvx/q3dtk/Archive.h"
#include "qvx/q3dtk/FloatCodec.h"
#include "qvx/q3dtk/Polyhedron.h"

#include <numbers>
#include <numeric>

namespace q3dtk {

namespace {

enum Coding {
    normals,    // quantised as pairs of angles; in old streams as x, y and z
    parameters, // quantised within their own box
    colors,     // quantised from 0 to 1
    indices,    // quantised between the smallest and the largest one
    unquantized,
    unquantized_1105, // introduced with version 1105
    face_regions,
    nested_opcodes,
};

constexpr float pi = std::numbers::pi_v<float>;
constexpr std::uint8_t trivial = 1, plain_values = 4, as_angles = 7;
constexpr std::uint8_t has_name = 255; // in a list: a name follows

constexpr const char *bad_normal_count = "invalid vertex normal count in TK_Polyhedron::read_vertex_normals",
                     *bad_normal = "invalid vertex normal index",
                     *bad_parameter_count = "invalid vertex parameter count in TK_Polyhedron::read_vertex_parameters",
                     *bad_parameter = "invalid vertex parameter index",
                     *bad_color_count = "invalid vertex color count in TK_Polyhedron::read_vertex_colors",
                     *bad_color = "invalid vertex index during set color",
                     *bad_index_count = "invalid vertex index count in TK_Polyhedron::read_vertex_indices",
                     *bad_index = "invalid vertex index during set color by index";

// The message for the same fault in a binary stream before version 650.
const char* in_old_streams(const char* message)
{
    return message == bad_parameter ? "invalid vertex parameter index (2)"
        : message == bad_color      ? "invalid vertex index during set color(2)"
        : message == bad_index      ? "invalid vertex index during set color by index (2)"
                                    : message;
}

}

// One way to store an attribute; some attributes have several. The table below has the order of the stream.
struct AttributeSection::Family {
    // The byte that identifies the attribute: `all` if every element has a value, `listed` if a list of elements
    // precedes the values.
    std::uint8_t all, listed;
    Coding coding;
    ElementValues TK_Polyhedron::*values = nullptr;
    const char *bad_count = nullptr, *bad_element = nullptr;

    // Tags in the text form.
    const char *group = nullptr, *all_values = nullptr, *count = nullptr, *value = nullptr;
    const char* name = nullptr; // tag of the name that follows a byte of 255

    bool are_angles = false; // normals as pairs of angles
};

const AttributeSection::Family AttributeSection::families[] = {
    {1, 2, normals, &TK_Polyhedron::vertex_normals,
        "invalid vertex normal count in TK_Polyhedron::read_vertex_normals_compressed",
        "invalid vertex normal index (2)", "Vertex_Normals", "Vertex_Normals", "Vertex_Normal_Count"},
    {17, 18, unquantized, &TK_Polyhedron::vertex_normals, bad_normal_count, bad_normal, "Vertex_Normals", "Normals",
        "Normal_Count", "Normals"},
    {19, 20, unquantized, &TK_Polyhedron::vertex_normals, bad_normal_count, bad_normal, "Vertex_Normals", "Normals",
        "Normal_Count", "Normals", nullptr, true},
    {3, 4, parameters, &TK_Polyhedron::vertex_parameters, bad_parameter_count, bad_parameter, "Parameters",
        "All_Parameters", "Parameter_Count"},
    {28, 27, unquantized, &TK_Polyhedron::vertex_parameters, bad_parameter_count, bad_parameter, "Parameters",
        "All_Parameters", "Parameter_Count", "Parameters"},
    {5, 6, colors, &TK_Polyhedron::vertex_face_colors, bad_color_count, bad_color, "Vertex_Color", "Vertex_Face_Color",
        "Vertex_Face_Color_Count"},
    {7, 8, colors, &TK_Polyhedron::vertex_edge_colors, bad_color_count, bad_color, "Vertex_Color", "Vertex_Edge_Color",
        "Vertex_Edge_Color_Count"},
    {9, 10, colors, &TK_Polyhedron::vertex_marker_colors, bad_color_count, bad_color, "Vertex_Color",
        "Vertex_Marker_Color", "Vertex_Marker_Color_Count"},
    {11, 12, indices, &TK_Polyhedron::vertex_face_indices, bad_index_count, bad_index, "Vertex_Indices",
        "Vertex_Face_Index", "Vertex_Face_Index_Count"},
    {13, 14, indices, &TK_Polyhedron::vertex_edge_indices, bad_index_count, bad_index, "Vertex_Indices",
        "Vertex_Edge_Index", "Vertex_Edge_Index_Count"},
    {15, 16, indices, &TK_Polyhedron::vertex_marker_indices, bad_index_count, bad_index, "Vertex_Indices",
        "Vertex_Marker_Index", "Vertex_Marker_Index_Count"},
    {'!', '"', colors, &TK_Polyhedron::face_colors, "invalid face color count in TK_Polyhedron::read_face_colors",
        "invalid face index during set color", "Face_Color", "Face_Color", "Face_Count", "Face_Color"},
    {'#', '$', indices, &TK_Polyhedron::face_indices, "invalid face index count in TK_Polyhedron::read_face_indices",
        "invalid face index during set color by index", "Face_Indices", "Face_Colors_by_Index", "Face_Count",
        "Face_Colors_by_Index"},
    {'3', '3', face_regions},
    {21, 22, unquantized_1105, &TK_Polyhedron::vertex_marker_visibilities, nullptr,
        "invalid vertex index during read vertex marker visibility", "Vertex_Marker_Visibilities", "Visibilities",
        "Visibilities", "Visibilities"},
    {23, 24, unquantized_1105, &TK_Polyhedron::vertex_marker_symbols, nullptr,
        "invalid vertex index during read vertex marker symbol", "Vertex_Marker_Symbols", "Symbols", "Symbol_Count",
        "Symbols", "Symbol_Strings"},
    {25, 26, unquantized_1105, &TK_Polyhedron::vertex_marker_sizes, nullptr,
        "invalid vertex index during read vertex marker sizes", "Vertex_Marker_Sizes", "Sizes", "Size_Count", "Sizes"},
    {'\'', '(', unquantized_1105, &TK_Polyhedron::face_visibilities, nullptr,
        "invalid face index during read face visibility", "Face_Visibilities", "Visibilities", "Visiblity_Count",
        "Visibilities"},
    {')', '*', unquantized_1105, &TK_Polyhedron::face_patterns, nullptr, "invalid face index during read face pattern",
        "Face_Patterns", "Face_Patterns", "Pattern_Count", "Face_Pattern"},
    {'%', '&', unquantized_1105, &TK_Polyhedron::face_normals, nullptr, "invalid face index during read face normals",
        "Face_Normals", "Face_Normals", "Face_Normal_Count", "Face_Normals", nullptr, true},
    {'M', 'N', unquantized_1105, &TK_Polyhedron::edge_visibilities, nullptr,
        "invalid edge index during read edge visibility", "Edge_Visibilities", "Visibilities", "Visiblity_Count",
        "Visibilities"},
    {'O', 'P', unquantized_1105, &TK_Polyhedron::edge_patterns, nullptr, "invalid edge index during read edge patterns",
        "Edge_Patterns", "Patterns", "PatternCount", "Patterns", "Pattern_Strings"},
    {'G', 'H', unquantized_1105, &TK_Polyhedron::edge_colors, nullptr, "invalid edge index during read edge colors",
        "Face_Color", "Colors", "Color_Count", "Colors"},
    {'I', 'J', unquantized_1105, &TK_Polyhedron::edge_indices, nullptr, "invalid edge index during read edge indices",
        "Edge_Indices", "Indices", "Index_Count", "Indices"},
    {'Q', 'R', unquantized_1105, &TK_Polyhedron::edge_weights, nullptr, "invalid edge index during read edge weights",
        "Edge_Weights", "Weights", "WeightCount", "Weights"},
    {'K', 'L', unquantized_1105, &TK_Polyhedron::edge_normals, nullptr, "invalid edge index during read edge normals",
        "Edge_Normals", "Edge_Normals", "Edge_Normal_Count", "Edge_Normals", nullptr, true},
    {'c', 'c', nested_opcodes},
};

// Returns whether family_ is written, and finds the elements that it lists.
bool AttributeSection::is_written(
    const BStreamFileToolkit& tk, const TK_Polyhedron& polyhedron, const NestedOpcodes& nested)
{
    const Family& f = *family_;
    if (f.coding == face_regions) return !polyhedron.face_regions.empty() && tk.target_version >= 705;
    if (f.coding == nested_opcodes) return !nested.empty() && tk.target_version >= 705;
    const ElementValues& v = polyhedron.*f.values;
    if (v.empty()) return false;

    const bool knows_names = tk.target_version >= 1160;
    const auto is_known = [&](std::size_t i) { return knows_names || !f.name || std::uint8_t(v.bytes[i]) != has_name; };
    numbers_.clear();
    is_listed_ = !v.names.empty() || std::ranges::count(v.is_set, 0) > 0;
    if (is_listed_)
        for (std::size_t i = 0; i < v.size(); ++i)
            if ((v.is_set.empty() || v.is_set[i]) && is_known(i)) numbers_.push_back(std::int32_t(i));
    if (f.coding == unquantized_1105) return tk.target_version >= 1105;
    if (is_listed_ && numbers_.empty()) return false;

    if (f.values == &TK_Polyhedron::vertex_normals) {
        // In the text form, quantised normals have no list. They always belong to the first vertices.
        const bool are_first = !is_listed_ || numbers_.back() + 1 == std::ssize(numbers_);
        const bool full_normals = tk.write_options & tk.full_normals || (tk.ascii_mode && !are_first);
        // Full normals are written as angles. Those with x, y and z are only read.
        return f.coding == normals ? !full_normals : full_normals && f.are_angles;
    }
    const bool full_parameters = tk.write_options & tk.full_parameters && tk.target_version >= 1175;
    return f.values != &TK_Polyhedron::vertex_parameters || (f.coding == unquantized) == full_parameters;
}

// Each family may occur only once. Otherwise, a short stream could keep a reader busy for a long time.
TK_Status AttributeSection::find_family(BStreamFileToolkit& tk, TK_Polyhedron& polyhedron)
{
    family_ = std::ranges::find_if(families, [&](const Family& f) { return opcode_ == f.all || opcode_ == f.listed; });
    const std::uint32_t bit = 1u << (family_ - families);
    if (family_ == std::end(families) || seen_ & bit) return tk.Error("unrecognized case in TK_Polyhedron::Read");
    seen_ |= bit;
    is_listed_ = opcode_ != family_->all;
    numbers_.clear();
    if (family_->values) (polyhedron.*family_->values).clear();
    return TK_Ok;
}

template<class Ar> TK_Status AttributeSection::fields(Ar& ar, TK_Polyhedron& polyhedron, NestedOpcodes& nested)
{
    BSF_FIELDS
    if (ar.writing) {
        for (family_ = families; family_ != std::end(families); ++family_) {
            if (!is_written(ar.toolkit(), polyhedron, nested)) continue;
            opcode_ = is_listed_ ? family_->listed : family_->all;
            BSF_STEP(ar.flags8("Optional_Opcode", opcode_));
            BSF_STEP(family(ar, polyhedron, nested));
        }
        opcode_ = 0;
        BSF_STEP(ar.flags8("Optional_Opcode", opcode_));
    } else {
        for (seen_ = 0;;) { // ends, because each family may occur only once
            BSF_STEP(ar.flags8("Optional_Opcode", opcode_));
            if (opcode_ == 0) break;
            if (const TK_Status s = find_family(ar.toolkit(), polyhedron); s != TK_Ok) return s;
            BSF_STEP(family(ar, polyhedron, nested));
        }
    }
    BSF_END;
}

template<class Ar> TK_Status AttributeSection::family(Ar& ar, TK_Polyhedron& polyhedron, NestedOpcodes& nested)
{
    if (family_->coding == face_regions) return regions_.fields(ar, polyhedron.face_regions, polyhedron.face_count());
    if (family_->coding == nested_opcodes) return collection(ar, nested);
    if (ar.text && family_->coding == normals && is_listed_) return first_normals(ar, polyhedron);
    return family_->coding < unquantized ? quantized(ar, polyhedron) : plain(ar, polyhedron);
}

// In the text form, the end tag of the whole element also comes after the nested opcodes, even if more attributes
// follow. Older files do not have it there.
template<class Ar> TK_Status AttributeSection::collection(Ar& ar, NestedOpcodes& nested)
{
    BSF_FIELDS
    BSF_STEP(opcodes_.fields(ar, nested));
    attribute_follows_ = false;
    BSF_STEP(ar.peek_tag("Optional_Opcode", attribute_follows_));
    if (!attribute_follows_) BSF_STEP(ar.end_opcode());
    BSF_END;
}

// Fills values_ or bytes_ with what will be written, with `dims` floats per element. If `all_elements` is true, this
// includes elements without a value.
void AttributeSection::pack(const ElementValues& v, bool all_elements, int dims)
{
    const bool all = !is_listed_ || all_elements;
    const std::size_t n = all ? v.size() : numbers_.size(), from = std::size_t(v.width), to = std::size_t(dims);
    const auto element = [&](std::size_t i) { return all ? i : std::size_t(numbers_[i]); };
    if (from == 0) {
        resize(bytes_, n);
        for (std::size_t i = 0; i < n; ++i)
            bytes_[i] = v.bytes[element(i)];
        return;
    }
    values_.clear(); // so that missing values become 0
    resize(values_, n * to);
    for (std::size_t i = 0; i < n; ++i)
        std::copy_n(&v.floats[element(i) * from], std::min(from, to), &values_[i * to]);
    if (family_->are_angles) to_angles();
}

void AttributeSection::unpack(ElementValues& v, std::size_t total)
{
    if (family_->are_angles) from_angles();
    const std::size_t width = std::size_t(v.width);
    if (is_listed_) {
        resize(v.is_set, total);
        for (const std::int32_t number : numbers_)
            v.is_set[std::size_t(number)] = 1;
    }
    if (!is_listed_ || (width && values_.size() == total * width)) {
        std::swap(v.floats, values_);
        std::swap(v.bytes, bytes_);
        return;
    }
    if (width == 0) {
        resize(v.bytes, total);
        for (std::size_t i = 0; i < numbers_.size(); ++i)
            v.bytes[std::size_t(numbers_[i])] = bytes_[i];
        return;
    }
    resize(v.floats, total * width);
    for (std::size_t i = 0; i < numbers_.size(); ++i)
        std::copy_n(&values_[i * width], width, &v.floats[std::size_t(numbers_[i]) * width]);
}

void AttributeSection::to_angles()
{
    const std::size_t n = values_.size() / 3;
    normals_cartesian_to_polar({}, n, values_.data(), values_.data());
    resize(values_, 2 * n);
}

void AttributeSection::from_angles()
{
    const std::size_t n = values_.size() / 2;
    resize(values_, 3 * n);
    normals_polar_to_cartesian({}, n, values_.data(), values_.data());
}

// The indices of the elements that have a value, in ascending order.
template<class Ar> TK_Status AttributeSection::list(Ar& ar, std::int32_t total)
{
    const Family& f = *family_;
    const int bytes = total < 256 ? 1 : total < 65536 ? 2 : 4;
    const char* const count = f.coding == colors || f.coding == indices ? "Count" : f.count;

    BSF_FIELDS
    number_ = std::int32_t(numbers_.size());
    BSF_STEP(f.coding == unquantized_1105 || bytes == 4 ? ar.i32(count, number_)
            : bytes == 2                                ? ar.u16(count, number_)
                                                        : ar.u8(count, number_));
    if (number_ < 0 || number_ > total) return ar.fail(f.bad_count ? f.bad_count : f.bad_element);
    numbers_.resize(std::size_t(number_));
    if (ar.text) {
        for (ar.progress() = 0; ar.progress() < number_; ++ar.progress())
            BSF_STEP(ar.index(f.values == &TK_Polyhedron::vertex_parameters ? "Parameter_Indices" : "Progress",
                numbers_[std::size_t(ar.progress())], total, f.bad_element));
    } else {
        if (ar.writing) {
            resize(packed_numbers_, numbers_.size() * std::size_t(bytes));
            narrow(numbers_, bytes, packed_numbers_.data());
        }
        BSF_STEP(ar.u8s(nullptr, packed_numbers_, {number_, bytes}));
        if (ar.reading) widen(packed_numbers_.data(), bytes, false, numbers_);
    }
    if (ar.reading) {
        std::ranges::sort(numbers_);
        const bool distinct = std::ranges::adjacent_find(numbers_) == numbers_.end();
        if (!distinct || (!numbers_.empty() && (numbers_.front() < 0 || numbers_.back() >= total)))
            return ar.fail(ar.text || ar.version() >= 650 ? f.bad_element : in_old_streams(f.bad_element));
    }
    BSF_END;
}

BArray<char>& AttributeSection::name_of(ElementValues& v, std::size_t number, bool reading, std::int32_t total)
{
    if (reading) v.names.resize(std::size_t(total));
    return v.names.empty() ? no_name_ : v.names[number];
}

// Handles the values one by one, because names can come between them, and because each has its own field in the text
// form.
template<class Ar> TK_Status AttributeSection::listed_values(Ar& ar, ElementValues& v, std::int32_t total)
{
    const Family& f = *family_;
    const int width = f.are_angles ? 2 : v.width;
    const auto i = [&] { return std::size_t(ar.progress()); };

    BSF_FIELDS
    if (!ar.ensure_size(values_, {std::int64_t(numbers_.size()), width}) ||
        !ar.ensure_size(bytes_, width ? 0 : std::int64_t(numbers_.size())))
        return ar.fail(no_memory);
    for (ar.progress() = 0; i() < numbers_.size(); ++ar.progress()) {
        if (width > 1) BSF_STEP(ar.floats(f.value, {&values_[i() * std::size_t(width)], width}, width));
        if (width == 1) BSF_STEP(ar.f32(f.value, values_[i()]));
        if (width == 0 && !f.name) BSF_STEP(ar.i8(f.value, bytes_[i()]));
        if (!f.name) continue;
        BSF_STEP(ar.u8(f.value, bytes_[i()]));
        if (std::uint8_t(bytes_[i()]) != has_name) continue;
        ar.needs(1160);
        BSF_STEP(
            ar.string(Length::u8, "String_Length", f.name, name_of(v, std::size_t(numbers_[i()]), ar.reading, total)));
    }
    BSF_END;
}

template<class Ar> TK_Status AttributeSection::width(Ar& ar, ElementValues& parameters, std::int32_t total)
{
    ar.needs(1175);
    const TK_Status s = ar.u8("Parameter_Width", parameters.width);
    // All elements take up memory, even if few are listed.
    const std::int64_t size = std::int64_t(sizeof(float)) * parameters.width * total;
    if (s != TK_Ok || (parameters.width >= 1 && parameters.width <= max_parameter_width && size <= max_array_bytes))
        return s;
    parameters.width = 3;
    return ar.fail(bad_parameter_width);
}

template<class Ar> TK_Status AttributeSection::plain(Ar& ar, TK_Polyhedron& polyhedron)
{
    const Family& f = *family_;
    ElementValues& v = polyhedron.*f.values;
    const std::int32_t total = polyhedron.count(v.element);
    const auto packed_width = [&] { return f.are_angles ? 2 : v.width; };

    BSF_FIELDS
    if (ar.writing) pack(v, false, v.width);
    BSF_STEP(ar.group(f.group));
    if (f.coding == unquantized_1105) {
        ar.needs(1105);
        scheme_ = plain_values;
        BSF_STEP(ar.u8("Compression_Scheme", scheme_));
    }
    if (f.values == &TK_Polyhedron::vertex_parameters) BSF_STEP(width(ar, v, total));
    if (is_listed_) BSF_STEP(list(ar, total));
    if (is_listed_ && (ar.text || f.name)) {
        BSF_STEP(listed_values(ar, v, total));
    } else if (v.width) {
        BSF_STEP(ar.floats(f.all_values, values_, {value_count(total), packed_width()}));
    } else if (f.name) {
        BSF_STEP(ar.hex_bytes(f.all_values, bytes_, total));
    } else {
        BSF_STEP(ar.chars(f.all_values, bytes_, value_count(total)));
    }
    if (ar.reading) unpack(v, std::size_t(total));
    BSF_STEP(ar.end_group(f.group));
    BSF_END;
}

// Chooses how the values are quantised, and within which box. Versions before 650 always use 8 bits.
void AttributeSection::choose_coding(const BStreamFileToolkit& tk, std::size_t dims)
{
    scheme_ = trivial;
    switch (family_->coding) {
    case normals:
        bits_ = std::uint8_t(tk.normal_bits / 2);
        break;
    case parameters:
        bits_ = std::uint8_t(tk.parameter_bits / 3);
        break;
    case indices:
        bits_ = std::uint8_t(tk.index_bits);
        break;
    default:
        bits_ = std::uint8_t(tk.color_bits / 3);
    }
    if (tk.target_version < 650)
        bits_ = 8;
    else if (family_->coding == normals)
        scheme_ = as_angles;
    resize(box_, std::max<std::size_t>(6, 2 * dims));
    std::ranges::fill(box_, 0.0f);
    if (family_->coding == parameters || family_->coding == indices)
        find_bounding(values_, dims, {}, {box_.data(), 2 * dims});
    if (family_->coding != indices || !std::ranges::all_of(values_, [](float v) { return v == std::trunc(v); })) return;
    const float widest = float(~0u >> (32 - bits_)); // in a box of this width, codes and indices have the same spacing
    if (box_[1] - box_[0] <= widest) box_[1] = box_[0] + widest;
}

// Returns the box for quantising: a fixed one for colours and normals, otherwise the one in the stream.
std::span<float> AttributeSection::box(std::size_t dims)
{
    static constexpr float angles[] = {-pi, 0, pi, pi}, unit_vectors[] = {-1, -1, -1, 1, 1, 1},
                           unit[] = {0, 0, 0, 1, 1, 1};
    if (family_->coding == colors) std::ranges::copy(unit, box_.begin());
    if (family_->coding == normals && dims == 3) std::ranges::copy(unit_vectors, box_.begin());
    if (family_->coding == normals && dims == 2) std::ranges::copy(angles, box_.begin());
    return {box_.data(), 2 * dims};
}

void AttributeSection::quantize(std::size_t dims)
{
    if (scheme_ == as_angles) to_angles(), dims = 2;
    resize(bytes_, packed_size(values_.size() / dims, dims, bits_));
    resize(bytes_, compress_float_array(values_, dims, bits_, box(dims), bytes_of(bytes_)));
}

bool AttributeSection::dequantize(std::size_t count, std::size_t dims, bool old)
{
    const bool angles = family_->coding == normals && scheme_ == as_angles && !old;
    if (angles) dims = 2;
    const int bits = old ? 8 : bits_;
    if (bits < 1 || bits > 31 || bytes_.size() < packed_size(count, dims, bits)) return false;
    resize(values_, count * dims);
    resize(box_, std::max<std::size_t>(6, 2 * dims));
    if (!decompress_float_array(bytes_of(bytes_), dims, bits, box(dims), values_)) return false;
    if (angles) from_angles();
    if (family_->values == &TK_Polyhedron::face_indices) snap_to_integers(values_);
    return true;
}

template<class Ar> TK_Status AttributeSection::codes(Ar& ar, std::int32_t total, int dims)
{
    const bool old = ar.version() < 650, are_normals = family_->coding == normals;

    BSF_FIELDS
    number_ = 3 * value_count(total);
    if (are_normals && scheme_ != trivial && !is_listed_) number_ = std::int32_t((std::int64_t{bits_} * total + 7) / 8);
    if (ar.writing) number_ = std::int32_t(bytes_.size());
    if (!old) BSF_STEP(ar.count(nullptr, number_, nullptr, std::int32_t(max_array_bytes)));
    BSF_STEP(ar.u8s(nullptr, bytes_, number_));
    if (ar.reading) {
        // Normals with an unknown scheme are ignored.
        const bool known = !are_normals || is_listed_ || scheme_ == trivial || (scheme_ == as_angles && !old);
        if (!known)
            values_.clear();
        else if (!dequantize(std::size_t(value_count(total)), std::size_t(dims), old))
            return ar.fail("the data for the quantised values is too short");
        bytes_.clear();
    }
    BSF_END;
}

// In the text form, quantised normals have no list. If only some vertices have normals, they are the first ones.
template<class Ar> TK_Status AttributeSection::first_normals(Ar& ar, TK_Polyhedron& polyhedron)
{
    const Family& f = *family_;
    ElementValues& v = polyhedron.*f.values;
    const std::int32_t total = polyhedron.count(v.element);

    BSF_FIELDS
    if (ar.writing) pack(v, false, v.width);
    BSF_STEP(ar.group(f.group));
    number_ = value_count(total);
    BSF_STEP(ar.count(f.count, number_, f.bad_count, total));
    if (ar.reading) values_.clear();
    if (number_ > 0) BSF_STEP(ar.floats(f.all_values, values_, {number_, v.width}));
    if (ar.reading) {
        numbers_.resize(std::size_t(number_));
        std::iota(numbers_.begin(), numbers_.end(), 0);
        unpack(v, std::size_t(total));
    }
    BSF_STEP(ar.end_group(f.group));
    BSF_END;
}

// Attributes that the binary form quantises. The text form has similar fields, but plain floats as values.
template<class Ar> TK_Status AttributeSection::quantized(Ar& ar, TK_Polyhedron& polyhedron)
{
    const Family& f = *family_;
    ElementValues& v = polyhedron.*f.values;
    const std::int32_t total = polyhedron.count(v.element);
    const bool old = ar.version() < 650, of_faces = v.element == ElementValues::face;
    // Old colours and indices have no fields that say how they are quantised. In the text form, this applies only to
    // faces.
    const bool omits_coding = old && f.coding >= colors && (!ar.text || of_faces);
    // Some fields of the text form contain values for all elements, even for those without one.
    const bool all_elements = ar.text && (f.coding == parameters || of_faces) && !(omits_coding && f.coding == indices);
    // Versions that do not store the number of parameters always have three.
    const auto dims = [&] { return f.coding == parameters && ar.version() < 1175 ? 3 : v.width; };
    const char* const group = is_listed_ && f.coding == colors && !of_faces ? "Vertex_Marker_Color" : f.group;

    BSF_FIELDS
    if (ar.writing) {
        pack(v, all_elements, dims());
        choose_coding(ar.toolkit(), std::size_t(dims()));
        if (!ar.text && !(old && f.coding == indices)) quantize(std::size_t(dims()));
    }
    BSF_STEP(ar.group(group));
    if (!omits_coding) BSF_STEP(ar.u8("Compression_Scheme", scheme_));
    if (f.coding == parameters) {
        if (old) BSF_STEP(ar.u8("Bits_Per_Sample", bits_));
        if (ar.version() >= 1175) BSF_STEP(width(ar, v, total));
        if (ar.text && !old && !is_listed_) BSF_STEP(ar.floats(f.all_values, values_, {total, dims()}));
    }
    if (f.coding == parameters || (f.coding == indices && !omits_coding))
        BSF_STEP(ar.floats("Bounding_Box", box_, f.coding == indices ? 6 : 2 * dims()));
    if (!omits_coding && !(old && f.coding == parameters)) BSF_STEP(ar.u8("Bits_Per_Sample", bits_));
    if (is_listed_) BSF_STEP(list(ar, total));

    if (ar.text) {
        if (f.coding != parameters && !omits_coding) {
            number_ = all_elements ? total : value_count(total);
            BSF_STEP(ar.i32(is_listed_ || f.coding == normals || of_faces ? f.count : "Point_Count", number_));
            if (number_ != (all_elements ? total : value_count(total))) return ar.fail(f.bad_count);
        }
        if (omits_coding && f.coding == indices && is_listed_) {
            BSF_STEP(listed_values(ar, v, total));
        } else if (f.coding != parameters || old || is_listed_) {
            BSF_STEP(ar.floats(f.all_values, values_, {all_elements ? total : value_count(total), dims()}));
        }
    } else if (old && f.coding == indices) {
        BSF_STEP(ar.floats(nullptr, values_, value_count(total)));
    } else {
        BSF_STEP(codes(ar, total, v.width));
    }
    if (ar.reading) unpack(v, std::size_t(total));
    BSF_STEP(ar.end_group(group));
    BSF_END;
}

BSF_SCRIPT(AttributeSection::fields, TK_Polyhedron&, NestedOpcodes&);

}
