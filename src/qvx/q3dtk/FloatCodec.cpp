#include "qvx/q3dtk/FloatCodec.h"

#include "qvx/q3dtk/edgebreaker/Bits.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace q3dtk {

namespace {

// Three components of 8 bits are stored as plain bytes, not in 32-bit words.
bool plain_bytes(std::size_t dims, int bits) { return dims == 3 && bits == 8; }

std::uint32_t largest_code(int bits) { return ~0u >> (32 - bits); }

}

std::size_t packed_size(std::size_t count, std::size_t dims, int bits)
{
    return plain_bytes(dims, bits) ? count * dims : (count * dims * bits + 31) / 32 * 4;
}

std::size_t compress_float_array(std::span<const float> values, std::size_t dims, int bits, std::span<float> bounding,
    std::span<std::uint8_t> packed, ElementSelection selection)
{
    if (bits < 1 || bits > 31) return 0;
    if (std::all_of(bounding.begin(), bounding.end(), [](float v) { return v == 0; }))
        find_bounding(values, dims, selection, bounding);

    const std::uint32_t largest = largest_code(bits);
    std::vector<float> scale(dims);
    for (std::size_t j = 0; j < dims; ++j)
        scale[j] = quantizing_scale(bounding[j], bounding[dims + j], largest);

    const auto pack = [&](auto put) {
        for (std::size_t i = 0; i < values.size() / dims; ++i) {
            if (!selection.has(i)) continue;
            for (std::size_t j = 0; j < dims; ++j)
                put(quantize(values[i * dims + j], bounding[j], scale[j], largest));
        }
    };
    std::size_t used = 0;
    if (plain_bytes(dims, bits)) {
        pack([&](std::uint32_t code) {
            if (used < packed.size()) packed[used] = std::uint8_t(code);
            ++used;
        });
    } else {
        BitWriter writer(packed);
        pack([&](std::uint32_t code) { writer.put(code, bits); });
        used = writer.finish();
    }
    return used <= packed.size() ? used : 0;
}

void find_bounding(
    std::span<const float> values, std::size_t dims, ElementSelection selection, std::span<float> bounding)
{
    const std::span<float> min = bounding.first(dims), max = bounding.subspan(dims);
    std::fill(min.begin(), min.end(), 1e20f);
    std::fill(max.begin(), max.end(), -1e20f);
    for (std::size_t i = 0; i < values.size() / dims; ++i) {
        if (!selection.has(i)) continue;
        for (std::size_t j = 0; j < dims; ++j) {
            const float v = values[i * dims + j];
            if (!std::isfinite(v)) continue; // with an infinite box, all other values would be lost
            min[j] = std::min(min[j], v);
            max[j] = std::max(max[j], v);
        }
    }
}

bool decompress_float_array(std::span<const std::uint8_t> packed, std::size_t dims, int bits,
    std::span<const float> bounding, std::span<float> values)
{
    if (bits < 1 || bits > 31 || packed.size() < packed_size(values.size() / dims, dims, bits)) return false;

    const std::uint32_t largest = largest_code(bits);
    std::vector<float> step(dims);
    for (std::size_t j = 0; j < dims; ++j)
        step[j] = (bounding[dims + j] - bounding[j]) * (1 / float(largest));

    const auto unpack = [&](auto get) {
        for (std::size_t i = 0; i < values.size() / dims; ++i)
            for (std::size_t j = 0; j < dims; ++j) {
                const std::uint32_t code = get();
                values[i * dims + j] = code == largest ? bounding[dims + j] : float(code) * step[j] + bounding[j];
            }
    };
    if (plain_bytes(dims, bits)) {
        const std::uint8_t* next = packed.data();
        unpack([&] { return *next++; });
    } else {
        BitReader reader(packed);
        unpack([&] { return reader.get(bits); });
    }
    return true;
}

void normals_cartesian_to_polar(ElementSelection selection, std::size_t count, const float* normals, float* angles)
{
    for (std::size_t i = 0; i < count; ++i) {
        const double x = normals[3 * i], y = normals[3 * i + 1], z = normals[3 * i + 2];
        const bool is_selected = selection.has(i), upright = std::abs(x) <= 1e-5 && std::abs(z) <= 1e-5;
        angles[2 * i] = is_selected && !upright ? float(std::atan2(z, x)) : 0;
        // Rounding can make y slightly larger than 1.
        angles[2 * i + 1] = is_selected ? float(std::acos(std::clamp(y, -1.0, 1.0))) : 0;
    }
}

void normals_polar_to_cartesian(ElementSelection selection, std::size_t count, const float* angles, float* normals)
{
    for (std::size_t i = count; i-- > 0;) {
        const double theta = angles[2 * i], phi = angles[2 * i + 1];
        const bool is_selected = selection.has(i);
        normals[3 * i] = is_selected ? float(std::cos(theta) * std::sin(phi)) : 0;
        normals[3 * i + 1] = is_selected ? float(std::cos(phi)) : 0;
        normals[3 * i + 2] = is_selected ? float(std::sin(theta) * std::sin(phi)) : 0;
    }
}

void snap_to_integers(std::span<float> values)
{
    for (float& v : values) {
        const double whole = std::trunc(v + 0.5);
        if (std::abs(v - whole) < 1e-5) v = float(whole);
    }
}

}
