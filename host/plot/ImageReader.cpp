#include "host/plot/ImageReader.h"
#include "host/plot/Jpeg.h"
#include "host/plot/TwoColors.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <numeric>
#include <span>
#include <string_view>
#include <vector>

#include <png.h>

namespace host {
namespace {

constexpr uint64_t maxPixelsInFile = 1'000'000'000; // pixels of a file: an A0 sheet at 800 dpi
constexpr int maxScans = 100;                       // of a progressive JPEG; no camera makes so many
constexpr bool isLittleEndian = std::endian::native == std::endian::little;

bool isSane(uint64_t width, uint64_t height, uint64_t most)
{
    return width > 0 && height > 0 && width * height <= most;
}

constexpr uint32_t inked = 0xFFFFFFFF; // a pixel with ink, while an image with two colours is read; 0: without

// Scales an image down while it is read. Takes its rows one after another, with pixels in cairo's format. Those of an
// image with two colours are `inked` or 0. After the last one, finish() must be called.
class Shrinker {
public:
    Shrinker(const PixelArea& area, cairo_surface_t* to)
        : area_(area),
          row_(cairo_image_surface_get_data(to)),
          stride_(cairo_image_surface_get_stride(to)),
          width_(cairo_image_surface_get_width(to)),
          height_(cairo_image_surface_get_height(to)),
          hasTwoColors_(cairo_image_surface_get_format(to) == CAIRO_FORMAT_A1),
          columns_(size_t(area.width)),
          line_(4 * (size_t(width_) + 1)),
          sums_(line_.size())
    {
        for (int x = 0; x < area.width; ++x)
            columns_[size_t(x)] = shareOf(x, area.width, width_);
    }

    bool isDone() const { return y_ >= area_.top + area_.height; }

    void add(const uint32_t* pixels)
    {
        const int y = y_++ - area_.top;
        if (y < 0 || y >= area_.height) return;
        pixels += area_.left;
        if (area_.width == width_ && area_.height == height_) {
            if (hasTwoColors_)
                setInk([pixels](int x) { return pixels[x] == inked; });
            else
                std::memcpy(row_, pixels, 4 * size_t(width_));
            row_ += stride_;
            return;
        }
        std::ranges::fill(line_, 0.0F);
        for (const Share& column : columns_) {
            const uint32_t pixel = *pixels++;
            if (pixel == 0) continue; // like most pixels of a scan
            float* const sum = &line_[4 * size_t(column.to)];
            for (int i = 0; i < 4; ++i) {
                const auto value = float(pixel >> 8 * i & 0xFF);
                sum[i] += column.here * value;
                sum[i + 4] += column.next * value;
            }
        }
        const Share row = shareOf(y, area_.height, height_);
        for (size_t i = 0; i < line_.size(); ++i)
            sums_[i] += row.here * line_[i];
        if (!row.isLast) return;
        finishRow();
        for (size_t i = 0; i < line_.size(); ++i)
            sums_[i] = row.next * line_[i];
    }

    void finish()
    {
        if (ink_.empty()) return;
        // Lines have the rarer colour: the darker one in most scans, but the lighter one in those of blueprints.
        const bool isNegative = std::accumulate(ink_.begin(), ink_.end(), uint64_t(0)) > 255 * ink_.size() / 2;
        if (isNegative)
            for (uint8_t& share : ink_)
                share = uint8_t(255 - share);
        const double shareOfOne = double(width_) * height_ / (double(area_.width) * area_.height);
        const std::vector<bool> isLine = findInkedPixels(ink_, size_t(width_), shareOfOne);
        for (size_t start = 0; start < isLine.size(); start += size_t(width_), row_ += stride_)
            setInk([&](int x) { return isLine[start + size_t(x)] != isNegative; });
    }

private:
    // How a pixel (or row) of the file contributes to the smaller image: which part of the pixel `to` it fills, and
    // which part of the pixel after that.
    struct Share {
        int to;
        bool isLast; // nothing more is added to the pixel `to`
        float here, next;
    };
    static Share shareOf(int from, int64_t count, int64_t newCount)
    {
        const int64_t start = from * newCount, end = start + newCount, to = start / count, edge = (to + 1) * count;
        const int64_t here = std::min(end, edge) - start;
        return {int(to), end >= edge, float(here) / float(count), float(newCount - here) / float(count)};
    }

    void setInk(const auto& hasInk) // in a row with one bit per pixel
    {
        for (int x = 0; x < width_; ++x)
            if (hasInk(x)) row_[x / 8] |= uint8_t(isLittleEndian ? 1 << x % 8 : 0x80 >> x % 8);
    }

