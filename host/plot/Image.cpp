#include "host/plot/Image.h"
#include "host/api/Paths.h"
#include "host/plot/ErrorHandler.h"
#include "host/plot/ImageReader.h"
#include "host/plot/ImageWriter.h"
#include "host/runtime/Singleton.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <fstream>
#include <iterator>
#include <limits>
#include <list>
#include <map>

namespace host {
namespace {

constexpr size_t maxFileSize = 256 << 20;
constexpr size_t cacheSize = 128 << 20; // bytes of pixels

// Larger images are cropped to the page, because viewers need memory for the whole of an image. In millimetres.
constexpr double maxUncroppedSize = 1'000;

constexpr int plotQuality = 85; // the JPEG quality of photos that are scaled down

// Scaling an image down may give a larger file. Then the original is used, unless it has more than this many times the
// pixels that are wanted: it would be slow to show, however small the file is.
constexpr uint64_t maxPixelRatio = 4;

constexpr double maxSide = 32'767; // pixels of a cairo image, each way

// Cairo copies the file of a photo to a PDF. So only thumbnails need its pixels, and this many each way are enough.
constexpr double previewSide = 2'000;

// How many pixels of an image are shown at most. With two colours, each pixel takes one bit instead of 32.
uint64_t maxShown(const ImageHeader& header) { return maxPixels * (header.hasTwoColors() ? 32 : 1); }

// Whether an area has only two colours after it is scaled to this size. If it is scaled down a lot, it gets the shades
// between its colours, too, because thin lines would disappear without them. In PostScript, images with transparent
// paper never get shades, because cairo would turn everything around translucent pixels into an image.
bool keepsTwoColors(const ImageHeader& header, const PixelArea& area, int width, int height, bool isPostScript)
{
    constexpr int maxRatio = 4;
    const bool needsShades = area.width > maxRatio * width || area.height > maxRatio * height;
    const bool canHaveShades = !isPostScript || header.paper != 0;
    return header.hasTwoColors() && !(needsShades && canHaveShades);
}

std::string readFile(const std::filesystem::path& path)
{
    std::error_code ignored;
    if (!std::filesystem::is_regular_file(path, ignored) || std::filesystem::file_size(path, ignored) > maxFileSize)
        return {};
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

size_t bytesOf(cairo_surface_t* image)
{
    return image ? size_t(cairo_image_surface_get_stride(image)) * size_t(cairo_image_surface_get_height(image)) : 0;
}

// Returns whether cairo can copy this file to a PDF. It must be a JPEG without stray bytes between its segments, which
// libjpeg would skip. Of other files, cairo writes the pixels.
bool canBeCopied(std::string_view photo)
{
    constexpr uint8_t firstFrame = 0xC0, lastFrame = 0xCF, notFrames[] = {0xC4, 0xC8, 0xCC};
    for (size_t at = 2; at + 4 <= photo.size() && uint8_t(photo[at]) == 0xFF;) {
        const auto type = uint8_t(photo[at + 1]);
        if (type < firstFrame || type == 0xFF) return false;
        if (type <= lastFrame && std::ranges::find(notFrames, type) == std::end(notFrames)) return true;
        at += 2 + (size_t(uint8_t(photo[at + 2])) << 8 | uint8_t(photo[at + 3]));
    }
    return false;
}

// Maps the unit square of the pixels in the file to that of the upright image. The orientation is the Exif number.
PlaneMatrix upright(int orientation)
{
    static constexpr PlaneMatrix turns[] = {{1, 0, 0, 1, 0, 0}, {-1, 0, 0, 1, 1, 0}, {-1, 0, 0, -1, 1, 1},
        {1, 0, 0, -1, 0, 1}, {0, -1, -1, 0, 1, 1}, {0, -1, 1, 0, 0, 1}, {0, 1, 1, 0, 0, 0}, {0, 1, -1, 0, 1, 0}};
    return turns[orientation - 1];
}

// Fills the area of an image with the colour of its paper. This uses a mask, which covers the same pixels as the ink.
// Ghostscript fills every pixel that a rectangle touches, so the paper would hide the edge of the image beside it.
void fillPaper(cairo_t* cairo, cairo_surface_t* ink)
{
    // Some viewers round the size of a pixel to a few digits. With few pixels, the edges of the paper would be in the
    // wrong place. With more than 4,000, viewers would only become slower.
    constexpr int least = 100, most = 4'000;
    const int inkWidth = cairo_image_surface_get_width(ink), inkHeight = cairo_image_surface_get_height(ink);
    const int width = std::clamp(inkWidth, least, most), height = std::clamp(inkHeight, least, most);
    const CairoPtr<cairo_surface_t> mask(cairo_image_surface_create(CAIRO_FORMAT_A1, width, height));
    std::memset(cairo_image_surface_get_data(mask.get()), 0xFF, bytesOf(mask.get()));
    cairo_surface_mark_dirty(mask.get());
    // Each image has its own mask. Cairo would list a shared one several times among the resources of a PDF page, under
    // the same name.
    attach(mask.get(), CAIRO_MIME_TYPE_UNIQUE_ID, std::string(attached(ink, CAIRO_MIME_TYPE_UNIQUE_ID)) + ":paper");
    const CairoPtr<cairo_pattern_t> pattern(cairo_pattern_create_for_surface(mask.get()));
    cairo_matrix_t scale;
    cairo_matrix_init_scale(&scale, double(width) / inkWidth, double(height) / inkHeight);
    cairo_pattern_set_matrix(pattern.get(), &scale);
    cairo_pattern_set_filter(pattern.get(), CAIRO_FILTER_NEAREST);
    cairo_mask(cairo, pattern.get());
}

// Draws an image with two colours. As a mask, cairo stores it with one bit per pixel.
void paintTwoColors(cairo_t* cairo, cairo_surface_t* pixels, const ImageHeader& header, double opacity)
{
    const auto use = [cairo](uint32_t color) {
        const auto part = [color](int shift) { return (color >> shift & 0xFF) / 255.0; };
        cairo_set_source_rgb(cairo, part(16), part(8), part(0));
    };
    if (opacity < 1) { // draw both colours in a group, so that the paper is not visible through the ink
        cairo_rectangle(cairo, 0, 0, cairo_image_surface_get_width(pixels), cairo_image_surface_get_height(pixels));
        cairo_clip(cairo);
        cairo_push_group(cairo);
    }
    if (header.paper != 0) {
        use(header.paper);
        fillPaper(cairo, pixels);
    }
    use(header.ink);
    cairo_mask_surface(cairo, pixels, 0, 0);
    if (opacity < 1) {
        cairo_pop_group_to_source(cairo);
        cairo_paint_with_alpha(cairo, opacity);
    }
}

// Draws the pixels into the unit square, after transforming it by the matrix. The header is that of their file.
void paint(cairo_t* cairo, cairo_surface_t* pixels, const ImageHeader& header, const PlaneMatrix& m, double opacity)
{
    const cairo_matrix_t place{m.xx, m.yx, m.xy, m.yy, m.x0, m.y0};
    cairo_transform(cairo, &place);
    cairo_translate(cairo, 0, 1);
    cairo_scale(cairo, 1.0 / cairo_image_surface_get_width(pixels), -1.0 / cairo_image_surface_get_height(pixels));
    if (cairo_image_surface_get_format(pixels) == CAIRO_FORMAT_A1) {
        paintTwoColors(cairo, pixels, header, opacity);
        return;
    }
    cairo_set_source_surface(cairo, pixels, 0, 0);
    cairo_paint_with_alpha(cairo, opacity);
}

// Turns a photo upright.
CairoPtr<cairo_surface_t> turned(CairoPtr<cairo_surface_t> photo, const ImageHeader& header)
{
    if (!photo || header.orientation == 1) return photo;
    const PlaneMatrix turn = upright(header.orientation);
    int width = cairo_image_surface_get_width(photo.get()), height = cairo_image_surface_get_height(photo.get());
    if (turn.xx == 0) std::swap(width, height);
    CairoPtr<cairo_surface_t> whole(cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height));
    const CairoPtr<cairo_t> cairo(cairo_create(whole.get()));
    cairo_translate(cairo.get(), 0, height);
    cairo_scale(cairo.get(), width, -height);
    paint(cairo.get(), photo.get(), header, turn, 1);
    return cairo_status(cairo.get()) ? nullptr : std::move(whole);
}

// The part of an image that lies within a rectangle of the page.
PixelArea seenPart(const PixelArea& all, const PlaneMatrix& m, const DisplayList::Rectangle& seen)
{
    const double determinant = m.determinant();
    DisplayList::Rectangle part = emptyBox;
    for (const double right : {seen.left - m.x0, seen.right - m.x0})
        for (const double up : {seen.bottom - m.y0, seen.top - m.y0})
            part.reach((m.yy * right - m.xy * up) / determinant, (m.xx * up - m.yx * right) / determinant);
    const auto pixels = [](double place, int count) { return std::clamp(place, 0.0, 1.0) * count; };
    const int left = int(pixels(part.left, all.width)), top = int(pixels(1 - part.top, all.height));
    return {left, top, int(std::ceil(pixels(part.right, all.width))) - left,
        int(std::ceil(pixels(1 - part.bottom, all.height))) - top};
}

// A cache for the images that were shown last, because a sheet may show the same ones many times, and so may the next
// sheets.
class ImageCache {
public:
    std::function<bool()> isCancelled;

