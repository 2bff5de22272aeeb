// Shows image files: PNG and JPEG.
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

void forgetImages(); // drops those that are kept for the next sheets

// Until the images are forgotten, a page is left unfinished as soon as nobody wants it any more.
void stopDrawing(std::function<bool()> isUnwanted);

// An image file as a page shows it: no more dots than the page takes, and of a large one only what lies on the page.
struct ShownImage {
    cairo_surface_t* dots = nullptr; // until the next one is loaded; null when the file cannot be read
    PlaneMatrix place;               // from a square of size 1 to that of the whole image
};

class Images {
public:
    explicit Images(const DisplayList& page) : page_(page) {}

    bool areUnwanted() const; // since nobody waits for the page any more

    // The user is told of an image that cannot be read. The unique id of the dots tells them from others, and with them
    // goes their file, a PNG or JPEG.
    ShownImage load(const DisplayList::Image& image, int clip);

    // Fills the square from (0, 0) to (1, 1), which the image's matrix takes to the page.
    void draw(cairo_t* cairo, const DisplayList::Image& image, int clip, double opacity);

private:
    const DisplayList& page_;
    uint64_t toRead_ = 10'000'000'000; // dots of files: ten of the largest. Each size takes them anew
};

// More about an image than its dots, by MIME types.
void attach(cairo_surface_t* image, const char* type, std::string bytes);
std::string_view attached(cairo_surface_t* image, const char* type);

}
