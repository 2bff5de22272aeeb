#include "qvx/q3dtk/Polyhedron.h"

#include "qvx/q3dtk/Archive.h"
#include "qvx/q3dtk/FloatCodec.h"

#include <string>
#include <unordered_map>

using namespace q3dtk;

static constexpr ElementValues TK_Polyhedron::*attributes[] = {&TK_Polyhedron::vertex_normals,
    &TK_Polyhedron::vertex_parameters, &TK_Polyhedron::vertex_face_colors, &TK_Polyhedron::vertex_edge_colors,
    &TK_Polyhedron::vertex_marker_colors, &TK_Polyhedron::vertex_face_indices, &TK_Polyhedron::vertex_edge_indices,
    &TK_Polyhedron::vertex_marker_indices, &TK_Polyhedron::vertex_marker_visibilities,
    &TK_Polyhedron::vertex_marker_symbols, &TK_Polyhedron::vertex_marker_sizes, &TK_Polyhedron::face_colors,
    &TK_Polyhedron::face_indices, &TK_Polyhedron::face_normals, &TK_Polyhedron::face_visibilities,
    &TK_Polyhedron::face_patterns, &TK_Polyhedron::edge_colors, &TK_Polyhedron::edge_indices,
    &TK_Polyhedron::edge_normals, &TK_Polyhedron::edge_visibilities, &TK_Polyhedron::edge_patterns,
    &TK_Polyhedron::edge_weights};

void ElementValues::clear()
{
    floats.clear();
    bytes.clear();
    names.clear();
    is_set.clear();
}

const Edges& TK_Polyhedron::edges()
{
    if (!has_edges_) edges_ = find_edges();
    has_edges_ = true;
    return edges_;
}

std::int32_t TK_Polyhedron::count(ElementValues::Element element)
{
    return element == ElementValues::vertex ? point_count()
        : element == ElementValues::face    ? face_count_
                                            : edges().size();
}

TK_Status TK_Polyhedron::set_points(std::int32_t count, const float* from)
{
    points.clear();
    if (count < 0 || !points.resize(3 * std::size_t(count))) return TK_Fail;
    if (from) std::copy_n(from, points.size(), points.begin());
    return TK_Ok;
}

TK_Status TK_Polyhedron::set(ElementValues& values, const void* from)
{
    try {
        const std::size_t n = std::size_t(count(values.element));
        values.clear();
        if (n == 0 && (from || values.element == ElementValues::edge)) return TK_Fail; // called too early
        if (values.width)
            resize(values.floats, n * std::size_t(values.width));
        else
            resize(values.bytes, n);
        if (!from)
            resize(values.is_set, n);
        else if (values.width)
            std::copy_n(static_cast<const float*>(from), values.floats.size(), values.floats.begin());
        else
            std::copy_n(static_cast<const char*>(from), n, values.bytes.begin());
        return TK_Ok;
    } catch (const std::bad_alloc&) {
        return TK_Fail;
    }
}

// Gives the normals the length 1, because they are stored as angles or within a fixed box.
TK_Status TK_Polyhedron::set_normals(ElementValues& normals, const float* from)
{
    if (const TK_Status s = set(normals, from); s != TK_Ok || !from) return s;
    if (!normals.is_set.resize(normals.size())) return TK_Fail;
    for (std::size_t i = 0; i < normals.size(); ++i) {
        const double x = from[3 * i], y = from[3 * i + 1], z = from[3 * i + 2],
                     length = std::sqrt(x * x + y * y + z * z);
        normals.is_set[i] = length != 0;
        if (!std::isnormal(length) || std::abs(length - 1) < 1e-6) continue; // 1 within float precision stays as it is
        for (float& v : std::span(normals.floats).subspan(3 * i, 3))
            v = float(v / length);
    }
    return TK_Ok;
}

TK_Status TK_Polyhedron::set_vertex_parameters(const float* from, int width)
{
    if (width > 0) vertex_parameters.width = width;
    return set(vertex_parameters, from);
}

