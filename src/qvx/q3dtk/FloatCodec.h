// Quantises arrays of float tuples (points, normals, parameters, colours). Each component becomes an integer with a
// given number of bits, which says where the value lies between the sides of a bounding box.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace q3dtk {

// Selects the elements that have one of the `bits` in their flags, or all elements if there are no flags.
struct ElementSelection {
    std::span<const std::uint32_t> flags = {};
    std::uint32_t bits = 0;

    bool has(std::size_t element) const { return flags.empty() || flags[element] & bits; }
};

// The number of bytes that `count` tuples of `dims` components take, with `bits` per component.
std::size_t packed_size(std::size_t count, std::size_t dims, int bits);

// Packs the selected tuples and returns their size in bytes, or 0 if `bits` is not 1 to 31 or `packed` is too short.
// `bounding` holds the minimum of each component, then the maximum of each. If it is all 0, it is set to the bounding
// box of the selected tuples.
std::size_t compress_float_array(std::span<const float> values, std::size_t dims, int bits, std::span<float> bounding,
    std::span<std::uint8_t> packed, ElementSelection selection = {});

// Fills all of `values`. Returns false if `bits` is not 1 to 31 or `packed` is too short. Streams older than version
// 650 always have 3 components of 8 bits, whatever they say.
[[nodiscard]] bool decompress_float_array(std::span<const std::uint8_t> packed, std::size_t dims, int bits,
    std::span<const float> bounding, std::span<float> values);

// Stores the minimum of each component, then the maximum of each. Infinity and NaN are ignored.
void find_bounding(
    std::span<const float> values, std::size_t dims, ElementSelection selection, std::span<float> bounding);

// Returns (value - min) * scale, rounded and limited to 0 to `largest`, since a larger number would overwrite its
// neighbours. NaN becomes 0.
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

// Convert unit vectors to pairs of angles, and back. Both arrays may begin at the same address. Elements that are not
// selected become 0.
void normals_cartesian_to_polar(ElementSelection selection, std::size_t count, const float* normals, float* angles);
void normals_polar_to_cartesian(ElementSelection selection, std::size_t count, const float* angles, float* normals);

// Rounds values that are almost integers. Colour indices need this, because quantising changes them slightly.
void snap_to_integers(std::span<float> values);

}
