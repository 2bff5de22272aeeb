#include "host/plot/TextMarkup.h"
#include "host/plot/ImageReader.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <cairo-ft.h>
#include <cmath>
#include <hb-ot.h>
#include <pango/pangocairo.h>
#include <span>

namespace host {
namespace {

constexpr double markupFontSize = 16; // the font size in the markup, before the text is transformed to its real size

// Counts in units of UTF-16, as XPS does: characters with four bytes in UTF-8 have two units.
int lengthOf(std::string_view utf8)
{
    return int(std::ranges::count_if(utf8, [](char c) { return uint8_t(c) < 0x80 || uint8_t(c) >= 0xC0; }) +
        std::ranges::count_if(utf8, [](char c) { return uint8_t(c) >= 0xF0; }));
}

std::span<const PangoGlyphInfo> glyphsOf(const PangoGlyphItem& run)
{
    return {run.glyphs->glyphs, size_t(run.glyphs->num_glyphs)};
}

std::string_view textOf(const LaidOutLine& laid, const PangoGlyphItem& run)
{
    return {laid.text + run.item->offset, size_t(run.item->length)};
}

bool isLeftward(const PangoGlyphItem& run) { return run.item->analysis.level % 2 == 1; }

// Returns false if there is no font at all, or if its file cannot be read.
bool hasFont(const PangoGlyphItem& run)
{
    PangoFont* const font = run.item->analysis.font;
    return font && !cairo_scaled_font_status(pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(font)));
}

// Whether the letters of the font are small images. Most viewers show nothing for such fonts.
bool isColored(const PangoGlyphItem& run)
{
    return hb_ot_color_has_png(hb_font_get_face(pango_font_get_hb_font(run.item->analysis.font)));
}

hb_codepoint_t shownGlyph(hb_font_t* font, const PangoGlyphInfo& info)
{
    hb_codepoint_t glyph = info.glyph;
    if (glyph == PANGO_GLYPH_EMPTY && !hb_font_get_nominal_glyph(font, ' ', &glyph)) glyph = 0;
    return glyph;
}

}

TextMarkup::TextMarkup(Markup& to, const DisplayList& page, PageImages& images) : to_(to), images_(images)
{
    for (const DisplayList::Text& shown : page.texts)
        embed(shown);
}

void TextMarkup::add(const DisplayList::Text& shown, const DisplayList::Pen& pen)
{
    const LaidOutLine laid = layOutText(shown.text, shown.font);
    const double capital = laid.capital / laid.size * markupFontSize;
    double end = 0;
    for (const GSList* run = laid.line->runs; run; run = run->next) {
        const PangoGlyphItem& item = *static_cast<const PangoGlyphItem*>(run->data);
        const double start = end;
        for (const PangoGlyphInfo& glyph : glyphsOf(item))
            end += glyph.geometry.width;
        if (!hasFont(item)) continue;
        if (isColored(item)) {
            addPictures(shown, pen.opacity, laid, item, start);
            continue;
        }
        // If a font has no italic or bold letters, its regular ones are slanted or thickened.
        PangoFont* const font = item.item->analysis.font;
        cairo_scaled_font_t* const drawn = pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(font));
        cairo_matrix_t shape;
        cairo_scaled_font_get_font_matrix(drawn, &shape);
        const bool thickened =
            cairo_ft_font_face_get_synthesize(cairo_scaled_font_get_font_face(drawn)) & CAIRO_FT_SYNTHESIZE_BOLD;

        to_.put(
            "<Glyphs OriginX=\"", (isLeftward(item) ? end : start) / laid.size * markupFontSize, "\" OriginY=\"0\"");
        if (isLeftward(item)) to_.put(" BidiLevel=\"1\"");
        to_.put(" FontRenderingEmSize=\"", markupFontSize, "\"");
        if (thickened) to_.put(" StyleSimulations=\"BoldSimulation\"");
        to_.putTransform(shown.matrix, capital, capital, shape.xy / shape.yy);
        to_.putColor(" Fill=\"", pen);
        putGlyphs(laid, item, thickened);
        to_.put("/>");
    }
}