TK_Status TK_Polyhedron::set_face_regions(const std::int32_t* from)
{
    face_regions.clear();
    if (from && face_count_ == 0) return TK_Fail;
    if (!face_regions.resize(std::size_t(face_count_))) return TK_Fail;
    if (from) std::copy_n(from, face_regions.size(), face_regions.begin());
    return TK_Ok;
}

bool TK_Polyhedron::has_optional_attributes() const
{
    return has_values(ElementValues::vertex) || has_values(ElementValues::face) || has_values(ElementValues::edge) ||
        !face_regions.empty() || (!collection.empty() && !(suboptions2 & is_collection));
}

bool TK_Polyhedron::has_values(ElementValues::Element element) const
{
    return std::ranges::any_of(
        attributes, [&](auto values) { return (this->*values).element == element && !(this->*values).empty(); });
}

bool TK_Polyhedron::has_values(ElementValues::Element element, std::size_t number) const
{
    return std::ranges::any_of(
        attributes, [&](auto values) { return (this->*values).element == element && (this->*values).has(number); });
}

bool TK_Polyhedron::has_marker(std::size_t vertex) const
{
    return vertex_marker_colors.has(vertex) || vertex_marker_indices.has(vertex) ||
        vertex_marker_visibilities.has(vertex) || vertex_marker_symbols.has(vertex) || vertex_marker_sizes.has(vertex);
}

void TK_Polyhedron::Reset()
{
    points = {};
    for (const auto values : attributes) {
        const ElementValues& v = this->*values;
        this->*values = {v.element, v.width};
    }
    vertex_parameters.width = 3;
    face_regions = {};
    collection.clear();
    suboptions = 0;
    suboptions2 = 0;
    std::ranges::fill(bounding, 0.0f);
    set_face_count(0);
    edges_ = {};
    BBaseOpcodeHandler::Reset();
}

bool TK_Polyhedron::fits_elements()
{
    for (const auto values : attributes) {
        const ElementValues& v = this->*values;
        if (v.empty()) continue;
        const std::size_t total = std::size_t(count(v.element));
        if (v.size() != total || (!v.is_set.empty() && v.is_set.size() != total) ||
            (!v.names.empty() && v.names.size() != total))
            return false;
    }
    return face_regions.empty() || face_regions.size() == std::size_t(face_count_);
}

TK_Status TK_Polyhedron::check(BStreamFileToolkit& tk)
{
    if (!fits_elements()) return tk.Error("the attributes of a polyhedron do not fit its elements");
    if (vertex_parameters.width < 1 || vertex_parameters.width > max_parameter_width ||
        vertex_parameters.floats.size() > max_array_bytes / sizeof(float))
        return tk.Error(bad_parameter_width);
    if (collection.size() > std::size_t(max_parts)) return tk.Error(too_many_nested);
    for (const auto values : attributes)
        for (const BArray<char>& name : (this->*values).names)
            if (const TK_Status s = fits(tk, name, 127); s != TK_Ok) return s;
    for (const int bits :
        {tk.normal_bits / 2, tk.parameter_bits / 3, tk.color_bits / 3, tk.index_bits, tk.vertex_bits / 3})
        if (bits < 1 || bits > 31) return tk.Error("a quantised number has 1 to 31 bits");
    return TK_Ok;
}

void TK_Polyhedron::gather(TK_Polyhedron& other, ElementValues::Element element, std::span<const std::int32_t> numbers)
{
    for (const auto values : attributes) {
        const ElementValues& from = other.*values;
        if (from.element != element || from.empty()) continue;
        ElementValues& to = this->*values;
        to = {from.element, from.width};
        const std::size_t width = std::size_t(from.width);
        if (!from.names.empty()) to.names.resize(numbers.size());
        resize(to.floats, numbers.size() * width);
        resize(to.bytes, width ? 0 : numbers.size());
        resize(to.is_set, numbers.size());
        for (std::size_t i = 0; i < numbers.size(); ++i) {
            const std::size_t number = std::size_t(numbers[i]);
            if (numbers[i] < 0 || !from.has(number)) continue;
            to.is_set[i] = 1;
            std::copy_n(from.floats.begin() + number * width, width, to.floats.begin() + i * width);
            if (width == 0) to.bytes[i] = from.bytes[number];
            if (!from.names.empty() && !to.names[i].assign(from.names[number].view())) throw std::bad_alloc();
        }
    }
    if (element != ElementValues::face || other.face_regions.empty()) return;
    resize(face_regions, numbers.size());
    for (std::size_t i = 0; i < numbers.size(); ++i)
        face_regions[i] = other.face_regions[std::size_t(numbers[i])];
}

