// Writes and reads the attributes of a polyhedron's vertices, faces and edges. In the stream, each attribute begins
// with a byte that identifies it, and a 0 follows the last one.
#pragma once

#include "qvx/q3dtk/FaceRegions.h"
#include "qvx/q3dtk/OpcodeList.h"

#include <span>
#include <vector>

class TK_Polyhedron;

namespace q3dtk {

struct ElementValues;

constexpr int max_parameter_width = 127; // floats per vertex
constexpr const char* bad_parameter_width = "invalid vertex parameter width";

class AttributeSection {
public:
    template<class Ar> TK_Status fields(Ar& ar, TK_Polyhedron& polyhedron, NestedOpcodes& nested);

private:
    struct Family;
    static const Family families[];

    bool is_written(const BStreamFileToolkit& tk, const TK_Polyhedron& polyhedron, const NestedOpcodes& nested);
    TK_Status find_family(BStreamFileToolkit& tk, TK_Polyhedron& polyhedron);
    template<class Ar> TK_Status family(Ar& ar, TK_Polyhedron& polyhedron, NestedOpcodes& nested);
    template<class Ar> TK_Status plain(Ar& ar, TK_Polyhedron& polyhedron);
    template<class Ar> TK_Status quantized(Ar& ar, TK_Polyhedron& polyhedron);
    template<class Ar> TK_Status first_normals(Ar& ar, TK_Polyhedron& polyhedron);
    template<class Ar> TK_Status codes(Ar& ar, std::int32_t total, int dims);
    template<class Ar> TK_Status collection(Ar& ar, NestedOpcodes& nested);

    // Convert between the values of the polyhedron and those in the stream.
    void pack(const ElementValues& v, bool all_elements, int dims);
    void unpack(ElementValues& v, std::size_t total);
    void to_angles();
    void from_angles();

    template<class Ar> TK_Status width(Ar& ar, ElementValues& parameters, std::int32_t total);
    template<class Ar> TK_Status list(Ar& ar, std::int32_t total);
    template<class Ar> TK_Status listed_values(Ar& ar, ElementValues& v, std::int32_t total);
    BArray<char>& name_of(ElementValues& v, std::size_t number, bool reading, std::int32_t total);
    std::int32_t value_count(std::int32_t total) const { return is_listed_ ? std::int32_t(numbers_.size()) : total; }

    void choose_coding(const BStreamFileToolkit& tk, std::size_t dims);
    std::span<float> box(std::size_t dims);
    void quantize(std::size_t dims);
    bool dequantize(std::size_t count, std::size_t dims, bool old);

    const Family* family_ = nullptr;
    std::uint32_t seen_ = 0; // when reading: a bit for each family that has occurred
    std::uint8_t opcode_ = 0, scheme_ = 0, bits_ = 0;
    std::int32_t number_ = 0;

    bool is_listed_ = false;            // false: every element has a value
    std::vector<std::int32_t> numbers_; // indices of the elements that have a value
    BArray<char> packed_numbers_;
    BArray<float> values_, box_;
    BArray<char> bytes_, no_name_;

    FaceRegions regions_;
    OpcodeList opcodes_;
    bool attribute_follows_ = false; // after nested opcodes, without an end tag
};

}
