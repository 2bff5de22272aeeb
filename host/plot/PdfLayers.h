// Lays what a PDF draws on layers, so that its readers can hide and show them.
#pragma once

#include "host/api/Types.h"
#include "qvxcore/SavedFile.h"

#include <map>

namespace host {

class PdfLayers {
public:
    // The objects that each page draws, in the order in which it does.
    void addPage() { pages_.emplace_back(); }
    void addObject(const ZqString& layer);

    // Copies the PDF and adds the layers at its end, as an update. False when the PDF draws something else, or cannot
    // be read or written.
    bool write(const std::string& pdf, QVXCore::SavedFile& to) const;

private:
    std::map<ZqString, int> numbers_; // of the layers
    ZqArray<ZqArray<int>> pages_;
};

}
