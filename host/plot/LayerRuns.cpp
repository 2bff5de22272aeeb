#include "host/plot/LayerRuns.h"

#include <cmath>
#include <numeric>

namespace host {
namespace {

constexpr int cells = 256;           // that the page is divided into, each way
constexpr float thinnestCover = 0.5; // millimetres; thinner lines hide nothing

DisplayList::Rectangle boxOf(const DisplayList& page, const DisplayList::Item& item)
{
    DisplayList::Rectangle box = nowhere;
    const auto reachCorners = [&box](const PlaneMatrix& m, double left, double bottom, double right, double top) {
        for (const double x : {left, right})
            for (const double y : {bottom, top})
                box.reach(m.xx * x + m.xy * y + m.x0, m.yx * x + m.yy * y + m.y0);
    };
    if (item.kind == DisplayList::text) {
        const DisplayList::Text& text = page.texts[item.first];
        reachCorners(text.matrix, 0, -0.5, 1.5 * double(text.text.size()), 1.5); // about what its letters take
    } else if (item.kind == DisplayList::image) {
        reachCorners(page.images[item.first].matrix, 0, 0, 1, 1);
    } else {
        const double beside = item.kind == DisplayList::fill ? 0 : item.pen.width;
        for (uint32_t i = item.first; i < item.first + item.count; ++i)
            for (const double side : {-beside, beside})
                box.reach(page.points[i].x + side, page.points[i].y + side);
    }
    return box;
}

bool covers(const DisplayList::Item& item)
{
    return item.kind == DisplayList::text || item.kind == DisplayList::fill || item.kind == DisplayList::image ||
        item.pen.width >= thinnestCover;
}

// What was drawn last in a part of the page, by the number of its group.
struct Cell {
    int any = 0;
    int cover = 0;
};

}

ZqArray<DisplayList::Item> gatheredByLayer(const DisplayList& page)
{
    ZqArray<Cell> drawn(cells * cells);
    const auto cellAt = [](double place, double size) {
        return int(std::clamp(place / size * cells, 0.0, cells - 1.0));
    };

    // An item joins the last group of its layer, unless something in a later group would hide it, or be hidden by it.
    ZqArray<int> lastOfLayer(page.layers.size(), -1);
    ZqArray<int> groupOf;
    ZqArray<size_t> starts{0}; // of each group among the gathered items
    for (const DisplayList::Item& item : page.items) {
        const DisplayList::Rectangle box = boxOf(page, item);
        const int left = cellAt(box.left, page.width), right = cellAt(box.right, page.width);
        const int bottom = cellAt(box.bottom, page.height), top = cellAt(box.top, page.height);
        const bool isCover = covers(item);
        const auto forAll = [&](const auto& function) {
            for (int y = bottom; y <= top; ++y)
                std::for_each(&drawn[y * cells + left], &drawn[y * cells + right] + 1, function);
        };
        int least = 0;
        forAll([&](const Cell& cell) { least = std::max(least, isCover ? cell.any : cell.cover); });

        int& group = lastOfLayer[item.pen.layer];
        if (group < least) {
            group = int(starts.size()) - 1;
            starts.push_back(0);
        }
        forAll([&](Cell& cell) {
            cell.any = std::max(cell.any, group);
            if (isCover) cell.cover = std::max(cell.cover, group);
        });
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
