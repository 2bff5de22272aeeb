// Lays what a PDF draws on layers, so that its readers can hide and show them.
#pragma once

#include "host/api/Types.h"
#include "qvxcore/SavedFile.h"

#include <cairo.h>

#include <map>

namespace host {

class PdfLayers {
public:
    // Around all that each page draws on one layer after the other. They become marks in its contents.
    void beginPage() { pages_.emplace_back(); }
    void enter(cairo_t* page, const ZqString& layer);
    void endPage(cairo_t* page);

    // Writes the finished PDF anew, with the layers. False when it cannot be read or written.
    bool write(const std::string& pdf, QVXCore::SavedFile& to) const;

private:
    std::map<ZqString, int> numbers_; // of the layers
    ZqArray<ZqArray<int>> pages_;     // the layer of each mark
};

}
