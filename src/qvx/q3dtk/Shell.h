// A surface of polygons.
#pragma once

#include "qvx/q3dtk/Polyhedron.h"

class TK_Shell final : public q3dtk::OpcodeWithFields<TK_Shell, TK_Polyhedron> {
public:
    TK_Shell() : OpcodeWithFields('S') {}

    TK_Status set_faces(std::int32_t length, const std::int32_t* from);
    BArray<std::int32_t> face_list; // see FaceList.h; has strips if triangle_strips is set in suboptions

    std::int64_t key = -1;
    std::int8_t lod_level = 0; // how coarse it is

    // If set, serialize() merges vertices that agree within these tolerances. A negative point tolerance is relative to
    // the shortest edge: -1 means a tenth of its length. The normal tolerance is an angle in radians.
    bool optimize = false;
    double point_tolerance = 0, normal_tolerance = 0, parameter_tolerance = 0;
    void serialize(std::int64_t key) override; // throws QVXMemoryException before anything is written
    void _optimizeThisShell();

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk);
    bool has_end_tag() const { return !(wire_suboptions_ & bounding_only); }

private:
    enum Scheme : std::uint8_t { quantized = 1, plain = 4, coded = 5 };

    q3dtk::Edges find_edges() const override;
    bool update_face_count(); // false if the faces do not fit the points
    bool has_signed_faces(int version) const { return wire_suboptions2_ & negative_faces && version >= 650; }
    bool are_strips() const { return suboptions & triangle_strips; }
    // Returns false if an edge with attributes has no counterpart in the renumbered shell.
    bool renumber(const q3dtk::Renumbering& numbers, TK_Shell& into, bool cuts_faces = false);

    // Tries to compress the triangles. On success, block_ holds the result, and coded_ is the shell that readers will
    // get.
    void compute_advanced(const BStreamFileToolkit& tk);
    bool read_advanced(const BStreamFileToolkit& tk);

    template<class Ar> TK_Status geometry(Ar& ar);
    template<class Ar> TK_Status text_geometry(Ar& ar);

    std::unique_ptr<TK_Shell> coded_; // null if the triangles are not compressed
    q3dtk::OpcodeList items_;         // of a collection
    std::int32_t index_ = 0, number_ = 0;
    std::uint8_t scheme_ = plain;
    BArray<char> block_; // compressed triangles, or the packed face list
};
