#include "qvx/q3dtk/Shell.h"

#include "qvx/q3dtk/Archive.h"
#include "qvx/q3dtk/ShellWeld.h"
#include "qvx/q3dtk/edgebreaker/Edgebreaker.h"

#include "qvxcore/Throw.h"

using namespace q3dtk;

static const HandlerFamily shells([](HandlerTable& table) { table.add<TK_Shell>(); });

static constexpr const char *bad_points = "bad Shell Point count",
                            *bad_faces = "the faces of a shell do not fit its points";

TK_Status TK_Shell::set_faces(std::int32_t length, const std::int32_t* from)
{
    face_list.clear();
    if (length < 0 || !face_list.resize(std::size_t(length))) return TK_Fail;
    if (from) std::copy_n(from, length, face_list.begin());
    return update_face_count() ? TK_Ok : TK_Fail;
}

bool TK_Shell::update_face_count()
{
    const auto count = count_faces(face_list, are_strips(), point_count());
    set_face_count(count.value_or(0));
    return count.has_value();
}

Edges TK_Shell::find_edges() const { return enumerate_edges(face_list, are_strips(), point_count()); }

void TK_Shell::Reset()
{
    face_list = {};
    key = -1;
    lod_level = 0;
    optimize = false;
    point_tolerance = normal_tolerance = parameter_tolerance = 0;
    coded_.reset();
    block_ = {};
    TK_Polyhedron::Reset();
}

void TK_Shell::serialize(std::int64_t tag)
{
    if (optimize) _optimizeThisShell();
    OpcodeWithFields::serialize(tag);
}

