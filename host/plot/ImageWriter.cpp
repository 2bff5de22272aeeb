#include "host/plot/ImageWriter.h"
#include "host/plot/Jpeg.h"

#include <bit>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <vector>

#include <png.h>

namespace host {
namespace {

bool encodeJpeg(cairo_surface_t* image, unsigned char* row, int quality, std::FILE* to)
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
    jpeg_set_quality(&jpeg, quality, TRUE);
    jpeg_start_compress(&jpeg, TRUE);
    const unsigned char* pixels = cairo_image_surface_get_data(image);
    for (; jpeg.next_scanline < jpeg.image_height; pixels += cairo_image_surface_get_stride(image)) {
        for (size_t x = 0; x < jpeg.image_width; ++x) {
            uint32_t value;
            std::memcpy(&value, pixels + 4 * x, sizeof value);
            for (int i = 0; i < 3; ++i)
                row[3 * x + i] = uint8_t(value >> (16 - 8 * i));
        }
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    return true;
}

bool encodeTwoColors(cairo_surface_t* image, const uint32_t (&colors)[2], std::string& to)
{
    png_structp png = png_create_write_struct(
        PNG_LIBPNG_VER_STRING, nullptr, [](png_structp failed, png_const_charp) { png_longjmp(failed, 1); },
        [](png_structp, png_const_charp) {});
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    if (!info || setjmp(png_jmpbuf(png))) {
        png_destroy_write_struct(&png, &info);
        return false;
    }
    png_set_write_fn(
        png, &to,
        [](png_structp writer, png_bytep bytes, size_t count) {
            static_cast<std::string*>(png_get_io_ptr(writer))->append(reinterpret_cast<const char*>(bytes), count);
        },
        nullptr);
    const int height = cairo_image_surface_get_height(image);
    png_set_IHDR(png, info, png_uint_32(cairo_image_surface_get_width(image)), png_uint_32(height), 1,
        PNG_COLOR_TYPE_PALETTE, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_color palette[2];
    png_byte alphas[2];
    for (int i = 0; i < 2; ++i) {
        palette[i] = {png_byte(colors[i] >> 16), png_byte(colors[i] >> 8), png_byte(colors[i])};
        alphas[i] = png_byte(colors[i] >> 24);
    }
    png_set_PLTE(png, info, palette, 2);
    if ((alphas[0] & alphas[1]) != 0xFF) png_set_tRNS(png, info, alphas, 2, nullptr);
    png_write_info(png, info);
    if (std::endian::native == std::endian::little)
        png_set_packswap(png); // cairo has the first pixel in the lowest bit
    const unsigned char* row = cairo_image_surface_get_data(image);
    for (int y = 0; y < height; ++y, row += cairo_image_surface_get_stride(image))
        png_write_row(png, row);
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    return true;
}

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

std::string greyPng(cairo_surface_t* image)
{
    const int width = cairo_image_surface_get_width(image), height = cairo_image_surface_get_height(image);
    const CairoPtr<cairo_surface_t> grey(cairo_image_surface_create(CAIRO_FORMAT_A8, width, height));
    if (cairo_surface_status(grey.get())) return {};
    const unsigned char* from = cairo_image_surface_get_data(image);
    unsigned char* to = cairo_image_surface_get_data(grey.get());
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            to[x] = from[4 * x + 1]; // red or green, depending on the processor
        from += cairo_image_surface_get_stride(image);
        to += cairo_image_surface_get_stride(grey.get());
    }
    cairo_surface_mark_dirty(grey.get());
    return pngFile(grey.get());
}

std::string twoColorPng(cairo_surface_t* image, uint32_t paper, uint32_t ink)
{
    std::string file;
    return encodeTwoColors(image, {paper, ink}, file) ? file : std::string();
}

std::string jpegFile(cairo_surface_t* image, int quality)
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
    const bool done = encodeJpeg(opaque.get(), row.data(), quality, file);
    const bool whole = std::fclose(file) == 0 && done;
    const std::unique_ptr<char, decltype(&std::free)> owned(bytes, std::free);
    return whole && bytes ? std::string(bytes, size) : std::string();
}

}
