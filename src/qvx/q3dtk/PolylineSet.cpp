#include "qvx/q3dtk/PolylineSet.h"

#include "qvx/q3dtk/Archive.h"
#include "qvx/q3dtk/FloatCodec.h"
#include "qvx/q3dtk/edgebreaker/Bits.h"

using namespace q3dtk;

namespace {

const HandlerFamily polyline_sets([](HandlerTable& table) { table.add<TK_PolyPolypoint>(0x10); });

constexpr std::uint16_t x_mode = 0x300;
// A point takes 12 bytes in memory, but perhaps only a single bit in the stream.
constexpr std::int32_t max_points = max_array_bytes / 12;
// Points without any data in the stream. 32 of them take as much memory as one part, see max_parts.
constexpr std::int64_t max_points_without_data = 1 << 14, points_per_part = 32;
constexpr const char* bad_counts = "the lengths of the polylines do not fit their points";

// False when there is no memory.
bool encode(std::span<const float> values, int dims, int bits, std::span<float> box, BArray<char>& coded)
{
    const std::size_t n = values.size() / std::size_t(dims);
    if (!coded.resize(packed_size(n, std::size_t(dims), bits))) return false;
    return coded.resize(compress_float_array(values, std::size_t(dims), bits, box, bytes_of(coded)));
}

}

TK_Status TK_PolyPolypoint::Execute(BStreamFileToolkit& tk)
{
    tk.last_keys.clear();
    for (std::size_t i = 0; i < lengths.size(); ++i)
        tk.append_last_key(-1);
    return TK_Ok;
}

void TK_PolyPolypoint::Reset()
{
    suboptions = 0;
    points.clear();
    lengths.clear();
    std::ranges::fill(bounding, 0.0f);
    OpcodeWithFields::Reset();
}

std::int64_t TK_PolyPolypoint::values_of(int axis) const
{
    const std::int64_t values[] = {point_count_, 0, 1, primitive_count_};
    return values[mode(axis)];
}

// The number of points without any data in the stream. It is limited, because a tiny stream could otherwise use up all
// memory. Up to eight points per polyline are not counted.
std::int64_t TK_PolyPolypoint::points_without_data() const
{
    return dims_ == 0 ? std::max<std::int64_t>(point_count_ - 8 * std::int64_t(primitive_count_), 0) : 0;
}

TK_PolyPolypoint::Mode TK_PolyPolypoint::find_mode(int axis) const
{
    const float* const first = points.data() + axis;
    const float* value = first;
    bool shared = true;
    for (const std::int32_t length : lengths) {
        const float start = length ? *value : 0;
        if (length && start != *first) shared = false;
        for (std::int32_t i = 0; i < length; ++i, value += 3)
            if (!(*value == start)) return varies; // also for NaN, which does not equal itself
    }
    if (points.empty()) return is_zero;
    return !shared ? is_constant : *first == 0 ? is_zero : is_shared;
}

TK_Status TK_PolyPolypoint::before_write(BStreamFileToolkit& tk)
{
    if (const TK_Status s = since(tk, 702); s != TK_Ok) return s;
    if (lengths.empty())
        return tk.Error("internal error: m_primitive count must be initialized prior to calling "
                        "TK_PolyPolypoint::figure_m_points_num_floats");
    std::int64_t sum = 0;
    for (const std::int32_t length : lengths)
        sum = length < 0 ? INT64_MIN / 8 : sum + length;
    if (3 * sum != std::int64_t(points.size()) || (suboptions & is_single && lengths.size() != 1))
        return tk.Error(bad_counts);
    if (sum > max_points || lengths.size() > std::size_t(max_count)) return tk.Error("too many polylines");

    point_count_ = std::int32_t(sum);
    primitive_count_ = std::int32_t(lengths.size());
    wire_suboptions_ = suboptions & 0xF;
    if (tk.target_version < 806 || !tk.world_bounding) wire_suboptions_ &= std::uint16_t(~global_quantization);
    // Without the number of polylines, a reader stops after the last point and would not see an empty polyline at the
    // end.
    const std::int32_t last = lengths[lengths.size() - 1];
    if (last == 0 && !(wire_suboptions_ & is_single)) wire_suboptions_ |= has_primitive_count;
    for (int axis = 0; axis < 3; ++axis)
        wire_suboptions_ = std::uint16_t(wire_suboptions_ | find_mode(axis) << (8 + 2 * axis));
    dims_ = (mode(0) == varies) + (mode(1) == varies) + (mode(2) == varies);
    if (points_without_data() > max_points_without_data) {
        wire_suboptions_ &= std::uint16_t(~x_mode);
        dims_ = 1;
    }
    leftovers_ = packed_count() - dims_ * std::int64_t(point_count_);
    // If some axes do not vary, readers disagree about which numbers of the world box they need.
    if (dims_ < 3) wire_suboptions_ &= std::uint16_t(~global_quantization);
    if (wire_suboptions_ & global_quantization) needs(806);

    const bool plain_points = !(wire_suboptions_ & quantized) || tk.ascii_mode;
    scheme_ = plain_points ? plain : trivial;
    const TK_Status s = pack(tk);
    return s != TK_Ok || plain_points ? s : quantize(tk);
}