    const ImageHeader& header(ZqText path)
    {
        const auto [found, isNew] = headers_.try_emplace(ZqString(path));
        if (isNew) found->second = readHeader(readFile(zqNativePath(path)));
        return found->second;
    }

    // Returns an area of the image, scaled to this width and height. Subtracts what had to be read from toRead, which
    // is in pixels. Returns null if the file cannot be read, or if toRead is too small.
    cairo_surface_t* pixels(
        ZqText path, const PixelArea& area, int width, int height, bool isPostScript, uint64_t& toRead)
    {
        const auto known = std::ranges::find_if(kept_, [&](const Kept& kept) {
            return kept.path == path && kept.area == area && kept.width == width && kept.height == height &&
                kept.isForPostScript == isPostScript;
        });
        if (known != kept_.end()) {
            kept_.splice(kept_.begin(), kept_, known);
            return kept_.front().pixels.get();
        }
        const uint64_t passed = uint64_t(header(path).width) * uint64_t(area.top + area.height);
        if (passed > toRead) return nullptr;
        toRead -= passed;
        const int bitsPerPixel = keepsTwoColors(header(path), area, width, height, isPostScript) ? 1 : 32;
        size_t bytes = size_t(width) * size_t(height) * bitsPerPixel / 8;
        for (auto kept = kept_.begin(); kept != kept_.end();) { // makes room before the image is read
            bytes += bytesOf(kept->pixels.get());
            kept = bytes > cacheSize ? kept_.erase(kept) : std::next(kept);
        }
        kept_.push_front(
            {ZqString(path), area, width, height, isPostScript, read(path, area, width, height, isPostScript)});
        return kept_.front().pixels.get();
    }

private:
    struct Kept {
        ZqString path;
        PixelArea area;
        int width, height;
        bool isForPostScript;
        CairoPtr<cairo_surface_t> pixels;
    };

