#include "host/plot/LayerGroups.h"

#include <numeric>

namespace host {
namespace {

constexpr int cells = 256;   // the page is divided into 256 x 256 cells
constexpr int smallBox = 16; // cells; a line with a smaller bounding box counts as touching all of it

DisplayList::Rectangle boxOf(const DisplayList& page, const DisplayList::Item& item)
{
    if (item.kind == DisplayList::text) {
        const DisplayList::Text& text = page.texts[item.first];
        return boxOf(text.matrix, {0, -0.5, 1.5 * double(text.text.size()), 1.5}); // an estimate
    }
    if (item.kind == DisplayList::image) return boxOf(page.images[item.first].matrix, {0, 0, 1, 1});
    DisplayList::Rectangle box = emptyBox;
    const double beside = item.kind == DisplayList::fill ? 0 : item.pen.width;
    for (uint32_t i = item.first; i < item.first + item.count; ++i)
        for (const double side : {-beside, beside})
            box.reach(page.points[i].x + side, page.points[i].y + side);
    return box;
}

// Finds the cells of the page that an item may touch, row by row.
class TouchedCells {
public:
    struct Row {
        int row, left, right;
    };

    explicit TouchedCells(const DisplayList& page) : page_(page) {}

    const ZqArray<Row>& rowsOf(const DisplayList::Item& item)
    {
        rows_.clear();
        const DisplayList::Rectangle box = boxOf(page_, item);
        const int left = column(box.left), right = column(box.right), bottom = row(box.bottom), top = row(box.top);
        const bool isSmall = (right - left) * (top - bottom) < smallBox;
        if (isSmall || item.kind > DisplayList::closedStroke) {
            addBox(left, bottom, right, top);
            return rows_;
        }
        const ZqGePoint2d* const points = &page_.points[item.first];
        for (uint32_t i = 1; i < item.count; ++i)
            addLine(points[i - 1], points[i], item.pen.width);
        if (item.kind == DisplayList::closedStroke) addLine(points[item.count - 1], points[0], item.pen.width);
        return rows_;
    }

private:
    static int cellAt(double place, double size) { return int(std::clamp(place / size * cells, 0.0, cells - 1.0)); }
    int column(double x) const { return cellAt(x, page_.width); }
    int row(double y) const { return cellAt(y, page_.height); }

    void addBox(int left, int bottom, int right, int top)
    {
        for (int i = bottom; i <= top; ++i)
            rows_.push_back({i, left, right});
    }

    // Adds only the cells along the line, because a slanted line leaves most of its bounding box free.
    void addLine(ZqGePoint2d low, ZqGePoint2d high, double beside)
    {
        if (high.y < low.y) std::swap(low, high);
        const double height = page_.height / cells, slope = (high.x - low.x) / (high.y - low.y);
        const int first = row(low.y - beside), last = row(high.y + beside);
        if (high.y - low.y < height) {
            const auto [left, right] = std::minmax(low.x, high.x);
            return addBox(column(left - beside), first, column(right + beside), last);
        }
        const auto at = [&](double y) { return low.x + (std::clamp(y, low.y, high.y) - low.y) * slope; };
        for (int i = first; i <= last; ++i) {
            const double start = i == first ? low.x : at(i * height - beside);
            const double end = i == last ? high.x : at((i + 1) * height + beside);
            rows_.push_back({i, column(std::min(start, end) - beside), column(std::max(start, end) + beside)});
        }
    }

    const DisplayList& page_;
    ZqArray<Row> rows_;
};

}

ZqArray<DisplayList::Item> groupedByLayer(const DisplayList& page)
{
    ZqArray<int> drawn(cells * cells); // the last group that has drawn in each cell
    TouchedCells touched(page);

    // An item joins the last group of its layer, unless a later group has already drawn in one of its cells.
    ZqArray<int> lastOfLayer(page.layers.size(), -1);
    ZqArray<int> groupOf;
    ZqArray<size_t> starts{0}; // where each group begins among the gathered items
    for (const DisplayList::Item& item : page.items) {
        const auto& rows = touched.rowsOf(item);
        const auto forAll = [&](const auto& function) {
            for (const auto& [row, left, right] : rows)
                std::for_each(&drawn[row * cells + left], &drawn[row * cells + right] + 1, function);
        };
        int least = 0;
        forAll([&](int last) { least = std::max(least, last); });

        int& group = lastOfLayer[item.pen.layer];
        if (group < least) {
            group = int(starts.size()) - 1;
            starts.push_back(0);
        }
        forAll([&](int& last) { last = group; });
        groupOf.push_back(group);
        ++starts[group + 1];
    }

    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    ZqArray<DisplayList::Item> gathered(page.items.size());
    for (size_t i = 0; i < page.items.size(); ++i)
        gathered[starts[groupOf[i]]++] = page.items[i];
    return gathered;
}

}
