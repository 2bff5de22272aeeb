#include "host/plot/Image.h"
#include "host/api/Paths.h"
#include "host/plot/ErrorHandler.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <memory>
#include <vector>

#include <jpeglib.h>

#include <csetjmp>

namespace host {
namespace {

constexpr size_t longestFile = 256 << 20;
constexpr uint64_t mostDots = 100'000'000;

bool isSane(uint64_t width, uint64_t height) { return width > 0 && height > 0 && width * height <= mostDots; }

Picture readPng(const std::string& file)
{
    const auto number = [&file](size_t at) {
        uint32_t value = 0;
        for (size_t i = at; i < at + 4; ++i)
            value = value << 8 | uint8_t(file[i]);
        return value;
    };
    constexpr size_t headerSize = 33;
    if (file.size() < headerSize || !isSane(number(16), number(20))) return {};

    std::string_view rest = file;
    const auto read = [](void* from, unsigned char* to, unsigned count) {
        auto& source = *static_cast<std::string_view*>(from);
        if (count > source.size()) return CAIRO_STATUS_READ_ERROR;
        std::memcpy(to, source.data(), count);
        source.remove_prefix(count);
        return CAIRO_STATUS_SUCCESS;
    };
    CairoPtr<cairo_surface_t> surface(cairo_image_surface_create_from_png_stream(read, &rest));
    if (cairo_surface_status(surface.get())) return {};
    constexpr int samples[] = {1, 0, 3, 1, 2, 0, 4}; // of a pixel, by the type of its colour
    return {std::move(surface), file[24] * samples[uint8_t(file[25])]};
}

// Tells more about an image than its dots.
void attach(cairo_surface_t* image, const char* type, std::string bytes)
{
    auto* const kept = new std::string(std::move(bytes));
    const auto release = [](void* data) { delete static_cast<std::string*>(data); };
    const auto* const data = reinterpret_cast<const unsigned char*>(kept->data());
    if (cairo_surface_set_mime_data(image, type, data, kept->size(), release, kept)) release(kept);
}

// The library reports errors by a jump, so nothing with a destructor may live in a function that uses it.
struct JpegErrors : jpeg_error_mgr {
    std::jmp_buf back;

    JpegErrors()
    {
        jpeg_std_error(this);
        output_message = [](j_common_ptr) {};
        error_exit = [](j_common_ptr failed) { std::longjmp(static_cast<JpegErrors*>(failed->err)->back, 1); };
    }
};

bool decodeJpeg(const std::string& file, cairo_surface_t*& surface)
{
    jpeg_decompress_struct jpeg;
    JpegErrors errors;
    jpeg.err = &errors;
    if (setjmp(errors.back)) {
        jpeg_destroy_decompress(&jpeg);
        return false;
    }
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(file.data()), file.size());
    jpeg_read_header(&jpeg, TRUE);
    if (!isSane(jpeg.image_width, jpeg.image_height)) std::longjmp(errors.back, 1);
    jpeg.out_color_space = JCS_RGB;
    jpeg_start_decompress(&jpeg);

    surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, int(jpeg.output_width), int(jpeg.output_height));
    if (cairo_surface_status(surface)) std::longjmp(errors.back, 1);
    unsigned char* row = cairo_image_surface_get_data(surface);
    for (; jpeg.output_scanline < jpeg.output_height; row += cairo_image_surface_get_stride(surface)) {
        jpeg_read_scanlines(&jpeg, &row, 1);
        // Three bytes a dot become one number, from the end on, since both share the row.
        for (size_t x = jpeg.output_width; x-- > 0;) {
            const unsigned char* const dot = row + 3 * x;
            const uint32_t value = uint32_t(dot[0]) << 16 | uint32_t(dot[1]) << 8 | dot[2];
            std::memcpy(row + 4 * x, &value, sizeof value);
        }
    }
    cairo_surface_mark_dirty(surface);
    jpeg_finish_decompress(&jpeg);
    jpeg_destroy_decompress(&jpeg);
    return true;
}

Picture readJpeg(std::string file)
{
    cairo_surface_t* surface = nullptr;
    const bool whole = decodeJpeg(file, surface);
    Picture picture{CairoPtr<cairo_surface_t>(surface), 24};
    if (!whole) return {};

    attach(surface, CAIRO_MIME_TYPE_JPEG, std::move(file)); // a PDF takes it as it is
    return picture;
}

