// Finishes a PDF file from cairo. Adds layers that viewers can hide and show, restores blending where cairo loses it,
// gives the pages their exact sizes, and prepares them for printing and for use in other programs.
#pragma once

#include "host/plot/DisplayList.h"
#include "qvxcore/SavedFile.h"

#include <cairo.h>

#include <map>

namespace host {

class PdfFinisher {
public:
    // Call beginPage() before anything is drawn on a page, and enter() before items on another layer are drawn.
    void beginPage(const DisplayList& page);
    void enter(cairo_t* page, const ZqString& layer);

    // Reads the PDF that cairo has written, and writes the finished one. Returns false if either fails.
    bool write(const std::string& pdf, QVXCore::SavedFile& to) const;

private:
    std::map<ZqString, int> numbers_; // of the layers
    struct Page {
        double width, height; // in millimetres; cairo may have rounded them up
        bool blends;
        bool isPrintedAsImage; // even if nothing on it is transparent
        ZqArray<int> marks;    // the number of the layer, for each call of enter()
    };
    ZqArray<Page> pages_;
};

}
