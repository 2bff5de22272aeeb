#include "qvx/q3dtk/Images.h"

#include "qvx/q3dtk/Archive.h"
#include "qvx/q3dtk/ImageCodec.h"

using namespace q3dtk;

namespace {

const HandlerFamily images([](HandlerTable& table) {
    table.add<TK_Image>();
    table.add<TK_Thumbnail>();
});

constexpr const char* bad_format = "bad (perhaps uninitialized) image format";
constexpr const char* bad_size = "bad image size";

std::int64_t bytes_per_pixel(std::uint8_t format)
{
    constexpr std::uint8_t bytes[] = {1, 2, 3, 4, 4, 4};
    return format < std::size(bytes) ? bytes[format] : 0;
}

}

void TK_Image::Reset()
{
    std::ranges::fill(position, 0.0f);
    width = height = -1;
    format = unset;
    options = 0;
    compression = none;
    for (BArray<char>* bytes : {&pixels, &name, &referred, &coded_, &alpha_})
        bytes->clear();
    OpcodeWithFields::Reset();
}

bool TK_Image::set_name_length(std::size_t n)
{
    options = std::uint8_t(n > 0 ? options | is_named : options & ~is_named);
    return name.resize(n);
}

bool TK_Image::paint_placeholder()
{
    const Count size{width, height, bytes_per_pixel(format)};
    if (size < 0 || !pixels.resize(std::size_t(size))) return false;
    const auto bytes = std::size_t(bytes_per_pixel(format));
    char* pixel = pixels.data();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x, pixel += bytes) {
            const bool dark = (x & 8) == (y & 8);
            if (format == gray) *pixel = dark;
            if (format == rgb || has_alpha()) std::memset(pixel, dark ? 0 : 255, bytes);
            if (has_alpha()) pixel[3] = char(255);
        }
    return true;
}

bool TK_Image::has_good_size() const
{
    const std::int64_t bytes = Count{width, height, 4};
    return bytes >= 0 && bytes <= max_array_bytes;
}

// Compresses the image already here, since nothing may fail after the first byte.
TK_Status TK_Image::before_write(BStreamFileToolkit& tk)
{
    if (format == four_bytes)
        if (const TK_Status s = since(tk, 1505); s != TK_Ok) return s;
    if (bytes_per_pixel(format) == 0) return tk.Error(bad_format);
    if (!has_good_size()) return tk.Error(bad_size);
    if (const TK_Status s = fits(tk, name); s != TK_Ok) return s;
    format_options_ = std::uint8_t((options & 0x70) | (name.empty() ? 0 : is_named) | format);
    if (tk.target_version < 1001) format_options_ &= std::uint8_t(~has_explicit_size);
    return compress_image(tk);
}

TK_Status TK_Image::compress_image(BStreamFileToolkit& tk)
{
    coded_.clear();
    alpha_.clear();
    coding_ = compression;
    if (coding_ == reference) return fits(tk, referred, 65535);
    if (std::int64_t(pixels.size()) != Count{width, height, bytes_per_pixel(format)})
        return tk.Error("the number of pixels does not match the size of the image");
    if (coding_ == jpeg && format == rgb) return compress_jpeg(tk, pixels.data());
    if (coding_ == jpeg && has_alpha() && tk.target_version >= 1340) return compress_with_alpha(tk);
    if (coding_ == runs && format == gray) {
        if (!encode_runs(pixels.view(), coded_)) return tk.Error(no_memory);
        if (coded_.size() < pixels.size()) return TK_Ok;
    }
    coding_ = none;
    return TK_Ok;
}

TK_Status TK_Image::compress_jpeg(BStreamFileToolkit& tk, const char* colors)
{
    const Coding done = encode_jpeg(colors, width, height, tk.jpeg_quality, coded_);
    if (done == Coding::no_memory) return tk.Error(no_memory);
    if (done == Coding::failed) {
        tk.Error("-- jpeg compression failure"); // the image is written without compression
        alpha_.clear();
        coding_ = none;
    }
    return TK_Ok;
}

TK_Status TK_Image::compress_with_alpha(BStreamFileToolkit& tk)
{
    const std::size_t n = pixels.size() / 4;
    const int red = format == rgba ? 0 : 2;
    BArray<char> colors, alpha;
    if (!colors.resize(3 * n) || !alpha.resize(n)) return tk.Error(no_memory);
    for (std::size_t i = 0; i < n; ++i) {
        colors[3 * i] = pixels[4 * i + std::size_t(red)];
        colors[3 * i + 1] = pixels[4 * i + 1];
        colors[3 * i + 2] = pixels[4 * i + std::size_t(2 - red)];
        alpha[i] = pixels[4 * i + 3];
    }
    const bool same = n > 0 && alpha.view().find_first_not_of(alpha[0]) == std::string_view::npos;
    if (!(same ? alpha_.assign(alpha.view().substr(0, 1)) : encode_runs(alpha.view(), alpha_)))
        return tk.Error(no_memory);
    needs(1340);
    return compress_jpeg(tk, colors.data());
}

