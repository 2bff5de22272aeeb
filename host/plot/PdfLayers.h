// Ties the form objects of a PDF to layers, so that its readers can hide and show them.
#pragma once

#include "host/api/Types.h"
#include "qvxcore/SavedFile.h"

#include <map>

namespace host {

class PdfLayers {
public:
    // The forms of each page, in the order in which they are drawn.
    void addPage() { pages_.emplace_back(); }
    void addForm(const ZqString& layer);

    // False when the PDF holds other forms, or cannot be read or written.
    bool tie(const std::string& pdf, QVXCore::SavedFile& to) const;

private:
    std::map<ZqString, int> numbers_;
    ZqArray<const ZqString*> names_; // by number
    ZqArray<ZqArray<int>> pages_;
};

}