std::vector<std::int32_t> TK_Polyhedron::vertex_appearances() const
{
    std::vector<std::string> appearances;
    for (const auto& values : attributes) {
        const ElementValues& v = this->*values;
        if (v.element != ElementValues::vertex || v.empty() || &v == &vertex_normals || &v == &vertex_parameters)
            continue;
        appearances.resize(v.size());
        for (std::size_t i = 0; i < v.size(); ++i) {
            if (!v.has(i)) continue;
            const std::size_t width = std::size_t(v.width);
            appearances[i] += char(&values - attributes);
            if (width)
                appearances[i].append(reinterpret_cast<const char*>(&v.floats[i * width]), width * sizeof(float));
            else
                appearances[i] += v.bytes[i];
            if (!v.names.empty()) appearances[i].append(v.names[i].view()) += '\0';
        }
    }
    std::unordered_map<std::string_view, std::int32_t> numbers = {{"", 0}};
    std::vector<std::int32_t> found;
    for (const std::string& appearance : appearances)
        found.push_back(numbers.try_emplace(appearance, std::int32_t(numbers.size())).first->second);
    return found;
}

void TK_Polyhedron::take_elements(TK_Polyhedron& from)
{
    points = std::move(from.points);
    for (const auto values : attributes)
        this->*values = std::move(from.*values);
    face_regions = std::move(from.face_regions);
    face_count_ = from.face_count_;
    has_edges_ = false;
}

void TK_Polyhedron::quantize_points(const BStreamFileToolkit& tk)
{
    bits_ = tk.target_version < 650 ? 8 : std::uint8_t(tk.vertex_bits / 3);
    std::ranges::copy(
        wire_suboptions2_ & global_quantization ? std::span<const float>(*tk.world_bounding) : bounding, box_);
    resize(coded_points_, packed_size(points.size() / 3, 3, bits_));
    compress_float_array(points, 3, bits_, box_, bytes_of(coded_points_));
}

template<class Ar> TK_Status TK_Polyhedron::quantized_points(Ar& ar, const char* bad_count)
{
    BStreamFileToolkit& tk = ar.toolkit();

    BSF_FIELDS
    number_ = point_count();
    BSF_STEP(ar.count(nullptr, number_, bad_count));
    if (number_ == 0) {
        points.clear();
    } else {
        if (!(wire_suboptions2_ & global_quantization)) {
            BSF_STEP(ar.floats(nullptr, box_, 6));
        } else if (!tk.world_bounding) {
            return ar.fail("internal error: global quantization requested but no bounding is available");
        } else {
            std::ranges::copy(*tk.world_bounding, box_);
        }
        BSF_STEP(ar.u8(nullptr, bits_));
        coded_size_ = ar.writing ? std::int32_t(coded_points_.size()) : 3 * number_;
        if (ar.version() >= 650) BSF_STEP(ar.count(nullptr, coded_size_, bad_count, std::int32_t(max_array_bytes)));
        BSF_STEP(ar.u8s(nullptr, coded_points_, coded_size_));
        if (ar.reading) {
            if (ar.version() < 650) bits_ = 8;
            if (bits_ < 1 || bits_ > 31 || coded_points_.size() < packed_size(std::size_t(number_), 3, bits_))
                return ar.fail("the data for the quantised points is too short");
            resize(points, 3 * std::size_t(number_));
            if (!decompress_float_array(bytes_of(coded_points_), 3, bits_, box_, points)) return ar.fail(nullptr);
        }
    }
    BSF_END;
}

BSF_SCRIPT(TK_Polyhedron::quantized_points, const char*);