    void finishRow()
    {
        if (hasTwoColors_ && ink_.empty()) ink_.reserve(size_t(width_) * size_t(height_));
        for (int x = 0; x < width_; ++x) {
            uint32_t pixel = 0;
            for (int i = 0; i < 4; ++i)
                pixel |= uint32_t(std::min(sums_[4 * size_t(x) + size_t(i)] + 0.5F, 255.0F)) << 8 * i;
            if (hasTwoColors_)
                ink_.push_back(uint8_t(pixel));
            else
                std::memcpy(row_ + 4 * x, &pixel, sizeof pixel);
        }
        if (!hasTwoColors_) row_ += stride_;
    }

    const PixelArea area_;
    unsigned char* row_; // filled next
    const int stride_, width_, height_;
    const bool hasTwoColors_;
    std::vector<Share> columns_;
    std::vector<float> line_, sums_; // four values for each pixel, and for one after the last
    int y_ = 0;

    std::vector<uint8_t> ink_; // only for images with two colours: how much of each pixel has ink, from 0 to 255
};

// Copies the next bytes of the file. Returns false if there are too few left.
bool take(std::string_view& file, unsigned char* to, size_t count)
{
    if (count > file.size()) return false;
    std::memcpy(to, file.data(), count);
    file.remove_prefix(count);
    return true;
}

uint32_t pixelOf(unsigned red, unsigned green, unsigned blue, unsigned alpha = 255)
{
    const auto premultiplied = [alpha](unsigned value) {
        const unsigned product = value * alpha + 128;
        return (product + (product >> 8)) >> 8;
    };
    return alpha << 24 | premultiplied(red) << 16 | premultiplied(green) << 8 | premultiplied(blue);
}

// The buffers of a decoder. They are not local to the decoding functions, because the libraries report errors by
// longjmp, which must not skip a destructor.
struct Rows {
    ImageHeader header;
    int inkIndex = 0; // the value of pixels with ink, in the file of an image with two colours
    bool hasAlpha = false;
    bool isInterlaced = false; // all rows must be decoded together
    bool isIncomplete = false; // some pixels are missing, and have become grey
    std::vector<unsigned char> bytes;
    std::vector<uint32_t> pixels;
    Shrinker* shrinker = nullptr; // null: only the header is read

