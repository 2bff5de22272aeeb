// Lays what a PDF draws on layers, so that its readers can hide and show them, lets its colours blend to the end, and
// gives its pages their exact sizes.
#pragma once

#include "host/plot/DisplayList.h"
#include "qvxcore/SavedFile.h"

#include <cairo.h>

#include <map>

namespace host {

class PdfLayers {
public:
    // Before anything is drawn on a page, and before what it draws on one layer after the other.
    void beginPage(const DisplayList& page) { pages_.push_back({page.width, page.height, page.multiply, {}}); }
    void enter(cairo_t* page, const ZqString& layer);

    // Writes the finished PDF anew, with the layers. False when it cannot be read or written.
    bool write(const std::string& pdf, QVXCore::SavedFile& to) const;

private:
    std::map<ZqString, int> numbers_; // of the layers
    struct Page {
        double width, height; // cairo may have made it larger
        bool blends;
        ZqArray<int> marks; // the layer of each
    };
    ZqArray<Page> pages_;
};

}
