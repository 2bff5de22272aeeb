// The base class of shells, meshes and poly-cylinders: points, and the attributes of vertices, faces and edges.
#pragma once

#include "qvx/q3dtk/AttributeSection.h"
#include "qvx/q3dtk/BaseOpcodeHandler.h"
#include "qvx/q3dtk/FaceList.h"

#include <memory>
#include <vector>

namespace q3dtk {

// One attribute, with the values of all vertices, faces or edges.
struct ElementValues {
    enum Element { vertex, face, edge };

    ElementValues(Element element, int width) : element(element), width(width) {}

    Element element;
    int width; // floats per element; 0: one byte per element

    BArray<float> floats;
    BArray<char> bytes;
    std::vector<BArray<char>> names; // for elements whose byte is 255; empty if there are none
    BArray<char> is_set;             // whether each element has a value; empty: all have

    std::size_t size() const { return width ? floats.size() / std::size_t(width) : bytes.size(); }
    bool empty() const { return size() == 0; }
    bool has(std::size_t number) const { return !empty() && (is_set.empty() || is_set[number]); }
    void clear();
};

}

class TK_Polyhedron : public BBaseOpcodeHandler {
public:
    using BBaseOpcodeHandler::BBaseOpcodeHandler;
    using ElementValues = q3dtk::ElementValues;

    // Set the points first, then the faces, then the attributes. If the argument is null, the values are allocated but
    // no element has one yet; set `is_set` for those that get one. Normals can have any length; 0, 0, 0 means none.
    TK_Status set_points(std::int32_t count, const float* from = nullptr);
    TK_Status set_vertex_normals(const float* v) { return set_normals(vertex_normals, v); }
    TK_Status set_vertex_parameters(const float* from, int width); // width: how many numbers each point has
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
    TK_Status set_face_normals(const float* v) { return set_normals(face_normals, v); }
    TK_Status set_face_visibilities(const char* v) { return set(face_visibilities, v); }
    TK_Status set_face_patterns(const char* v) { return set(face_patterns, v); }
    TK_Status set_edge_colors(const float* v) { return set(edge_colors, v); }
    TK_Status set_edge_indices(const float* v) { return set(edge_indices, v); }
    TK_Status set_edge_normals(const float* v) { return set_normals(edge_normals, v); }
    TK_Status set_edge_visibilities(const char* v) { return set(edge_visibilities, v); }
    TK_Status set_edge_patterns(const char* v) { return set(edge_patterns, v); }
    TK_Status set_edge_weights(const float* v) { return set(edge_weights, v); }

    BArray<float> points; // x, y and z
    std::int32_t point_count() const { return std::int32_t(points.size() / 3); }
    std::int32_t face_count() const { return face_count_; }
    const q3dtk::Edges& edges(); // computed by the first call
    std::int32_t count(ElementValues::Element element);

    // Colours are red, green and blue from 0 to 1. Indices refer to the colour map. Normals have the length 1.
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
    bool has_values(ElementValues::Element element) const; // whether there is any such attribute
    bool has_values(ElementValues::Element element, std::size_t number) const;
    bool has_marker(std::size_t vertex) const; // whether the vertex has marker attributes of its own

    q3dtk::NestedOpcodes collection; // the opcodes that belong to the object

    enum Suboptions : std::uint8_t {
        compressed_points = 0x1,
        from_model = 0x2, // stored in the stream, but never evaluated
        triangle_strips = 0x4,
        has_optionals = 0x8, // attributes follow; a shell sets it itself, for a mesh the caller does
        first_pass = 0x10,   // its key has no index yet
        bounding_only = 0x20,
        edgebreaker = 0x40,
        has_suboptions2 = 0x80,
    };
    enum Suboptions2 : std::uint16_t {
        is_collection = 0x1,       // contains other opcodes instead of geometry
        is_null = 0x2,             // its geometry follows later
        negative_faces = 0x4,      // face_list contains negative numbers of vertices
        global_quantization = 0x8, // within the toolkit's world box, if there is one; all points must be inside
    };
    std::uint8_t suboptions = 0;
    std::uint16_t suboptions2 = 0;
    // The box for quantising the points, which must contain all of them; all 0: their own bounding box. With
    // bounding_only, the box of a shell.
    float bounding[6] = {};

    void Reset() override;

protected:
    virtual q3dtk::Edges find_edges() const { return {}; }
    void set_face_count(std::int32_t n) // call it whenever the faces change
    {
        face_count_ = n;
        has_edges_ = false;
    }

    bool fits_elements(); // whether every attribute has the right number of values
    // For before_write: checks that the attributes match the elements and can be stored.
    TK_Status check(BStreamFileToolkit& tk);
    // Copies the attributes of one kind of element from another polyhedron. `numbers` has, for each element here, the
    // index of the element there, or -1 for none.
    void gather(TK_Polyhedron& from, ElementValues::Element element, std::span<const std::int32_t> numbers);

    // Returns a number for each vertex. Vertices have the same number if their colours, colour indices and marker
    // attributes are equal, and 0 if they have none of these. Empty if no vertex has any.
    std::vector<std::int32_t> vertex_appearances() const;

    void take_elements(TK_Polyhedron& from); // moves the points and all attributes here

    // The quantised points, preceded by their number. A writer must call quantize_points in before_write.
    void quantize_points(const BStreamFileToolkit& tk);
    template<class Ar> TK_Status quantized_points(Ar& ar, const char* bad_count);

    q3dtk::AttributeSection section_;
    std::uint8_t wire_suboptions_ = 0; // as stored in the stream
    std::uint16_t wire_suboptions2_ = 0;

private:
    TK_Status set(ElementValues& values, const void* from);
    TK_Status set_normals(ElementValues& normals, const float* from);

    std::int32_t face_count_ = 0;
    q3dtk::Edges edges_;
    bool has_edges_ = false;

    std::int32_t number_ = 0, coded_size_ = 0;
    std::uint8_t bits_ = 0;
    float box_[6] = {};
    BArray<char> coded_points_;
};
