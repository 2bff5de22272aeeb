// Writes the texts of a page as XPS markup: the text itself, and the glyphs of an embedded font that show it.
#pragma once

#include "host/plot/EmbeddedFonts.h"
#include "host/plot/Markup.h"
#include "host/plot/TextLine.h"

#include <map>
#include <utility>

namespace host {

class TextMarkup {
public:
    // Writes to the markup, and adds coloured glyphs to the images. Both must outlive this object.
    TextMarkup(Markup& to, const DisplayList& page, PageImages& images);

    void add(const DisplayList::Text& shown, const DisplayList::Pen& pen);

    EmbeddedFonts fonts; // with all characters of the page

private:
    void embed(const DisplayList::Text& shown);
    void putGlyphs(const LaidOutLine& laid, const PangoGlyphItem& run, bool thickened);
    void addPictures(
        const DisplayList::Text& shown, double opacity, const LaidOutLine& laid, const PangoGlyphItem& run, double x);
    int pictureOf(hb_font_t* font, hb_codepoint_t glyph);

    Markup& to_;
    PageImages& images_;
    std::map<std::pair<hb_face_t*, hb_codepoint_t>, int> pictures_; // the indices of coloured glyphs in the images
};

}