TK_Status TK_PolyPolypoint::pack(BStreamFileToolkit& tk)
{
    if (!packed_.resize(std::size_t(packed_count())))
        return tk.Error("memory allocation failed in TK_PolyPolypoint::Write");
    float* to = packed_.data();
    for (std::size_t i = 0; i < points.size(); i += 3)
        for (int axis = 0; axis < 3; ++axis)
            if (mode(axis) == varies) *to++ = points[i + std::size_t(axis)];
    for (int axis = 0; axis < 3; ++axis) {
        if (mode(axis) == is_shared) *to++ = points[std::size_t(axis)];
        if (mode(axis) != is_constant) continue;
        std::size_t at = std::size_t(axis);
        for (const std::int32_t length : lengths) {
            *to++ = length ? points[at] : 0;
            at += 3 * std::size_t(length);
        }
    }
    return TK_Ok;
}

TK_Status TK_PolyPolypoint::unpack(BStreamFileToolkit& tk)
{
    if (!points.resize(3 * std::size_t(point_count_)))
        return tk.Error("memory allocation failed in TK_PolyPolypoint::Read");
    const float* varying = packed_.data();
    const float* constant[3];
    const float* next = varying + dims_ * std::int64_t(point_count_);
    for (int axis = 0; axis < 3; ++axis) {
        constant[axis] = next;
        if (mode(axis) != varies) next += values_of(axis);
    }
    float* to = points.data();
    for (std::size_t line = 0; line < lengths.size(); ++line)
        for (std::int32_t i = 0; i < lengths[line]; ++i)
            for (int axis = 0; axis < 3; ++axis) {
                const Mode m = mode(axis);
                *to++ = m == varies ? *varying++ : m == is_zero ? 0 : constant[axis][m == is_constant ? line : 0];
            }
    return TK_Ok;
}

// Of the world box, only the axes that vary are used.
void TK_PolyPolypoint::find_box(const BStreamFileToolkit& tk)
{
    std::ranges::copy(bounding, box_);
    if (!(wire_suboptions_ & global_quantization)) return;
    for (int axis = 0, to = 0; axis < 3; ++axis) {
        if (mode(axis) != varies) continue;
        box_[to] = (*tk.world_bounding)[std::size_t(axis)];
        box_[dims_ + to++] = (*tk.world_bounding)[std::size_t(3 + axis)];
    }
}

TK_Status TK_PolyPolypoint::quantize(BStreamFileToolkit& tk)
{
    bits_ = tk.vertex_bits / 3;
    if (bits_ < 1 || bits_ > 31) return tk.Error("a coordinate needs 1 to 31 bits");
    find_box(tk);
    coded_.clear();
    coded_leftovers_.clear();
    const std::span<const float> values = packed_;
    const std::span<const float> varying = values.first(values.size() - std::size_t(leftovers_));
    leftover_range_[0] = leftover_range_[1] = 0;
    const bool done =
        (dims_ == 0 || encode(varying, dims_, bits_, std::span(box_).first(2 * std::size_t(dims_)), coded_)) &&
        (leftovers_ < 2 || encode(values.subspan(varying.size()), 1, bits_, leftover_range_, coded_leftovers_));
    return done ? TK_Ok : tk.Error(no_memory);
}

TK_Status TK_PolyPolypoint::decode(BStreamFileToolkit& tk)
{
    if (scheme_ != trivial && scheme_ != line_extend)
        return tk.Error("unhandled compression scheme in TK_PolyPolypoint::Read");
    if (bits_ < 1 || bits_ > 31) return tk.Error("a coordinate needs 1 to 31 bits");
    const std::size_t n = std::size_t(dims_) * std::size_t(point_count_);
    const std::size_t needed = scheme_ == trivial ? packed_size(std::size_t(point_count_), std::size_t(dims_), bits_)
                                                  : ((std::size_t(bits_) + 1) * n + 31) / 32 * 4;
    if (coded_.size() < needed) return tk.Error("error in bit unpacking for process_line_extend_points");
    if (!packed_.resize(std::size_t(packed_count()))) return tk.Error(no_memory);
    if (n == 0) return TK_Ok;
    if (scheme_ == line_extend) return decode_line_extend(), TK_Ok;
    const std::span<const float> box(box_, 2 * std::size_t(dims_));
    const std::span<float> values(packed_.data(), n);
    return decompress_float_array(bytes_of(coded_), std::size_t(dims_), bits_, box, values) ? TK_Ok : tk.Error(nullptr);
}

// Each point is expected on the line through the two before it, at the same distance. Its code is the difference from
// there.
void TK_PolyPolypoint::decode_line_extend()
{
    const std::int64_t largest = (std::int64_t(1) << bits_) - 1;
    BitReader reader(bytes_of(coded_));
    std::int64_t before[3] = {}, last[3] = {};
    float* to = packed_.data();
    for (std::int32_t i = 0; i < point_count_; ++i)
        for (int d = 0; d < dims_; ++d) {
            const std::int64_t expected =
                i < 2 ? last[d] : std::clamp<std::int64_t>(2 * last[d] - before[d], 0, largest);
            const std::int64_t q = expected - (std::int64_t(reader.get(bits_ + 1)) - largest);
            before[d] = last[d];
            last[d] = q;
            const float min = box_[d], max = box_[dims_ + d];
            *to++ = q == largest ? max : float(q) * ((max - min) * (1 / float(largest))) + min;
        }
}

