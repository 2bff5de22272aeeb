// Shows image files: PNG and JPEG.
#pragma once

#include "host/plot/Cairo.h"
#include "host/plot/DisplayList.h"

namespace host {

class Images {
public:
    explicit Images(const DisplayList& page) : page_(page) {}

    // Fills the square from (0, 0) to (1, 1), which is so many millimetres wide and high on paper. What cannot be read
    // as an image leaves it empty.
    void draw(cairo_t* cairo, ZqText path, double width, double height, double opacity);

private:
    void load(ZqText path, double width, double height);

    const DisplayList& page_;

    // The last one is kept, since the same symbol is often shown many times.
    CairoPtr<cairo_surface_t> image_;
    ZqString path_;
    double width_ = 0, height_ = 0;
};

}
