#include "host/plot/TextLine.h"
#include "host/api/Graphics.h"
#include "host/plot/ErrorHandler.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/SystemRegistry.h"
#include "host/runtime/Text.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <cmath>
#include <fontconfig/fontconfig.h>
#include <map>
#include <pango/pangocairo.h>
#include <span>
#include <utility>

namespace host {
namespace {

// Pango stores the width of a text as a 32-bit number of 1/1024. With this font size, that is enough for the longest
// text even if it has the widest letters.
constexpr int fontSize = 16;
constexpr size_t maxTextLength = 30000;

constexpr size_t maxFonts = 500;
constexpr int boxWidth = fontSize * PANGO_SCALE * 6 / 10; // of the box for a missing letter, as in most fonts

constexpr double maxFontSize = 1'000; // points; larger letters become outlines, because viewers may leave them out

struct Unref {
    void operator()(gpointer object) const { g_object_unref(object); }
};

struct Font {
    std::unique_ptr<PangoFontDescription, decltype(&pango_font_description_free)> description;
    double capital; // the height of its capitals
    bool isInstalled = true;
};

// Lays out lines of text with the exact measures of the font, not rounded to the pixels of a screen.
class Typesetter {
public:
    Typesetter() : context_(pango_font_map_create_context(pango_cairo_font_map_get_default()))
    {
        cairo_font_options_t* options = cairo_font_options_create();
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
        cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
        pango_cairo_context_set_font_options(context_.get(), options);
        cairo_font_options_destroy(options);
        pango_context_set_round_glyph_positions(context_.get(), FALSE);

        layout_.reset(pango_layout_new(context_.get()));
        pango_layout_set_single_paragraph_mode(layout_.get(), TRUE);

        // No ligatures, because some viewers don't find their letters in a search.
        PangoAttrList* const attributes = pango_attr_list_new();
        pango_attr_list_insert(attributes, pango_attr_font_features_new("liga=0, clig=0"));
        pango_layout_set_attributes(layout_.get(), attributes);
        pango_attr_list_unref(attributes);

        FcConfigSetRescanInterval(nullptr, 0); // otherwise Fontconfig finds new fonts by itself, but Pango doesn't
    }

    // With `plots`, warns of a missing font or missing characters. Measuring a text doesn't.
    PangoLayoutLine* layOut(ZqText text, ZqText font, bool plots)
    {
        if (!font_ || fontName_ != font) choose(font);
        ZqString shown(text.substr(0, maxTextLength));
        const auto breaks = [](char16_t c) { return c < u' ' || c == 0x85 || c == 0x2028 || c == 0x2029; };
        std::ranges::replace_if(shown, breaks, u' '); // texts in files may have line breaks
        std::ranges::replace_if(
            shown, [](char16_t c) { return c >= 0xFFFE || (c >= 0xFDD0 && c <= 0xFDEF); }, u'\xFFFD'); // noncharacters
        PangoLayoutLine* const laid = line(QVXCore::toUtf8(shown));
        // Instead of a letter that no font has, Pango would show its number. An empty box is shown here, so that
        // viewers can still find the letter in a search.
        for (const GSList* run = laid->runs; run; run = run->next) {
            const PangoGlyphString& glyphs = *static_cast<const PangoGlyphItem*>(run->data)->glyphs;
            for (PangoGlyphInfo& info : std::span(glyphs.glyphs, size_t(glyphs.num_glyphs)))
                if (info.glyph & PANGO_GLYPH_UNKNOWN_FLAG) {
                    if (plots) warnMissingCharacter(info.glyph & ~PANGO_GLYPH_UNKNOWN_FLAG, shown);
                    info = {0, {boxWidth, 0, 0}, info.attr};
                }
        }
        if (plots && !font_->isInstalled) warnMissing(Missing::font, font);
        return laid;
    }

    double capital() const { return font_->capital; }
    const char* text() const { return pango_layout_get_text(layout_.get()); }

private:
    PangoLayoutLine* line(const std::string& text)
    {
        pango_layout_set_text(layout_.get(), text.data(), int(text.size()));
        return pango_layout_get_line_readonly(layout_.get(), 0);
    }

    // Whether a font is installed that has both names. A font may have several, such as one in each language.
    static bool isFamilyInstalled(const std::string& name, const std::string& otherName)
    {
        FcPattern* const wanted = FcPatternBuild(
            nullptr, FC_FAMILY, FcTypeString, name.c_str(), FC_FAMILY, FcTypeString, otherName.c_str(), nullptr);
        FcObjectSet* const noProperties = FcObjectSetCreate();
        FcFontSet* const fonts = FcFontList(nullptr, wanted, noProperties);
        const bool found = fonts && fonts->nfont > 0;
        if (fonts) FcFontSetDestroy(fonts);
        FcObjectSetDestroy(noProperties);
        FcPatternDestroy(wanted);
        return found;
    }

    static bool isFamilyInstalled(const std::string& name) { return isFamilyInstalled(name, name); }

    // Whether any of several fonts is installed, whose names are separated by commas. Without a name, any font will do.
    static bool isInstalled(const char* names)
    {
        std::string_view rest = names ? names : "";
        bool found = rest.empty();
        while (!found && !rest.empty())
            found = isFamilyInstalled(std::string(takePart(rest, ',')));
        return found;
    }