bool encodeJpeg(cairo_surface_t* image, unsigned char* row, std::FILE* to)
{
    jpeg_compress_struct jpeg;
    JpegErrors errors;
    jpeg.err = &errors;
    if (setjmp(errors.back)) {
        jpeg_destroy_compress(&jpeg);
        return false;
    }
    jpeg_create_compress(&jpeg);
    jpeg_stdio_dest(&jpeg, to);
    jpeg.image_width = JDIMENSION(cairo_image_surface_get_width(image));
    jpeg.image_height = JDIMENSION(cairo_image_surface_get_height(image));
    jpeg.input_components = 3;
    jpeg.in_color_space = JCS_RGB;
    jpeg_set_defaults(&jpeg);
    jpeg_start_compress(&jpeg, TRUE);
    const unsigned char* dots = cairo_image_surface_get_data(image);
    for (; jpeg.next_scanline < jpeg.image_height; dots += cairo_image_surface_get_stride(image)) {
        for (size_t x = 0; x < jpeg.image_width; ++x) {
            uint32_t value;
            std::memcpy(&value, dots + 4 * x, sizeof value);
            for (int i = 0; i < 3; ++i)
                row[3 * x + i] = uint8_t(value >> (16 - 8 * i));
        }
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    return true;
}

// No finer than so many dots in either direction.
void shrink(CairoPtr<cairo_surface_t>& surface, double width, double height)
{
    const double oldWidth = cairo_image_surface_get_width(surface.get());
    const double oldHeight = cairo_image_surface_get_height(surface.get());
    const double newWidth = std::clamp(std::ceil(width), 1.0, oldWidth);
    const double newHeight = std::clamp(std::ceil(height), 1.0, oldHeight);
    if (newWidth == oldWidth && newHeight == oldHeight) return;

    CairoPtr<cairo_surface_t> smaller(
        cairo_image_surface_create(cairo_image_surface_get_format(surface.get()), int(newWidth), int(newHeight)));
    const CairoPtr<cairo_t> cairo(cairo_create(smaller.get()));
    cairo_scale(cairo.get(), newWidth / oldWidth, newHeight / oldHeight);
    cairo_set_source_surface(cairo.get(), surface.get(), 0, 0);
    cairo_pattern_set_extend(cairo_get_source(cairo.get()), CAIRO_EXTEND_PAD);
    cairo_paint(cairo.get());
    surface = std::move(smaller);
}

}

Picture readPicture(const std::filesystem::path& path)
{
    std::error_code none;
    if (!std::filesystem::is_regular_file(path, none) || std::filesystem::file_size(path, none) > longestFile)
        return {};
    std::ifstream in(path, std::ios::binary);
    std::string file{std::istreambuf_iterator<char>(in), {}};
    if (file.starts_with("\x89PNG\r\n\x1A\n")) return readPng(file);
    if (file.starts_with("\xFF\xD8")) return readJpeg(std::move(file));
    return {};
}

std::string pngFile(cairo_surface_t* image)
{
    std::string bytes;
    const auto write = [](void* to, const unsigned char* data, unsigned count) {
        static_cast<std::string*>(to)->append(reinterpret_cast<const char*>(data), count);
        return CAIRO_STATUS_SUCCESS;
    };
    const cairo_status_t status = cairo_surface_write_to_png_stream(image, write, &bytes);
    return status == CAIRO_STATUS_SUCCESS ? bytes : std::string();
}

std::string jpegFile(cairo_surface_t* image)
{
    const int width = cairo_image_surface_get_width(image), height = cairo_image_surface_get_height(image);
    const CairoPtr<cairo_surface_t> opaque(cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height));
    const CairoPtr<cairo_t> cairo(cairo_create(opaque.get()));
    cairo_set_source_surface(cairo.get(), image, 0, 0);
    cairo_paint(cairo.get());
    char* bytes = nullptr;
    size_t size = 0;
    std::FILE* const file = cairo_status(cairo.get()) ? nullptr : open_memstream(&bytes, &size);
    if (!file) return {};
    std::vector<unsigned char> row(3 * size_t(width));
    const bool done = encodeJpeg(opaque.get(), row.data(), file);
    const bool whole = std::fclose(file) == 0 && done;
    const std::unique_ptr<char, decltype(&std::free)> owned(bytes, std::free);
    return whole ? std::string(bytes, size) : std::string();
}

cairo_surface_t* Images::load(ZqText path, double width, double height)
{
    constexpr double same = 1e-6; // millimetres
    if (path == path_ && std::abs(width - width_) < same && std::abs(height - height_) < same) {
        if (!image_) warnOf(Lack::image, path); // perhaps on another sheet
        return image_.get();
    }
    path_ = path;
    width_ = width;
    height_ = height;
    image_.reset(); // before there is another one
    Picture picture = readPicture(zqNativePath(path));
    if (!picture.surface) {
        warnOf(Lack::image, path);
        return nullptr;
    }
    const int limit = picture.bitsPerPixel == 1 ? page_.monochromeLimit : page_.rasterLimit;
    if (limit > 0) shrink(picture.surface, width / 25.4 * limit, height / 25.4 * limit);
    image_ = std::move(picture.surface);

    // By this name a PDF knows it again, and keeps it once for all pages.
    attach(image_.get(), CAIRO_MIME_TYPE_UNIQUE_ID,
        QVXCore::toUtf8(path) + ':' + std::to_string(cairo_image_surface_get_width(image_.get())) + ':' +
            std::to_string(cairo_image_surface_get_height(image_.get())));
    return image_.get();
}

void Images::draw(cairo_t* cairo, ZqText path, double width, double height, double opacity)
{
    if (!load(path, width, height)) return;
    cairo_translate(cairo, 0, 1);
    cairo_scale(
        cairo, 1.0 / cairo_image_surface_get_width(image_.get()), -1.0 / cairo_image_surface_get_height(image_.get()));
    cairo_set_source_surface(cairo, image_.get(), 0, 0);
    cairo_paint_with_alpha(cairo, opacity);
}

}
