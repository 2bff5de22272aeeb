// The base of shells, meshes and poly-cylinders: points, and what their vertices, faces and edges carry.
#pragma once

#include "qvx/q3dtk/AttributeSection.h"
#include "qvx/q3dtk/BaseOpcodeHandler.h"
#include "qvx/q3dtk/FaceList.h"

#include <memory>
#include <vector>

namespace q3dtk {

// The values of one attribute.
struct ElementValues {
    enum Element { vertex, face, edge };

    ElementValues(Element element, int width) : element(element), width(width) {}

    Element element;
    int width; // floats for each element; 0: a byte

    BArray<float> floats;
    BArray<char> bytes;
    std::vector<BArray<char>> names; // of the bytes that are 255, if there are any
    BArray<char> carried;            // whether each element has a value; empty when all have

    std::size_t size() const { return width ? floats.size() / std::size_t(width) : bytes.size(); }
    bool empty() const { return size() == 0; }
    bool has(std::size_t number) const { return !empty() && (carried.empty() || carried[number]); }
    void clear();
};

}

class TK_Polyhedron : public BBaseOpcodeHandler {
public:
    using BBaseOpcodeHandler::BBaseOpcodeHandler;
    using ElementValues = q3dtk::ElementValues;

    // Points come first, then the faces, then what they carry. Without a source there is room for the values, and no
    // element has one until `carried` says so.
    TK_Status set_points(std::int32_t count, const float* from = nullptr);
    TK_Status set_vertex_normals(const float* from); // 0, 0, 0 is none
    TK_Status set_vertex_parameters(const float* from, int width = 0);
    TK_Status set_vertex_face_colors(const float* v) { return set(vertex_face_colors, v); }
    TK_Status set_vertex_edge_colors(const float* v) { return set(vertex_edge_colors, v); }
    TK_Status set_vertex_marker_colors(const float* v) { return set(vertex_marker_colors, v); }
    TK_Status set_vertex_face_indices(const float* v) { return set(vertex_face_indices, v); }
    TK_Status set_vertex_edge_indices(const float* v) { return set(vertex_edge_indices, v); }
    TK_Status set_vertex_marker_indices(const float* v) { return set(vertex_marker_indices, v); }
    TK_Status set_vertex_marker_visibilities(const char* v) { return set(vertex_marker_visibilities, v); }
    TK_Status set_vertex_marker_symbols(const char* v) { return set(vertex_marker_symbols, v); }
    TK_Status set_vertex_marker_sizes(const float* v) { return set(vertex_marker_sizes, v); }
    TK_Status set_face_colors(const float* v) { return set(face_colors, v); }
    TK_Status set_face_indices(const float* v) { return set(face_indices, v); }
    TK_Status set_face_regions(const std::int32_t* from);
    TK_Status set_face_normals(const float* v) { return set(face_normals, v); }
    TK_Status set_face_visibilities(const char* v) { return set(face_visibilities, v); }
    TK_Status set_face_patterns(const char* v) { return set(face_patterns, v); }
    TK_Status set_edge_colors(const float* v) { return set(edge_colors, v); }
    TK_Status set_edge_indices(const float* v) { return set(edge_indices, v); }
    TK_Status set_edge_normals(const float* v) { return set(edge_normals, v); }
    TK_Status set_edge_visibilities(const char* v) { return set(edge_visibilities, v); }
    TK_Status set_edge_patterns(const char* v) { return set(edge_patterns, v); }
    TK_Status set_edge_weights(const float* v) { return set(edge_weights, v); }

    BArray<float> points; // x, y and z
    std::int32_t point_count() const { return std::int32_t(points.size() / 3); }
    std::int32_t face_count() const { return face_count_; }
    const q3dtk::Edges& edges(); // found when they are first asked for
    std::int32_t count(ElementValues::Element element);