    // The file of the font that is used for this name, which may be a substitute. Without a name, returns the one that
    // is used for all unknown names.
    static std::string fileFor(const std::string& family)
    {
        FcPattern* const wanted = FcPatternCreate();
        if (!family.empty()) FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
        FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
        FcDefaultSubstitute(wanted);
        FcResult result;
        FcPattern* const font = FcFontMatch(nullptr, wanted, &result);
        FcChar8* file = nullptr;
        if (font) FcPatternGetString(font, FC_FILE, 0, &file);
        std::string name = file ? reinterpret_cast<const char*>(file) : "";
        if (font) FcPatternDestroy(font);
        FcPatternDestroy(wanted);
        return name;
    }

    // Returns the part that Pango takes for the name of the font. The words after it count as its style.
    static std::string nameWithoutStyle(const std::string& font)
    {
        PangoFontDescription* const description = pango_font_description_from_string(font.c_str());
        const char* const name = pango_font_description_get_family(description);
        const std::string result = name ? name : "";
        pango_font_description_free(description);
        return result;
    }

    // Pango takes words such as "Condensed" for a style, even if they belong to the name, as in "Roboto Condensed
    // Bold". A comma after the name tells Pango where it ends.
    static PangoFontDescription* describe(std::string font)
    {
        const std::string shortName = nameWithoutStyle(font);
        std::string name = font; // loses its last words until a font of this name is installed
        while (name.size() > shortName.size() && !isFamilyInstalled(name)) {
            const size_t space = name.rfind(' ');
            name.resize(space == name.npos ? 0 : space);
        }

        // In "Times New Roman", "Roman" belongs to the name even if only a substitute for that font is installed.
        constexpr std::string_view roman = " Roman";
        const size_t start = (font + ' ').find(" Roman "), end = start + roman.size();
        if (name.size() > shortName.size()) {
            // In some fonts, only the regular condensed style has the second name "Some Font Condensed". A comma would
            // then hide the bold one. Without it, Pango finds both as condensed styles of "Some Font".
            if (name == font || !isFamilyInstalled(name, shortName)) font.insert(name.size(), 1, ',');
        } else if (start != font.npos && !isFamilyInstalled(shortName) && fileFor(font.substr(0, end)) != fileFor({})) {
            font.insert(end, 1, ',');
        }
        return pango_font_description_from_string(font.c_str());
    }

    void choose(ZqText name)
    {
        if (fonts_.size() >= maxFonts) fonts_.clear();
        fontName_ = name;
        const auto [found, isNew] =
            fonts_.try_emplace(fontName_, Font{{nullptr, pango_font_description_free}, fontSize * 0.7});
        font_ = &found->second;
        if (isNew) {
            font_->description.reset(describe(QVXCore::toUtf8(name)));
            pango_font_description_set_absolute_size(font_->description.get(), fontSize * PANGO_SCALE);
        }
        pango_layout_set_font_description(layout_.get(), font_->description.get());
        if (!isNew) return;
        font_->isInstalled = isInstalled(pango_font_description_get_family(font_->description.get()));
        PangoRectangle ink;
        pango_layout_line_get_extents(line("H"), &ink, nullptr);
        if (ink.y < 0) font_->capital = pango_units_to_double(-ink.y);
    }

    std::unique_ptr<PangoContext, Unref> context_;
    std::unique_ptr<PangoLayout, Unref> layout_;
    std::map<ZqString, Font> fonts_;
    ZqString fontName_;
    Font* font_ = nullptr;
};

struct FontsInUse {
    bool mayBeOld = false;
};

// Looks for new fonts if necessary. That searches all font folders, so it is done only when a text is laid out.
Typesetter& typesetter()
{
    if (std::exchange(singleton<FontsInUse>().mayBeOld, false) && !FcConfigUptoDate(nullptr) && FcInitReinitialize()) {
        pango_cairo_font_map_set_default(nullptr);
        singleton<Typesetter>() = Typesetter();
    }
    return singleton<Typesetter>();
}

}

void renewFonts() { singleton<FontsInUse>().mayBeOld = true; }

DisplayList::Rectangle measureText(ZqText text, ZqText font)
{
    PangoRectangle ink, logical;
    pango_layout_line_get_extents(typesetter().layOut(text, font, false), &ink, &logical);
    const double unit = PANGO_SCALE * typesetter().capital();
    return {0, -(ink.y + ink.height) / unit, logical.width / unit, -ink.y / unit};
}

LaidOutLine layOutText(ZqText text, ZqText font)
{
    PangoLayoutLine* const line = typesetter().layOut(text, font, true);
    return {line, typesetter().text(), fontSize * PANGO_SCALE, typesetter().capital() * PANGO_SCALE};
}

void drawText(cairo_t* cairo, ZqText text, ZqText font)
{
    PangoLayoutLine* const line = typesetter().layOut(text, font, true);
    const double size = 1 / typesetter().capital();
    cairo_save(cairo);
    cairo_scale(cairo, size, -size);
    cairo_move_to(cairo, 0, 0);
    cairo_matrix_t m;
    cairo_get_matrix(cairo, &m);
    if (fontSize * std::max(std::hypot(m.xx, m.yx), std::hypot(m.xy, m.yy)) > maxFontSize) {
        pango_cairo_layout_line_path(cairo, line);
        cairo_fill(cairo);
    } else {
        pango_cairo_show_layout_line(cairo, line);
    }
    cairo_restore(cairo);
}

}

ZqStatus ZqGiTextStyle::extents(ZqText text, ZqGePoint2d& min, ZqGePoint2d& max) const
{
    const host::DisplayList::Rectangle box = host::measureText(text, fileName);
    const double width = textSize * widthFactor;
    const double slant = textSize * std::tan(obliquingAngle);
    const auto [left, right] = std::minmax({0.0, box.bottom * slant, box.top * slant});
    min = {box.left * width + left, box.bottom * textSize};
    max = {box.right * width + right, box.top * textSize};
    return zqOk;
}