void TextMarkup::addPictures(
    const DisplayList::Text& shown, double opacity, const LaidOutLine& laid, const PangoGlyphItem& run, double x)
{
    hb_font_t* const font = pango_font_get_hb_font(run.item->analysis.font);
    for (const PangoGlyphInfo& info : glyphsOf(run)) {
        hb_glyph_extents_t box;
        const int index = info.glyph == PANGO_GLYPH_EMPTY ? -1 : pictureOf(font, info.glyph);
        if (index >= 0 && hb_font_get_glyph_extents(font, info.glyph, &box)) {
            const PlaneMatrix place{box.width / laid.capital, 0, 0, -box.height / laid.capital,
                (x + info.geometry.x_offset + box.x_bearing) / laid.capital,
                (box.y_bearing + box.height - info.geometry.y_offset) / laid.capital};
            to_.putImage(index, images_.files[size_t(index)], shown.matrix * place, opacity);
        }
        x += info.geometry.width;
    }
}

int TextMarkup::pictureOf(hb_font_t* font, hb_codepoint_t glyph)
{
    const auto [found, isNew] = pictures_.try_emplace({hb_font_get_face(font), glyph}, -1);
    if (!isNew) return found->second;
    hb_blob_t* const blob = hb_ot_color_glyph_reference_png(font, glyph);
    unsigned size = 0;
    const char* const data = hb_blob_get_data(blob, &size);
    const std::string file(data, size);
    hb_blob_destroy(blob);
    if (const ImageHeader header = readHeader(file); header.width > 0) {
        found->second = int(images_.files.size());
        images_.files.push_back({file, header.width, header.height, false});
    }
    return found->second;
}

// Adds the characters of a text to the embedded fonts. This must be done for all texts of the page first, because
// glyphs are numbered only when all of them are known.
void TextMarkup::embed(const DisplayList::Text& shown)
{
    const LaidOutLine laid = layOutText(shown.text, shown.font);
    for (const GSList* run = laid.line->runs; run; run = run->next) {
        const PangoGlyphItem& item = *static_cast<const PangoGlyphItem*>(run->data);
        if (!hasFont(item) || isColored(item)) continue;
        hb_font_t* const font = pango_font_get_hb_font(item.item->analysis.font);
        const FontKey key = keyOf(font);
        EmbeddedFont& embedded = fonts.try_emplace(key, key).first->second;
        const std::u16string wide = QVXCore::toUtf16(textOf(laid, item));
        for (std::u16string_view rest = wide; !rest.empty();)
            embedded.addCharacter(QVXCore::takeCharacter(rest));
        for (const PangoGlyphInfo& info : glyphsOf(item))
            embedded.addGlyph(shownGlyph(font, info));
    }
}

// Writes the text itself, so that viewers can search it, and the glyphs that show it.
void TextMarkup::putGlyphs(const LaidOutLine& laid, const PangoGlyphItem& run, bool thickened)
{
    hb_font_t* const font = pango_font_get_hb_font(run.item->analysis.font);
    EmbeddedFont& embedded = fonts.at(keyOf(font));
    const std::string_view text = textOf(laid, run);
    to_.put(" FontUri=\"", embedded.name, "\" UnicodeString=\"", text.starts_with('{') ? "{}" : "");
    to_.putEscaped(text);
    to_.put("\" Indices=\"");

    const bool leftward = isLeftward(run);
    const int step = leftward ? -1 : 1;
    PangoGlyphItemIter part;
    for (bool more = pango_glyph_item_iter_init_start(&part, const_cast<PangoGlyphItem*>(&run), laid.text); more;
         more = pango_glyph_item_iter_next_cluster(&part)) {
        const int count = (part.end_glyph - part.start_glyph) * step;
        const int length = lengthOf({laid.text + part.start_index, size_t(part.end_index - part.start_index)});
        if (length != 1 || count != 1) to_.put("(", length, ":", count, ")");
        for (int i = part.start_glyph; i != part.end_glyph; i += step) {
            const PangoGlyphInfo& info = run.glyphs->glyphs[i];
            const hb_codepoint_t glyph = shownGlyph(font, info);
            to_.put(int(embedded.numberOf(glyph)));
            const auto& [width, offset, down] = info.geometry;
            const int advance = hb_font_get_glyph_h_advance(font, glyph);
            // In text from right to left, a letter ends where the one before it begins.
            const int ahead = leftward ? width - advance - offset : offset;
            const auto percent = [&laid](int length) { return length / laid.size * 100; };
            const bool isMoved = ahead != 0 || down != 0;
            if (isMoved || thickened || std::abs(width - advance) > 1) to_.put(",", percent(width));
            if (isMoved) to_.put(",", percent(ahead), ",", percent(-down));
            to_.put(";");
        }
    }
    to_.text.back() = '"';
}

}