    CairoPtr<cairo_surface_t> read(ZqText path, const PixelArea& area, int width, int height, bool isPostScript)
    {
        ImageHeader& header = headers_.at(ZqString(path));
        const PixelArea all{0, 0, header.width, header.height};
        const bool hasTwoColors = keepsTwoColors(header, area, width, height, isPostScript);
        std::string file = readFile(zqNativePath(path));
        const auto decode = [&](const PixelArea& part, int newWidth, int newHeight) {
            if (hasTwoColors) return readInk(file, part, newWidth, newHeight);
            const bool isUnchanged = newWidth == header.width && newHeight == header.height;
            const double portion = previewSide / std::max(newWidth, newHeight);
            if (portion < 1 && isUnchanged && !isPostScript && !header.isIncomplete && canBeCopied(file)) {
                CairoPtr<cairo_surface_t> preview = readPixels(file, part, std::max(int(newWidth * portion), 1),
                    std::max(int(newHeight * portion), 1), &header.isIncomplete);
                if (!header.isIncomplete) return preview;
            }
            return readPixels(file, part, newWidth, newHeight, &header.isIncomplete);
        };
        CairoPtr<cairo_surface_t> pixels = decode(area, width, height);
        if (!pixels) return nullptr;
        // An incomplete file is written anew, because viewers differ in what they show of it.
        if (header.isIncomplete || width < header.width || height < header.height) {
            const bool isBlackAndWhite = header.paper == 0xFFFFFFFF && header.ink == 0xFF000000;
            std::string encoded = header.isPhoto ? jpegFile(pixels.get(), plotQuality)
                : hasTwoColors                   ? twoColorPng(pixels.get(), header.paper, header.ink)
                : isBlackAndWhite                ? greyPng(pixels.get())
                                                 : pngFile(pixels.get());
            if (encoded.empty()) return nullptr;
            const uint64_t most = std::min(maxShown(header), maxPixelRatio * uint64_t(width) * uint64_t(height));
            const bool usesOriginal = !header.isIncomplete && area == all && encoded.size() >= file.size() &&
                uint64_t(all.width) * uint64_t(all.height) <= most;
            if (CairoPtr<cairo_surface_t> whole = usesOriginal ? decode(all, all.width, all.height) : nullptr) {
                pixels = std::move(whole);
                width = all.width; // all sizes for which the original is used share one id
                height = all.height;
            } else {
                file = std::move(encoded);
            }
        }
        // Some cameras leave out the end marker of a JPEG, and some viewers do not show such a photo.
        constexpr std::string_view endMarker = "\xFF\xD9";
        if (header.isPhoto && !file.ends_with(endMarker)) file += endMarker;
        attach(pixels.get(), header.isPhoto ? CAIRO_MIME_TYPE_JPEG : CAIRO_MIME_TYPE_PNG, std::move(file));

        // By this id, cairo recognises the image, and stores it only once for all pages of a PDF.
        std::string id = QVXCore::toUtf8(path);
        for (const int number : {area.left, area.top, area.width, area.height, width, height})
            id += ':' + std::to_string(number);
        attach(pixels.get(), CAIRO_MIME_TYPE_UNIQUE_ID, id);
        return pixels;
    }

