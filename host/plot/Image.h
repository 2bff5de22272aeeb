// Reads PNG and JPEG files, and draws them on pages.
#pragma once

#include "host/plot/Cairo.h"
#include "host/plot/DisplayList.h"

#include <filesystem>
#include <functional>
#include <string>

namespace host {

struct Picture {
    CairoPtr<cairo_surface_t> surface; // null when the file is no image, or damaged
    int bitsPerPixel = 0;
};
Picture readPicture(const std::filesystem::path& path);

void forgetImages(); // clears the cache of images that were shown

// Pages are left unfinished as soon as isCancelled returns true. This applies until forgetImages() is called.
void stopDrawingWhen(std::function<bool()> isCancelled);

// Whether an image with this matrix is so large that a page contains only the visible part of it.
bool isCropped(const PlaneMatrix& m);

// An image as a page shows it: scaled down to the resolution of the page, and cropped to the page if it is very large.
struct ShownImage {
    cairo_surface_t* pixels = nullptr; // valid until the next image is loaded; null if the file cannot be read
    PlaneMatrix place;                 // where the pixels are in the unit square of the whole image
};

class Images {
public:
    // For PostScript, photos keep all their pixels, and scans get no translucent ones: cairo turns everything around
    // translucent items into an image there.
    explicit Images(const DisplayList& page, bool isPostScript = false) : page_(page), isPostScript_(isPostScript) {}

    bool isCancelled() const; // see stopDrawingWhen

    // Warns if an image cannot be read. The returned pixels have a unique id and their PNG or JPEG file attached, which
    // may have more pixels.
    ShownImage load(const DisplayList::Image& image, int clip);

    // Draws the image into the unit square. The caller must have applied the image's matrix.
    void draw(cairo_t* cairo, const DisplayList::Image& image, int clip, double opacity);

private:
    const DisplayList& page_;
    const bool isPostScript_;

    // How many pixels of image files may still be read for the page: enough for ten of the largest images. An image
    // that is shown in several sizes counts for each of them.
    uint64_t toRead_ = 10'000'000'000;
};

// Attaches data to a cairo image, and returns it, by MIME type.
void attach(cairo_surface_t* image, const char* type, std::string bytes);
std::string_view attached(cairo_surface_t* image, const char* type);

}