    // Colours are red, green and blue from 0 to 1, indices those of a colour map. Normals have the length 1.
    ElementValues vertex_normals{ElementValues::vertex, 3};
    ElementValues vertex_parameters{ElementValues::vertex, 3};
    ElementValues vertex_face_colors{ElementValues::vertex, 3};
    ElementValues vertex_edge_colors{ElementValues::vertex, 3};
    ElementValues vertex_marker_colors{ElementValues::vertex, 3};
    ElementValues vertex_face_indices{ElementValues::vertex, 1};
    ElementValues vertex_edge_indices{ElementValues::vertex, 1};
    ElementValues vertex_marker_indices{ElementValues::vertex, 1};
    ElementValues vertex_marker_visibilities{ElementValues::vertex, 0};
    ElementValues vertex_marker_symbols{ElementValues::vertex, 0};
    ElementValues vertex_marker_sizes{ElementValues::vertex, 1};
    ElementValues face_colors{ElementValues::face, 3};
    ElementValues face_indices{ElementValues::face, 1};
    ElementValues face_normals{ElementValues::face, 3};
    ElementValues face_visibilities{ElementValues::face, 0};
    ElementValues face_patterns{ElementValues::face, 0};
    ElementValues edge_colors{ElementValues::edge, 3};
    ElementValues edge_indices{ElementValues::edge, 1};
    ElementValues edge_normals{ElementValues::edge, 3};
    ElementValues edge_visibilities{ElementValues::edge, 0}; // 0: hidden
    ElementValues edge_patterns{ElementValues::edge, 0};
    ElementValues edge_weights{ElementValues::edge, 1};
    BArray<std::int32_t> face_regions;
    bool has_optional_attributes() const;
    bool carries(ElementValues::Element element) const; // anything
    bool carries(ElementValues::Element element, std::size_t number) const;
    bool has_marker(std::size_t vertex) const; // with looks of its own

    q3dtk::NestedOpcodes collection; // the opcodes that belong to the object

    enum Suboptions : std::uint8_t {
        compressed_points = 0x1,
        handed_out = 0x2, // by a model; nobody asks
        triangle_strips = 0x4,
        has_optionals = 0x8, // attributes follow; a shell sees to it itself, a mesh relies on its owner
        first_pass = 0x10,   // its key has no index yet
        bounding_only = 0x20,
        edgebreaker = 0x40,
        has_suboptions2 = 0x80,
    };
    enum Suboptions2 : std::uint16_t {
        is_collection = 0x1, // in place of a geometry
        is_null = 0x2,       // its geometry is yet to come
        negative_faces = 0x4,
        global_quantization = 0x8, // within the toolkit's world box, if there is one
    };
    std::uint8_t suboptions = 0;
    std::uint16_t suboptions2 = 0;
    float bounding[6] = {}; // the box that compressed points are measured in; all 0: their own

    void Reset() override;

protected:
    virtual q3dtk::Edges find_edges() const { return {}; }
    void set_face_count(std::int32_t n) // also when they are others
    {
        face_count_ = n;
        has_edges_ = false;
    }

    bool fits_elements(); // whether there is a value for each
    // For before_write: whether everything that is carried fits the elements and the stream.
    TK_Status check(BStreamFileToolkit& tk);
    // Takes over what such elements carry in another one. There is the number that each has there, or -1.
    void gather(TK_Polyhedron& from, ElementValues::Element element, std::span<const std::int32_t> numbers);

    // For each vertex a number that tells its colours, indices and marker from others: 0 when it has none of them. Empty
    // when no vertex has.
    std::vector<std::int32_t> vertex_looks() const;

    void take_elements(TK_Polyhedron& from); // points, faces and all that they carry

    // Quantised points, from their count on. When writing, quantize_points comes before the first byte.
    void quantize_points(const BStreamFileToolkit& tk);
    template<class Ar> TK_Status quantized_points(Ar& ar, const char* bad_count);

    q3dtk::AttributeSection section_;
    std::uint8_t wire_suboptions_ = 0; // as they stand in the stream
    std::uint16_t wire_suboptions2_ = 0;

private:
    TK_Status set(ElementValues& values, const void* from);

    std::int32_t face_count_ = 0;
    q3dtk::Edges edges_;
    bool has_edges_ = false;

    std::int32_t number_ = 0, coded_size_ = 0;
    std::uint8_t bits_ = 0;
    float box_[6] = {};
    BArray<char> coded_points_;
};