void TK_Shell::_optimizeThisShell()
{
    try {
        if (!update_face_count() || !fits_elements()) return; // before_write will report it
        if (face_list.empty()) return;                        // a cloud of points
        const std::vector<std::int32_t> appearances = vertex_appearances();
        const ShellVertices vertices = {points, vertex_normals.floats, vertex_parameters.floats,
            std::size_t(vertex_parameters.width), appearances, {vertex_normals.is_set, vertex_parameters.is_set}};
        const Renumbering welded = weld_shell_vertices(
            vertices, face_list, are_strips(), {point_tolerance, normal_tolerance, parameter_tolerance});
        if (welded.vertices.size() >= std::size_t(point_count())) return;
        TK_Shell shell;
        shell.suboptions = suboptions;
        renumber(welded, shell);
        face_list = std::move(shell.face_list);
        take_elements(shell);
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate new point array")
}

bool TK_Shell::renumber(const Renumbering& numbers, TK_Shell& into, bool cuts_faces)
{
    resize(into.points, 3 * numbers.vertices.size());
    for (std::size_t i = 0; i < numbers.vertices.size(); ++i)
        std::copy_n(points.begin() + 3 * numbers.vertices[i], 3, into.points.begin() + 3 * i);
    if (into.set_faces(std::int32_t(numbers.face_list.size()), numbers.face_list.data()) != TK_Ok)
        throw std::bad_alloc();
    std::vector<std::int32_t> last = numbers.vertices; // merged vertices get the attributes of the last one
    for (std::int32_t i = 0; i < point_count(); ++i)
        if (const std::int32_t now = numbers.new_vertices[std::size_t(i)]; now >= 0) last[std::size_t(now)] = i;
    into.gather(*this, ElementValues::vertex, last);
    into.gather(*this, ElementValues::face, numbers.faces);

    if (!has_values(ElementValues::edge) && !cuts_faces) return true;
    constexpr std::int32_t inner = -1; // a new edge inside an original face
    std::vector<std::int32_t> edge_numbers(std::size_t(into.edges().size()), inner);
    const auto is_seen = [&v = edge_visibilities](std::size_t i) { return !v.has(i) || v.bytes[i]; };
    std::int32_t number = 0;
    bool all_edges_found = true;
    edges().for_each([&](std::int32_t a, std::int32_t b) {
        const auto [first, second] =
            std::minmax(numbers.new_vertices[std::size_t(a)], numbers.new_vertices[std::size_t(b)]);
        const std::int32_t edge = first < 0 ? inner : into.edges().find(first, second);
        if (edge >= 0) { // of several merged edges, the last visible one counts
            std::int32_t& kept = edge_numbers[std::size_t(edge)];
            if (kept == inner || is_seen(std::size_t(number)) || !is_seen(std::size_t(kept))) kept = number;
        } else if (a != b && has_values(ElementValues::edge, std::size_t(number)))
            all_edges_found = false;
        ++number;
    });
    into.gather(*this, ElementValues::edge, edge_numbers);
    ElementValues& visibilities = into.edge_visibilities;
    for (std::size_t i = 0; i < edge_numbers.size(); ++i) {
        if (edge_numbers[i] != inner) continue;
        if (visibilities.empty() && into.set_edge_visibilities(nullptr) != TK_Ok) throw std::bad_alloc();
        visibilities.bytes[i] = 0;
        visibilities.is_set[i] = 1;
    }
    return all_edges_found;
}

void TK_Shell::compute_advanced(const BStreamFileToolkit& tk)
{
    constexpr std::size_t min_face_list_length = 150, max_per_point = 8;
    const std::size_t n = std::size_t(point_count());
    if (face_list.size() < min_face_list_length || face_list.size() / n > max_per_point) return;
    if (!face_colors.empty() || !face_indices.empty() || !face_regions.empty()) return;
    // Before version 651, the points are always in the block.
    const bool with_points = wire_suboptions_ & compressed_points;
    if (!with_points && tk.target_version < 651) return;
    std::size_t triangles = 0;
    bool cuts_faces = false;
    for (std::size_t at = 0; at < face_list.size(); at += std::size_t(face_list[at]) + 1) {
        if (face_list[at] < 3) return; // a hole, a fan, or no surface at all
        triangles += std::size_t(face_list[at] - 2);
        cuts_faces |= face_list[at] > 3 && !are_strips();
    }
    if (cuts_faces && tk.target_version < 1105) return; // the new edges inside faces could not be hidden

    const ElementValues& normals = vertex_normals;
    const bool with_normals =
        !(tk.write_options & tk.full_normals) && !normals.empty() && std::ranges::count(normals.is_set, 0) == 0;
    EdgebreakerInput input = {std::int32_t(n), face_list, are_strips()};
    if (with_points) input.points = points;
    if (with_normals) input.normals = normals.floats;
    input.point_bits = tk.vertex_bits / 3;
    input.normal_bits = tk.normal_bits / 3;
    if (wire_suboptions2_ & global_quantization) input.bounding = *tk.world_bounding;
    input.version = tk.target_version;
    input.positions = points;
    const std::size_t room = 18 * triangles + 36 * n + 82;
    if (!block_.reserve(room)) throw std::bad_alloc();
    block_.set_size(room);
    std::optional<EdgebreakerBlock> block = edgebreaker_compress(input, bytes_of(block_));
    if (!block) return;
    block_.set_size(block->size);

    Renumbering numbers = {
        std::move(block->points), std::vector<std::int32_t>(n, -1), std::move(block->faces), std::move(block->origins)};
    for (std::size_t i = 0; i < numbers.vertices.size(); ++i)
        numbers.new_vertices[std::size_t(numbers.vertices[i])] = std::int32_t(i);
    for (std::size_t i = 0; i < n; ++i)
        if (numbers.new_vertices[i] < 0 && has_marker(i)) return; // a marker is visible without a triangle, too
    auto shell = std::make_unique<TK_Shell>();
    if (block->strips) shell->suboptions = triangle_strips;
    if (!renumber(numbers, *shell, cuts_faces)) return; // an edge with attributes belongs to no triangle
    if (with_normals) shell->vertex_normals.clear();
    coded_ = std::move(shell);
}

TK_Status TK_Shell::before_write(BStreamFileToolkit& tk)
{
    coded_.reset();
    wire_suboptions_ = suboptions;
    wire_suboptions2_ = suboptions2;
    if (tk.key_to_index(key, index_) == TK_Ok) {
        wire_suboptions_ &= std::uint8_t(~first_pass); // these bits may come from another stream
        wire_suboptions2_ &= std::uint16_t(~is_null);
    } else {
        wire_suboptions_ |= first_pass;
    }
    if (wire_suboptions2_ & is_null) {
        wire_suboptions_ = first_pass | has_suboptions2;
        return TK_Ok;
    }
    if (wire_suboptions_ & bounding_only) return TK_Ok;
    if (!(wire_suboptions_ & first_pass) && (lod_level < 0 || lod_level >= tk.max_variants))
        return tk.Error("a level of detail is out of range");

    if (!update_face_count()) return tk.Error(bad_faces);
    if (const TK_Status s = check(tk); s != TK_Ok) return s;
    if (points.empty()) wire_suboptions_ &= std::uint8_t(~(edgebreaker | compressed_points));
    if (tk.target_version < 806 || !tk.world_bounding) wire_suboptions2_ &= std::uint16_t(~global_quantization);
    if (wire_suboptions2_ & global_quantization) needs(806);
    if (!tk.ascii_mode && !(wire_suboptions2_ & is_collection)) {
        if (wire_suboptions_ & edgebreaker) compute_advanced(tk);
        if (coded_)
            wire_suboptions_ &= std::uint8_t(~triangle_strips);
        else
            wire_suboptions_ &= std::uint8_t(~edgebreaker);
        scheme_ = coded_ ? coded : wire_suboptions_ & compressed_points ? quantized : plain;
        if (scheme_ == quantized) quantize_points(tk);
    }
    if (has_optional_attributes() || (coded_ && coded_->has_optional_attributes())) wire_suboptions_ |= has_optionals;
    if (!coded_ && point_count() > max_count) return tk.Error(bad_points);
    const auto has_negative_count = [this] {
        for (std::size_t at = 0; at < face_list.size(); at += std::size_t(std::abs(face_list[at])) + 1)
            if (face_list[at] < 0) return true;
        return false;
    };
    if (has_negative_count()) wire_suboptions2_ |= negative_faces;
    if (!coded_) trivial_compress_faces(face_list, has_signed_faces(tk.target_version), block_);
    if (coded_ ? block_.size() > max_array_bytes : face_list.size() > std::size_t(max_face_list_length))
        return tk.Error(bad_faces);
    wire_suboptions_ =
        std::uint8_t(wire_suboptions2_ ? wire_suboptions_ | has_suboptions2 : wire_suboptions_ & ~has_suboptions2);
    return TK_Ok;
}

TK_Status TK_Shell::after_write(BStreamFileToolkit& tk)
{
    const bool has_no_variant = wire_suboptions_ & (first_pass | bounding_only);
    const AsciiOutdentGuard guard(tk);
    if (const TK_Status s = tk.Tag(has_no_variant ? -1 : lod_level); s != TK_Ok) return s;
    if (!(wire_suboptions_ & first_pass)) log(tk, tk.log_keys, "[%d:%d]", index_, lod_level);
    return TK_Ok;
}

template<class Ar> TK_Status TK_Shell::fields(Ar& ar)
{
    BStreamFileToolkit& tk = ar.toolkit();

    BSF_FIELDS
    BSF_STEP(ar.flags8("SubOptions", wire_suboptions_));
    if (ar.reading) wire_suboptions2_ = 0;
    if (wire_suboptions_ & has_suboptions2) BSF_STEP(ar.flags16("SubOptions2", wire_suboptions2_));
    if (ar.reading) {
        suboptions = wire_suboptions_;
        suboptions2 = wire_suboptions2_;
    }
    if (!(wire_suboptions_ & (first_pass | bounding_only))) {
        BSF_STEP(ar.i32("Index", index_));
        if (ar.reading) {
            const auto* const entry = tk.key_entry(std::int64_t(index_) + tk.index_base);
            if (!entry) return ar.fail(nullptr);
            key = entry->key;
        }
    }
    BSF_STEP(ar.i8("LOD_Level", lod_level));
    if (wire_suboptions_ & bounding_only) {
        BSF_STEP(ar.floats("Bounding_Box", bounding, 6));
    } else if (wire_suboptions2_ & (is_null | is_collection)) {
        if (!(wire_suboptions2_ & is_null)) BSF_STEP(items_.fields(ar, collection));
    } else {
        BSF_STEP(ar.text ? text_geometry(ar) : geometry(ar));
        if (ar.reading && !update_face_count()) return ar.fail(bad_faces);
        if (wire_suboptions_ & has_optionals) BSF_STEP(section_.fields(ar, coded_ ? *coded_ : *this, collection));
    }
    if (ar.reading && !(wire_suboptions_ & first_pass)) log(tk, tk.log_keys, "[%d:%d]", index_, lod_level);
    BSF_END;
}

template<class Ar> TK_Status TK_Shell::geometry(Ar& ar)
{
    BSF_FIELDS
    if (ar.reading) scheme_ = plain;
    if (wire_suboptions_ & (compressed_points | edgebreaker)) BSF_STEP(ar.u8(nullptr, scheme_));
    if (scheme_ == coded) {
        number_ = std::int32_t(block_.size());
        BSF_STEP(ar.count(nullptr, number_, bad_faces, std::int32_t(max_array_bytes)));
        BSF_STEP(ar.u8s(nullptr, block_, number_));
        if (ar.writing) number_ = coded_->point_count();
        if (ar.reading && !read_advanced(ar.toolkit()))
            return ar.fail("edgebreaker read failed, called from TK_Shell::read_advanced");
        if (!(wire_suboptions_ & compressed_points) && ar.version() >= 651)
            BSF_STEP(ar.floats(nullptr, coded_ ? coded_->points : points, {3, number_}));
    } else {
        if (scheme_ == quantized) {
            BSF_STEP(quantized_points(ar, bad_points));
        } else if (scheme_ == plain) {
            number_ = point_count();
            BSF_STEP(ar.count(nullptr, number_, bad_points));
            BSF_STEP(ar.floats(nullptr, points, {3, number_}));
        } else {
            return ar.fail(nullptr);
        }
        scheme_ = quantized;
        BSF_STEP(ar.u8(nullptr, scheme_));
        number_ = std::int32_t(block_.size());
        BSF_STEP(ar.count(nullptr, number_, bad_faces, std::int32_t(max_array_bytes)));
        BSF_STEP(ar.u8s(nullptr, block_, number_));
        if (ar.reading && !trivial_decompress_faces(block_, has_signed_faces(ar.version()), face_list))
            return ar.fail("Invalid bits_per_sample detected in trivial_decompress_faces.");
    }
    BSF_END;
}

bool TK_Shell::read_advanced(const BStreamFileToolkit& tk)
{
    std::span<const float> box;
    if (wire_suboptions2_ & global_quantization && tk.world_bounding) box = *tk.world_bounding;
    const std::optional<EdgebreakerShell> shell = edgebreaker_decompress(bytes_of(block_), box);
    if (!shell) return false;
    const bool points_follow = !(wire_suboptions_ & compressed_points) && tk.stream_version >= 651;
    if (!points_follow && shell->points.size() != 3 * std::size_t(shell->vertex_count)) return false;
    number_ = shell->vertex_count;
    if (shell->strips) suboptions |= triangle_strips;
    const auto keep = [](auto& to, const auto& from) {
        if (!to.assign(from)) throw std::bad_alloc();
    };
    keep(face_list, shell->faces);
    keep(points, shell->points);
    keep(vertex_normals.floats, shell->normals);
    return true;
}

template<class Ar> TK_Status TK_Shell::text_geometry(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.group("Points"));
    number_ = point_count();
    BSF_STEP(ar.count("Point_Count", number_, bad_points));
    if (number_ > 0) BSF_STEP(ar.floats("Coordinates", points, {3, number_}));
    BSF_STEP(ar.end_group("Points"));
    BSF_STEP(ar.group("Faces"));
    scheme_ = quantized;
    BSF_STEP(ar.u8("Compression_Scheme", scheme_));
    number_ = std::int32_t(face_list.size());
    BSF_STEP(ar.count("Face_List_Length", number_, bad_faces, std::int32_t(max_face_list_length)));
    if (number_ > 0) BSF_STEP(ar.i32s("Face_List", face_list, number_));
    BSF_STEP(ar.end_group("Faces"));
    BSF_END;
}
