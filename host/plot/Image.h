// Shows image files: PNG and JPEG.
#pragma once

#include "host/plot/Cairo.h"
#include "host/plot/DisplayList.h"

#include <filesystem>
#include <string>

namespace host {

struct Picture {
    CairoPtr<cairo_surface_t> surface; // null when the file is no image, or damaged
    int bitsPerPixel = 0;
};
Picture readPicture(const std::filesystem::path& path);

// Empty when it cannot be done.
std::string pngFile(cairo_surface_t* image);
std::string jpegFile(cairo_surface_t* image); // where it is transparent, black shows

class Images {
public:
    explicit Images(const DisplayList& page) : page_(page) {}

    // Fills the square from (0, 0) to (1, 1), which is so many millimetres wide and high on paper. What cannot be read
    // as an image leaves it empty.
    void draw(cairo_t* cairo, ZqText path, double width, double height, double opacity);

    // The same image, until the next one is asked for; null when it cannot be read. Its unique id tells it from others.
    cairo_surface_t* load(ZqText path, double width, double height);

private:
    const DisplayList& page_;

    // The last one is kept, since the same symbol is often shown many times.
    CairoPtr<cairo_surface_t> image_;
    ZqString path_;
    double width_ = 0, height_ = 0;
};

}