    void resize()
    {
        bytes.resize(4 * size_t(header.width));
        pixels.resize(size_t(header.width));
    }
};

// Finds the orientation in the directory of the Exif data, which has entries of 12 bytes. Returns 1 if there is none.
int orientationOf(std::string_view exif)
{
    constexpr std::string_view start("Exif\0\0", 6);
    constexpr unsigned orientation = 0x112;
    if (!exif.starts_with(start)) return 1;
    exif.remove_prefix(start.size());
    const bool isLittle = exif.starts_with("II");
    const auto number = [&](size_t at, size_t size) {
        unsigned value = 0;
        for (size_t i = 0; i < size && at + size <= exif.size(); ++i)
            value |= unsigned(uint8_t(exif[at + i])) << 8 * (isLittle ? i : size - 1 - i);
        return value;
    };
    const size_t directory = number(4, 4);
    for (size_t i = 0; i < number(directory, 2); ++i)
        if (const size_t entry = directory + 2 + 12 * i; number(entry, 2) == orientation) {
            const unsigned value = number(entry + 8, 2);
            return value >= 1 && value <= 8 ? int(value) : 1;
        }
    return 1;
}

bool readJpeg(const std::string& file, Rows& rows)
{
    jpeg_decompress_struct jpeg;
    JpegErrors errors;
    jpeg.err = &errors;
    if (setjmp(errors.back)) {
        jpeg_destroy_decompress(&jpeg);
        return false;
    }
    jpeg_create_decompress(&jpeg);
    jpeg_progress_mgr progress{};
    progress.progress_monitor = [](j_common_ptr read) {
        if (reinterpret_cast<j_decompress_ptr>(read)->input_scan_number > maxScans) read->err->error_exit(read);
    };
    jpeg.progress = &progress;
    jpeg_save_markers(&jpeg, JPEG_APP0 + 1, 0xFFFF);
    jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(file.data()), file.size());
    jpeg_read_header(&jpeg, TRUE);
    const uint64_t most = jpeg_has_multiple_scans(&jpeg) ? maxPixels : maxPixelsInFile;
    if (!isSane(jpeg.image_width, jpeg.image_height, most)) std::longjmp(errors.back, 1);
    if (!rows.shrinker) {
        rows.header = {int(jpeg.image_width), int(jpeg.image_height), 24, true};
        for (jpeg_saved_marker_ptr mark = jpeg.marker_list; mark && rows.header.orientation == 1; mark = mark->next)
            rows.header.orientation = orientationOf({reinterpret_cast<const char*>(mark->data), mark->data_length});
        jpeg_destroy_decompress(&jpeg);
        return true;
    }
    jpeg.out_color_space = JCS_RGB;
    jpeg_start_decompress(&jpeg);
    while (!rows.shrinker->isDone()) {
        unsigned char* row = rows.bytes.data();
        jpeg_read_scanlines(&jpeg, &row, 1);
        for (size_t x = 0; x < rows.pixels.size(); ++x, row += 3)
            rows.pixels[x] = pixelOf(row[0], row[1], row[2]);
        rows.shrinker->add(rows.pixels.data());
    }
    rows.isIncomplete = errors.isIncomplete;
    jpeg_destroy_decompress(&jpeg);
    return true;
}

// Finds the colours of an image with one bit per pixel.
void readTwoColors(png_structp png, png_infop info, Rows& rows)
{
    uint32_t colors[] = {pixelOf(0, 0, 0), pixelOf(255, 255, 255)};
    png_colorp palette = nullptr;
    png_bytep alphas = nullptr;
    png_color_16p transparent = nullptr;
    int count = 0, alphaCount = 0;
    png_get_PLTE(png, info, &palette, &count);
    png_get_tRNS(png, info, &alphas, &alphaCount, &transparent);
    for (int i = 0; i < std::min(count, 2); ++i) {
        const unsigned alpha = alphas && i < alphaCount ? alphas[i] : 255;
        if (alpha > 0 && alpha < 255) return;
        colors[i] = pixelOf(palette[i].red, palette[i].green, palette[i].blue, alpha);
    }
    if (!palette && transparent) colors[transparent->gray & 1] = 0;

    const auto lightness = [](uint32_t color) { return (color >> 16 & 0xFF) + (color >> 8 & 0xFF) + (color & 0xFF); };
    rows.inkIndex = colors[0] == 0 || (colors[1] != 0 && lightness(colors[1]) < lightness(colors[0])) ? 1 : 0;
    rows.header.ink = colors[rows.inkIndex];
    rows.header.paper = colors[1 - rows.inkIndex];
}

bool readPng(std::string_view file, Rows& rows)
{
    png_structp png = png_create_read_struct(
        PNG_LIBPNG_VER_STRING, nullptr, [](png_structp failed, png_const_charp) { png_longjmp(failed, 1); },
        [](png_structp, png_const_charp) {});
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    if (!info || setjmp(png_jmpbuf(png))) {
        png_destroy_read_struct(&png, &info, nullptr);
        return false;
    }
    png_set_read_fn(png, &file, [](png_structp reader, png_bytep to, size_t count) {
        if (!take(*static_cast<std::string_view*>(png_get_io_ptr(reader)), to, count)) png_error(reader, "too short");
    });
    png_read_info(png, info);
    const uint32_t width = png_get_image_width(png, info), height = png_get_image_height(png, info);
    rows.isInterlaced = png_get_interlace_type(png, info) != PNG_INTERLACE_NONE;
    if (!isSane(width, height, rows.isInterlaced ? maxPixels : maxPixelsInFile)) png_error(png, "too large");
    rows.header = {int(width), int(height), png_get_bit_depth(png, info) * png_get_channels(png, info)};
    rows.hasAlpha =
        (png_get_color_type(png, info) & PNG_COLOR_MASK_ALPHA) != 0 || png_get_valid(png, info, PNG_INFO_tRNS) != 0;
    if (rows.header.bitsPerPixel == 1) readTwoColors(png, info, rows);
    if (rows.header.hasTwoColors()) {
        png_set_packing(png); // one byte for each pixel
    } else {
        png_set_expand(png);
        png_set_scale_16(png);
        png_set_gray_to_rgb(png);
        png_set_filler(png, 0xFF, PNG_FILLER_AFTER);
    }
    png_read_update_info(png, info);
    while (rows.shrinker && !rows.shrinker->isDone()) {
        png_read_row(png, rows.bytes.data(), nullptr);
        const unsigned char* pixel = rows.bytes.data();
        if (rows.header.hasTwoColors())
            for (uint32_t& to : rows.pixels)
                to = *pixel++ == rows.inkIndex ? inked : 0;
        else
            for (size_t x = 0; x < rows.pixels.size(); ++x, pixel += 4)
                rows.pixels[x] = pixelOf(pixel[0], pixel[1], pixel[2], pixel[3]);
        rows.shrinker->add(rows.pixels.data());
    }
    png_destroy_read_struct(&png, &info, nullptr);
    return true;
}

bool read(const std::string& file, Rows& rows)
{
    if (file.starts_with("\x89PNG\r\n\x1A\n")) return readPng(file, rows);
    return file.starts_with("\xFF\xD8") && readJpeg(file, rows);
}

// For interlaced files, whose rows are not stored one after another: cairo decodes the whole image first.
bool readInterlacedPng(std::string_view file, Rows& rows)
{
    const auto read = [](void* from, unsigned char* to, unsigned count) {
        return take(*static_cast<std::string_view*>(from), to, count) ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_READ_ERROR;
    };
    const CairoPtr<cairo_surface_t> whole(cairo_image_surface_create_from_png_stream(read, &file));
    if (cairo_surface_status(whole.get())) return false;
    const unsigned char* row = cairo_image_surface_get_data(whole.get());
    for (; !rows.shrinker->isDone(); row += cairo_image_surface_get_stride(whole.get())) {
        std::memcpy(rows.pixels.data(), row, 4 * rows.pixels.size());
        if (rows.header.hasTwoColors())
            for (uint32_t& pixel : rows.pixels)
                pixel = pixel == rows.header.ink ? inked : 0;
        rows.shrinker->add(rows.pixels.data());
    }
    return true;
}

// Turns shares of ink into colours: 0 becomes the paper, 255 the ink, and what is between becomes a shade. Each byte of
// a pixel contains its share.
void colorize(cairo_surface_t* surface, const ImageHeader& header)
{
    uint32_t colors[256] = {};
    for (uint32_t share = 0; share < 256; ++share)
        for (int shift = 0; shift < 32; shift += 8) {
            const uint32_t ink = header.ink >> shift & 0xFF, paper = header.paper >> shift & 0xFF;
            colors[share] |= (ink * share + paper * (255 - share) + 127) / 255 << shift;
        }
    const int width = cairo_image_surface_get_width(surface), height = cairo_image_surface_get_height(surface);
    unsigned char* row = cairo_image_surface_get_data(surface);
    for (int y = 0; y < height; ++y, row += cairo_image_surface_get_stride(surface))
        for (uint32_t& pixel : std::span(reinterpret_cast<uint32_t*>(row), size_t(width)))
            pixel = colors[pixel & 0xFF];
}

// With inkOnly, the surface gets one bit per pixel, and null is returned unless the image has two colours.
CairoPtr<cairo_surface_t> readSurface(
    const std::string& file, const PixelArea& area, int width, int height, bool inkOnly, bool* isIncomplete)
{
    Rows rows;
    if (!read(file, rows) || area.left + area.width > rows.header.width || area.top + area.height > rows.header.height)
        return nullptr;
    if (inkOnly && !rows.header.hasTwoColors()) return nullptr; // the file may have changed since its header was read
    const cairo_format_t format = inkOnly ? CAIRO_FORMAT_A1 : rows.hasAlpha ? CAIRO_FORMAT_ARGB32 : CAIRO_FORMAT_RGB24;
    CairoPtr<cairo_surface_t> surface(cairo_image_surface_create(format, width, height));
    if (cairo_surface_status(surface.get())) return nullptr;
    Shrinker shrinker(area, surface.get());
    rows.shrinker = &shrinker;
    rows.resize();
    if (!(rows.isInterlaced ? readInterlacedPng(file, rows) : read(file, rows))) return nullptr;
    shrinker.finish();
    if (!inkOnly && rows.header.hasTwoColors()) colorize(surface.get(), rows.header);
    if (rows.isIncomplete && !isIncomplete) return nullptr;
    if (rows.isIncomplete) *isIncomplete = true;
    cairo_surface_mark_dirty(surface.get());
    return surface;
}

}

ImageHeader readHeader(const std::string& file)
{
    Rows rows;
    return read(file, rows) ? rows.header : ImageHeader();
}

CairoPtr<cairo_surface_t> readPixels(
    const std::string& file, const PixelArea& area, int width, int height, bool* isIncomplete)
{
    return readSurface(file, area, width, height, false, isIncomplete);
}

CairoPtr<cairo_surface_t> readInk(const std::string& file, const PixelArea& area, int width, int height)
{
    return readSurface(file, area, width, height, true, nullptr);
}

}
