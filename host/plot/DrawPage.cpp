#include "host/plot/DrawPage.h"
#include "host/plot/Image.h"
#include "host/plot/TextLine.h"

#include <set>

namespace host {
namespace {

class PageDrawer {
public:
    PageDrawer(cairo_t* cairo, const DisplayList& page, bool blends)
        : cairo_(cairo),
          page_(page),
          images_(page, !blends),
          blends_(blends)
    {
        cairo_save(cairo_);
    }
    ~PageDrawer() { cairo_restore(cairo_); }
    PageDrawer(const PageDrawer&) = delete;
    PageDrawer& operator=(const PageDrawer&) = delete;

    // Draws two tiny white marks in opposite corners of the page, so that cairo takes the whole page as drawn on.
    // Otherwise it would keep track of the parts that are drawn on, which gets slower and slower. The marks must not be
    // outside the page, because programs such as Inkscape would then import it with a larger size.
    void markCorners()
    {
        constexpr double size = 0.01;
        cairo_rectangle(cairo_, 0, 0, size, size);
        cairo_rectangle(cairo_, page_.width, page_.height, -size, -size);
        cairo_set_source_rgb(cairo_, 1, 1, 1);
        cairo_fill(cairo_);
    }

    void draw(std::span<const DisplayList::Item> items, const std::function<void(int layer)>& onLayer)
    {
        for (size_t i = 0; i < items.size() && !images_.isCancelled();) {
            const DisplayList::Item& item = items[i++];
            if (onLayer && (i == 1 || item.pen.layer != items[i - 2].pen.layer)) onLayer(item.pen.layer);
            use(item.pen);
            switch (item.kind) {
            case DisplayList::stroke:
            case DisplayList::closedStroke:
                trace(item);
                for (size_t more = strokesOfPath(page_, items.subspan(i - 1), isTranslucent(item.pen), false); more > 1;
                     --more)
                    trace(items[i++]);
                cairo_stroke(cairo_);
                break;
            case DisplayList::fill:
                trace(item);
                cairo_fill(cairo_);
                break;
            case DisplayList::text:
                draw(page_.texts[item.first]);
                break;
            case DisplayList::image:
                draw(page_.images[item.first], item.pen);
                break;
            }
        }
    }

private:
    bool isTranslucent(const DisplayList::Pen& pen) const { return pen.opacity < 1 || (blends_ && page_.multiply); }

    void use(const DisplayList::Pen& pen)
    {
        if (used_ && *used_ == pen) return;
        if (used_ ? used_->clip != pen.clip : pen.clip >= 0) clip(pen.clip);
        used_ = &pen;

        const auto part = [&pen](int color) { return (pen.color >> 8 * color & 0xFF) / 255.0; };
        cairo_set_source_rgba(cairo_, part(0), part(1), part(2), pen.opacity);
        if (blends_ && page_.multiply) cairo_set_operator(cairo_, CAIRO_OPERATOR_MULTIPLY);

        cairo_set_line_width(cairo_, pen.width);
        cairo_set_line_cap(cairo_, pen.angular ? CAIRO_LINE_CAP_BUTT : CAIRO_LINE_CAP_ROUND);
        cairo_set_line_join(cairo_, pen.angular ? CAIRO_LINE_JOIN_MITER : CAIRO_LINE_JOIN_ROUND);
        cairo_set_fill_rule(cairo_, pen.angular ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
        static const ZqArray<double> continuous;
        const ZqArray<double>& dashes = pen.dashes < 0 ? continuous : page_.dashes[pen.dashes];
        cairo_set_dash(cairo_, dashes.data(), int(dashes.size()), 0);
    }

    void clip(int index)
    {
        cairo_restore(cairo_);
        cairo_save(cairo_);
        if (index < 0) return;
        const DisplayList::Rectangle& area = page_.clips[index];
        cairo_rectangle(cairo_, area.left, area.bottom, area.right - area.left, area.top - area.bottom);
        cairo_clip(cairo_);
    }

    void trace(const DisplayList::Item& item)
    {
        const ZqGePoint2d* const points = &page_.points[item.first];
        cairo_move_to(cairo_, points[0].x, points[0].y);
        for (uint32_t i = 1; i < item.count; ++i)
            cairo_line_to(cairo_, points[i].x, points[i].y);
        if (item.kind == DisplayList::closedStroke || item.count == 1) cairo_close_path(cairo_);
        // If a path is just one rectangle, cairo may start it at another corner, and the dashes with it. A line of
        // length 0 at the end prevents this. The first dash covers that line.
        if (item.kind == DisplayList::closedStroke && item.pen.dashes >= 0)
            cairo_line_to(cairo_, points[0].x, points[0].y);
    }

    void transform(const PlaneMatrix& m)
    {
        const cairo_matrix_t matrix{m.xx, m.yx, m.xy, m.yy, m.x0, m.y0};
        cairo_transform(cairo_, &matrix);
    }

    void draw(const DisplayList::Text& text)
    {
        cairo_save(cairo_);
        transform(text.matrix);
        host::drawText(cairo_, text.text, text.font);
        cairo_restore(cairo_);
    }

    void draw(const DisplayList::Image& image, const DisplayList::Pen& pen)
    {
        cairo_save(cairo_);
        cairo_set_operator(cairo_, CAIRO_OPERATOR_OVER);
        transform(image.matrix);
        // If a PDF page shows an image again, cairo lists it once more among the resources of the page, under the same
        // name. To avoid that, the image is drawn in a group, which has its own resources. The group is clipped to the
        // image, because viewers need memory for the whole area of a group.
        const bool isShownAgain = blends_ && !shown_.insert(image.path).second;
        if (isShownAgain) {
            constexpr double beside = 0.01;
            cairo_rectangle(cairo_, -beside, -beside, 1 + 2 * beside, 1 + 2 * beside);
            cairo_clip(cairo_);
            cairo_push_group(cairo_);
        }
        images_.draw(cairo_, image, pen.clip, pen.opacity);
        if (isShownAgain) {
            cairo_pop_group_to_source(cairo_);
            cairo_paint(cairo_);
        }
        cairo_restore(cairo_);
    }

    cairo_t* cairo_;
    const DisplayList& page_;
    Images images_;
    std::set<ZqText> shown_; // the images so far
    bool blends_;
    const DisplayList::Pen* used_ = nullptr;
};

}

void drawItems(cairo_t* cairo, const DisplayList& page, std::span<const DisplayList::Item> items, bool blends,
    const std::function<void(int layer)>& onLayer)
{
    PageDrawer drawer(cairo, page, blends);
    drawer.markCorners();
    drawer.draw(items, onLayer);
}

}