TK_Status TK_PolyPolypoint::decode_leftovers(BStreamFileToolkit& tk)
{
    const std::span<float> values(packed_.data() + packed_.size() - leftovers_, std::size_t(leftovers_));
    const bool done = decompress_float_array(bytes_of(coded_leftovers_), 1, bits_, leftover_range_, values);
    return done ? TK_Ok : tk.Error("internal error from TK_PolyPolypoint::read_trivial_points");
}

template<class Ar> TK_Status TK_PolyPolypoint::coded_points(Ar& ar)
{
    BStreamFileToolkit& tk = ar.toolkit();

    BSF_FIELDS
    if (!(wire_suboptions_ & global_quantization)) {
        BSF_STEP(ar.floats("Bounding", box_, 2 * dims_));
    } else if (!tk.world_bounding) {
        return ar.fail("error in TK_PolyPolypoint::read_compressed_points: global quantization requested without "
                       "bounding");
    } else {
        find_box(tk);
    }
    BSF_STEP(ar.i32("Bits_Per_Sample", bits_));
    coded_size_ = std::int32_t(coded_.size());
    BSF_STEP(ar.count("Packed_Size", coded_size_, bad_counts, max_array_bytes));
    BSF_STEP(ar.u8s("Packed", coded_, coded_size_));
    if (ar.reading)
        if (const TK_Status s = decode(tk); s != TK_Ok) return s;
    if (leftovers_ == 1) {
        BSF_STEP(ar.f32("Leftover", packed_[packed_.size() - 1]));
    } else if (leftovers_ > 1) {
        leftover_scheme_ = trivial;
        BSF_STEP(ar.u8("Compression_Scheme", leftover_scheme_));
        if (wire_suboptions_ & global_quantization) return ar.fail("quantised coordinates without a box");
        BSF_STEP(ar.floats("Range", leftover_range_, 2));
        coded_size_ = std::int32_t(coded_leftovers_.size());
        BSF_STEP(ar.count("Packed_Size", coded_size_, bad_counts, max_array_bytes));
        BSF_STEP(ar.u8s("Packed", coded_leftovers_, coded_size_));
        if (ar.reading)
            if (const TK_Status s = decode_leftovers(tk); s != TK_Ok) return s;
    }
    BSF_END;
}

template<class Ar> TK_Status TK_PolyPolypoint::fields(Ar& ar)
{
    const auto more_lengths = [this] {
        for (; summed_ < lengths.size(); ++summed_)
            sum_ = lengths[summed_] < 0 ? INT64_MAX / 2 : sum_ + lengths[summed_];
        return sum_ < point_count_ && lengths.size() < std::size_t(max_count);
    };

    BSF_FIELDS
    BSF_STEP(ar.u16("Suboptions", wire_suboptions_));
    BSF_STEP(ar.count("Point_Count", point_count_, bad_counts, max_points));
    summed_ = 0;
    sum_ = 0;
    if (ar.reading) primitive_count_ = 1;
    if (wire_suboptions_ & has_primitive_count) BSF_STEP(ar.count("Primitive_Count", primitive_count_, bad_counts));
    if (wire_suboptions_ & is_single) {
        if (ar.reading) {
            primitive_count_ = 1;
            if (!lengths.assign({&point_count_, 1})) return ar.fail(no_memory);
        }
    } else if (ar.writing || wire_suboptions_ & has_primitive_count) {
        BSF_STEP(ar.i32s("Length", lengths, primitive_count_, bad_counts));
    } else {
        BSF_STEP(ar.i32s_while("Length", lengths, more_lengths));
        primitive_count_ = std::int32_t(lengths.size());
    }
    if (ar.reading) {
        suboptions = wire_suboptions_ & 0xF;
        dims_ = (mode(0) == varies) + (mode(1) == varies) + (mode(2) == varies);
        leftovers_ = packed_count() - dims_ * std::int64_t(point_count_);
        if (more_lengths() || sum_ != point_count_ || lengths.empty()) return ar.fail(bad_counts);
        if (points_without_data() > max_points_without_data || !ar.add_parts(points_without_data() / points_per_part))
            return ar.fail("too many points without coordinates");
        scheme_ = plain;
    }
    if (wire_suboptions_ & quantized) {
        BSF_STEP(ar.u8("Compression_Scheme", scheme_));
        if (ar.text) scheme_ = plain;
    }
    if (scheme_ == plain) {
        BSF_STEP(ar.floats("Points", packed_, packed_count(), bad_counts));
    } else {
        BSF_STEP(coded_points(ar));
    }
    if (ar.reading)
        if (const TK_Status s = unpack(ar.toolkit()); s != TK_Ok) return s;
    BSF_END;
}