TK_Status TK_Image::decompress_image(BStreamFileToolkit& tk)
{
    if (coding_ == reference) return paint_placeholder() ? TK_Ok : tk.Error(no_memory);
    const std::string_view coded = coded_.view();
    const std::int64_t n = Count{width, height};
    if (coding_ == runs && format == gray) {
        const char* const problem = decode_runs(coded, std::size_t(n), pixels);
        return problem ? tk.Error(problem) : TK_Ok;
    }
    if (coding_ != jpeg || (format != rgb && (!has_alpha() || alpha_.empty())))
        return tk.Error("Unexpected image compression/format combination");

    BArray<char> colors;
    const Coding done = decode_jpeg(coded, width, height, format == rgb ? pixels : colors);
    if (done != Coding::done) return tk.Error(done == Coding::no_memory ? no_memory : "-- jpeg decompression failure");
    if (format == rgb) return TK_Ok;

    BArray<char> alpha;
    if (alpha_.size() > 1) {
        if (const char* problem = decode_runs(alpha_.view(), std::size_t(n), alpha)) return tk.Error(problem);
    }
    if (!pixels.resize(4 * std::size_t(n))) return tk.Error(no_memory);
    const std::size_t red = format == rgba ? 0 : 2;
    for (std::size_t i = 0; i < std::size_t(n); ++i) {
        pixels[4 * i + red] = colors[3 * i];
        pixels[4 * i + 1] = colors[3 * i + 1];
        pixels[4 * i + 2 - red] = colors[3 * i + 2];
        pixels[4 * i + 3] = alpha.empty() ? alpha_[0] : alpha[i];
    }
    return TK_Ok;
}

template<class Ar> TK_Status TK_Image::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.floats("Position", position, 3));
    BSF_STEP(ar.flags8("Format_Options", format_options_));
    if (ar.reading) {
        options = format_options_ & 0xF0;
        format = format_options_ & 0x0F;
        if (bytes_per_pixel(format) == 0) return ar.fail(bad_format);
    }
    if (format_options_ & is_named) {
        BSF_STEP(ar.string(Length::u8, "Name_Length", "Name", name));
    } else {
        name.clear();
    }
    size_[0] = width;
    size_[1] = height;
    BSF_STEP(ar.i32s("Size", size_, 2));
    width = size_[0];
    height = size_[1];
    if (!has_good_size()) return ar.fail(bad_size);
    BSF_STEP(ar.u8("Compression", coding_));
    if (ar.reading) {
        compression = coding_;
        alpha_.clear();
        pixels.clear();
    }
    if (coding_ == reference) {
        BSF_STEP(ar.string(Length::u16, "Reference_Length_Or_Used_Work_Area", "Data", referred));
    } else if (coding_ == none) {
        BSF_STEP(ar.hex_bytes("Data", pixels, {width, height, bytes_per_pixel(format)}));
    } else {
        coded_size_ = std::int32_t(coded_.size());
        BSF_STEP(ar.count("Reference_Length_Or_Used_Work_Area", coded_size_, "bad image length", max_array_bytes));
        BSF_STEP(ar.hex_bytes("Data", coded_, coded_size_));
        if (coding_ == jpeg && has_alpha()) {
            alpha_size_ = std::int32_t(alpha_.size());
            alpha_kind_ = alpha_size_ > 1;
            BSF_STEP(ar.u8("Alpha_Format", alpha_kind_));
            if (alpha_kind_ == 0) {
                alpha_size_ = 1;
            } else {
                BSF_STEP(ar.count("Alpha_RLE_Length", alpha_size_, "bad image length", max_array_bytes));
                if (alpha_size_ < 2) return ar.fail("bad image length");
            }
            BSF_STEP(ar.hex_bytes("Alpha_Data", alpha_, alpha_size_));
        }
        if (ar.reading)
            if (const TK_Status s = decompress_image(ar.toolkit()); s != TK_Ok) return s;
    }
    if (options & has_explicit_size && (ar.reading || ar.since(1001))) {
        BSF_STEP(ar.floats("Explicit_Size", explicit_size, 2));
        BSF_STEP(ar.hex_bytes("Explicit_Units", explicit_units, 2));
    }
    BSF_END;
}

void TK_Thumbnail::Reset()
{
    width = height = -1;
    format = unset;
    pixels.clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_Thumbnail::before_write(BStreamFileToolkit& tk)
{
    if (format > rgba) return tk.Error("invalid thumbnail format");
    if (width < 1 || width > 256 || height < 1 || height > 256) return tk.Error("invalid thumbnail size");
    const bool has_all_pixels = pixels.size() == std::size_t(width) * std::size_t(height) * std::size_t(3 + format);
    return has_all_pixels ? TK_Ok : tk.Error("the number of pixels does not match the size of the thumbnail");
}

template<class Ar> TK_Status TK_Thumbnail::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.u8("Format", format));
    if (format > rgba) return ar.fail("invalid thumbnail format");
    size_[0] = std::uint8_t(width); // 256 becomes 0
    size_[1] = std::uint8_t(height);
    BSF_STEP(ar.hex_bytes("Size", size_, 2));
    width = size_[0] ? size_[0] : 256;
    height = size_[1] ? size_[1] : 256;
    BSF_STEP(ar.chars("ThumbNail_Bytes_Per_Pixel", pixels, {width, height, 3 + format}));
    BSF_END;
}
