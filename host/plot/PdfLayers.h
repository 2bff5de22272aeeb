// Lays what a PDF draws on layers, so that its readers can hide and show them, and lets its colours blend to the end.
#pragma once

#include "host/api/Types.h"
#include "qvxcore/SavedFile.h"

#include <cairo.h>

#include <map>

namespace host {

class PdfLayers {
public:
    // Before anything is drawn on a page, and before what it draws on one layer after the other.
    void beginPage() { pages_.emplace_back(); }
    void enter(cairo_t* page, const ZqString& layer);

    // Writes the finished PDF anew, with the layers. False when it cannot be read or written.
    bool write(const std::string& pdf, QVXCore::SavedFile& to) const;

private:
    std::map<ZqString, int> numbers_; // of the layers
    ZqArray<ZqArray<int>> pages_;     // the layer of each mark
};

}
