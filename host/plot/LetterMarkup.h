// The letters of a page as XPS has them: which glyphs of an embedded font show them, and the text itself.
#pragma once

#include "host/plot/EmbeddedFonts.h"
#include "host/plot/Markup.h"
#include "host/plot/TextLine.h"

#include <map>
#include <utility>

namespace host {

class LetterMarkup {
public:
    // Goes to that markup, and coloured letters to the images, too. All of them must stay.
    LetterMarkup(Markup& to, const DisplayList& page, PageImages& images);

    void add(const DisplayList::Text& shown, const DisplayList::Pen& pen);

    EmbeddedFonts fonts; // with all letters of the page

private:
    void embed(const DisplayList::Text& shown);
    void putLetters(const LaidLine& laid, const PangoGlyphItem& run, bool thickened);
    void addPictures(
        const DisplayList::Text& shown, double opacity, const LaidLine& laid, const PangoGlyphItem& run, double x);
    int pictureOf(hb_font_t* font, hb_codepoint_t glyph);

    Markup& to_;
    PageImages& images_;
    std::map<std::pair<hb_face_t*, hb_codepoint_t>, int> pictures_; // of coloured letters, among the images
};

}