    std::map<ZqString, ImageHeader> headers_;
    std::list<Kept> kept_;
};

}

void attach(cairo_surface_t* image, const char* type, std::string bytes)
{
    auto* const kept = new std::string(std::move(bytes));
    const auto release = [](void* data) { delete static_cast<std::string*>(data); };
    const auto* const data = reinterpret_cast<const unsigned char*>(kept->data());
    if (cairo_surface_set_mime_data(image, type, data, kept->size(), release, kept)) release(kept);
}

std::string_view attached(cairo_surface_t* image, const char* type)
{
    const unsigned char* data = nullptr;
    unsigned long size = 0;
    cairo_surface_get_mime_data(image, type, &data, &size);
    return {reinterpret_cast<const char*>(data), size};
}

Picture readPicture(const std::filesystem::path& path)
{
    const std::string file = readFile(path);
    const ImageHeader header = readHeader(file);
    if (header.width == 0 || uint64_t(header.width) * uint64_t(header.height) > maxPixels) return {};
    CairoPtr<cairo_surface_t> pixels =
        readPixels(file, {0, 0, header.width, header.height}, header.width, header.height);
    return {turned(std::move(pixels), header), header.bitsPerPixel};
}

void forgetImages() { singleton<ImageCache>() = {}; }
void stopDrawingWhen(std::function<bool()> isCancelled)
{
    singleton<ImageCache>().isCancelled = std::move(isCancelled);
}

bool isCropped(const PlaneMatrix& m)
{
    return std::max(std::hypot(m.xx, m.yx), std::hypot(m.xy, m.yy)) > maxUncroppedSize;
}

bool Images::isCancelled() const
{
    const auto& poll = singleton<ImageCache>().isCancelled;
    return poll && poll();
}

ShownImage Images::load(const DisplayList::Image& image, int clip)
{
    if (isCancelled()) return {};
    const ImageHeader& header = singleton<ImageCache>().header(image.path);
    if (header.width == 0) {
        warnMissing(Missing::image, image.path);
        return {};
    }
    const PlaneMatrix turned = upright(header.orientation), m = image.matrix * turned;
    const double width = std::hypot(m.xx, m.yx), height = std::hypot(m.xy, m.yy);
    PixelArea area{0, 0, header.width, header.height};
    if (isCropped(m)) {
        const DisplayList::Rectangle paper{0, 0, page_.width, page_.height};
        area = seenPart(area, m, clip < 0 ? paper : intersection(paper, page_.clips[size_t(clip)]));
        if (area.width <= 0 || area.height <= 0) return {};
    }
    const double right = double(area.width) / header.width, up = double(area.height) / header.height;
    const PlaneMatrix part{
        right, 0, 0, up, double(area.left) / header.width, 1 - double(area.top) / header.height - up};

    const int limit = header.hasTwoColors() ? page_.monochromeLimit : page_.rasterLimit;
    const double perMillimetre = limit > 0 ? limit / 25.4 : std::numeric_limits<double>::max();
    const double across = std::clamp(std::ceil(width * right * perMillimetre), 1.0, double(area.width));
    const double down = std::clamp(std::ceil(height * up * perMillimetre), 1.0, double(area.height));
    const double portion =
        std::min({std::sqrt(double(maxShown(header)) / (across * down)), maxSide / across, maxSide / down, 1.0});
    cairo_surface_t* const pixels = singleton<ImageCache>().pixels(
        image.path, area, std::max(int(across * portion), 1), std::max(int(down * portion), 1), isPostScript_, toRead_);
    if (!pixels)
        warnMissing(Missing::image, image.path);
    else if (header.isIncomplete)
        warnMissing(Missing::partOfImage, image.path);
    else if (limit == 0 && portion < 1)
        warnMissing(Missing::resolution, image.path);
    return {pixels, turned * part};
}

void Images::draw(cairo_t* cairo, const DisplayList::Image& image, int clip, double opacity)
{
    const auto [pixels, place] = load(image, clip);
    if (pixels) paint(cairo, pixels, singleton<ImageCache>().header(image.path), place, opacity);
}

}
