// How arrays of float tuples (points, normals, parameters, colours) become small numbers: each component is measured
// within a box and rounded to a whole number of so many bits. Plain functions over the caller's memory.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace q3dtk {

// The elements that an attribute belongs to: those whose flag word has one of the bits, or all when there are no words.
struct ElementSelection {
    std::span<const std::uint32_t> flags = {};
    std::uint32_t bits = 0;

    bool has(std::size_t element) const { return flags.empty() || flags[element] & bits; }
};

// The bytes that so many tuples of `dims` components take at `bits` each.
std::size_t packed_size(std::size_t count, std::size_t dims, int bits);

// Packs the selected tuples and answers how many bytes they take, or 0 when `bits` is not 1 to 31 or `packed` is too
// short. `bounding` holds the least value of each component, then the greatest of each; if all are 0, the box of the
// selected tuples is taken and left there.
std::size_t compress_float_array(std::span<const float> values, std::size_t dims, int bits, std::span<float> bounding,
    std::span<std::uint8_t> packed, ElementSelection selection = {});

// Fills `values` with as many tuples as it has room for. False when `bits` is not 1 to 31 or `packed` is too short.
// Streams older than version 650 always used 3 components of 8 bits.
[[nodiscard]] bool decompress_float_array(std::span<const std::uint8_t> packed, std::size_t dims, int bits,
    std::span<const float> bounding, std::span<float> values);

// The least value of each component, then the greatest of each.
void find_bounding(
    std::span<const float> values, std::size_t dims, ElementSelection selection, std::span<float> bounding);

// The whole number that stands for a value: (value - min) * scale, rounded, and never outside 0 to `largest`, where it
// would spoil its neighbours. What is no number becomes 0.
inline std::uint32_t quantize(float value, float min, float scale, std::uint32_t largest)
{
    const float code = (value - min) * scale + 0.5f;
    if (!(code > 0)) return 0;
    return code < float(largest) ? std::uint32_t(code) : largest;
}
inline float quantizing_scale(float min, float max, std::uint32_t largest)
{
    return max == min ? 0 : float(largest) / (max - min);
}

// Unit vectors as pairs of angles and back. Both arrays may begin at the same place. What is not selected becomes 0.
void normals_cartesian_to_polar(ElementSelection selection, std::size_t count, const float* normals, float* angles);
void normals_polar_to_cartesian(ElementSelection selection, std::size_t count, const float* angles, float* normals);

// Colour indices come back from quantising a little beside the whole numbers that they were.
void snap_to_integers(std::span<float> values);

}
