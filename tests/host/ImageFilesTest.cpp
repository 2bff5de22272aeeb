#include "Damage.h"
#include "DrawnPage.h"
#include "host/api/Images.h"
#include "host/plot/ImageReader.h"
#include "host/plot/ImageWriter.h"
#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

#include <bit>
#include <functional>
#include <numeric>

namespace {

// A square PNG with one bit per pixel.
std::string scan(int size, const std::function<bool(int x, int y)>& hasInk)
{
    const host::CairoPtr<cairo_surface_t> ink(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, size, size));
    const host::CairoPtr<cairo_surface_t> image(cairo_image_surface_create(CAIRO_FORMAT_A1, size, size));
    auto* const pixels = reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(ink.get()));
    for (int i = 0; i < size * size; ++i)
        pixels[i] = hasInk(i % size, i / size) ? 0xFF000000 : 0;
    cairo_surface_mark_dirty(ink.get());
    const host::CairoPtr<cairo_t> cairo(cairo_create(image.get()));
    cairo_set_source_surface(cairo.get(), ink.get(), 0, 0);
    cairo_paint(cairo.get());
    return host::twoColorPng(image.get(), 0xFFFFFFFF, 0xFF000000);
}

int inkedPixels(const host::CairoPtr<cairo_surface_t>& scan)
{
    const unsigned char* const bytes = cairo_image_surface_get_data(scan.get());
    const int count = cairo_image_surface_get_stride(scan.get()) * cairo_image_surface_get_height(scan.get());
    return std::accumulate(bytes, bytes + count, 0, [](int sum, uint8_t byte) { return sum + std::popcount(byte); });
}

}

TEST(ImageFiles, areConvertedBetweenFormats)
{
    const TempFolder folder;
    const auto path = [&](const char* name) { return QVXCore::toUtf16(folder / name); };
    const auto draw = [&](const char* name, cairo_format_t format) {
        const host::CairoPtr<cairo_surface_t> image(cairo_image_surface_create(format, 40, 20));
        const host::CairoPtr<cairo_t> cairo(cairo_create(image.get()));
        cairo_set_source_rgba(cairo.get(), 1, 0, 0, 0.5);
        cairo_paint(cairo.get());
        cairo_surface_write_to_png(image.get(), (folder / name).c_str());
    };
    draw("clear.png", CAIRO_FORMAT_ARGB32);
    draw("mask.png", CAIRO_FORMAT_A8);
    writeFile(folder / "half.png", readFile(folder / "clear.png").substr(0, 60));
    writeFile(folder / "text.png", "no image");

    const struct {
        const char *from, *to;
        ZqImageFormat format;
        int bits; // per pixel of the source; 0: it cannot be converted
    } cases[] = {
        {"clear.png", "photo", zqJpeg, 32},
        {"photo", "copy.png", zqPng, 24},
        {"photo", "photo", zqJpeg, 24},
        {"mask.png", "mask", zqPng, 8},
        {"half.png", "half", zqPng, 0},
        {"text.png", "text", zqPng, 0},
        {"missing", "missing2", zqPng, 0},
        {"copy.png", "no/folder", zqPng, 0},
    };
    for (const auto& [from, to, format, bits] : cases) {
        SCOPED_TRACE(testing::Message() << from << " to " << to);
        const auto info = zqConvertImage(path(from), path(to), format);
        ASSERT_EQ(info.has_value(), bits > 0);
        EXPECT_EQ(std::filesystem::exists(folder / to), bits > 0);
        if (!info) continue;
        EXPECT_EQ(info->bitsPerPixel, bits);
        const auto written = zqReadImage(path(to));
        ASSERT_TRUE(written);
        EXPECT_EQ(written->width, 40);
        EXPECT_EQ(written->height, 20);
        EXPECT_EQ(readFile(folder / to)[0], format == zqJpeg ? '\xFF' : '\x89');
    }
}

TEST(ImageFiles, truncatedImagesAreRejectedByDefault)
{
    const host::CairoPtr<cairo_surface_t> image(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 400, 200));
    const std::string photo = host::jpegFile(image.get());
    const auto read = [](const std::string& file) { return host::readPixels(file, {0, 0, 400, 200}, 7, 5) != nullptr; };
    EXPECT_TRUE(read(photo.substr(0, photo.size() - 2))); // some cameras omit the end marker
    EXPECT_FALSE(read(photo.substr(0, photo.size() - 50)));
}

TEST(ImageFiles, ditheredImagesKeepTheirGreyWhenScaledDown)
{
    for (const int tenths : {1, 4, 6, 9}) {
        const std::string file = scan(800, [tenths](int x, int y) { return (x * 3 + y) % 10 < tenths; });
        for (const int size : {530, 400, 200, 130}) {
            const auto smaller = host::readInk(file, {0, 0, 800, 800}, size, size);
            EXPECT_NEAR(double(inkedPixels(smaller)) / (size * size), tenths / 10.0, 0.05) << size;
        }
    }
}

TEST(ImageFiles, thinLinesStayWholeWhenScaledDownInScansAndNegatives)
{
    for (const bool isNegative : {false, true})
        for (const int margin : {0, 240}) { // with a broad margin, most of the image has the colour of the lines
            const std::string file = scan(400, [=](int x, int) { return (x < margin || x % 40 == 20) != isNegative; });
            const auto smaller = host::readInk(file, {0, 0, 400, 400}, 200, 200);
            const int shown = (margin / 2 + (400 - margin) / 40) * 200;
            EXPECT_EQ(inkedPixels(smaller), isNegative ? 200 * 200 - shown : shown);
        }
}

// A damaged image is either rejected or read. Neither may crash the host.
TEST(ImageFiles, damagedImagesAreReadOrRejected)
{
    const host::CairoPtr<cairo_surface_t> image(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 40, 20));
    const std::string files[] = {withOrientation(6, host::jpegFile(image.get())), host::pngFile(image.get()),
        scan(40, [](int x, int y) { return x == y; })};
    Damage damage;
    for (const std::string& file : files) {
        int read = 0;
        for (int i = 0; i < 2000; ++i) {
            const std::string damaged = damage(file);
            const host::ImageHeader header = host::readHeader(damaged);
            if (header.width == 0 || header.width > 10'000 || header.height > 10'000) continue;
            ASSERT_TRUE(header.orientation >= 1 && header.orientation <= 8);
            const host::PixelArea all{0, 0, header.width, header.height};
            const auto pixels =
                header.hasTwoColors() ? host::readInk(damaged, all, 7, 5) : host::readPixels(damaged, all, 7, 5);
            read += pixels != nullptr;
        }
        EXPECT_GT(read, 0);
    }
}
