#include "host/plot/WideLine.h"

namespace host {

ZqArray<ZqArray<ZqGePoint3d>> wideLineAreas(const ZqArray<WideCorner>& line, bool closed, const ZqGeVector3d& normal)
{
    const size_t corners = line.size(), parts = closed ? corners : corners - 1;
    ZqArray<ZqGeVector3d> aside; // to the left of each part
    for (size_t i = 0; i < parts; ++i)
        aside.push_back(normal.crossProduct(line[(i + 1) % corners].at - line[i].at).normalize());

    // From a corner to its outer point, for half a width of 1. Zero where the two parts end each for itself.
    const auto miter = [&](size_t corner) -> ZqGeVector3d {
        const WideCorner& here = line[corner];
        if ((!closed && (corner == 0 || corner == parts)) || here.before != here.after) return {};
        const ZqGeVector3d& a = aside[(corner + parts - 1) % parts];
        const ZqGeVector3d& b = aside[corner % parts];
        const double spread = 1 + a.dotProduct(b);
        return spread > 0.1 ? (a + b) * (1 / spread) : ZqGeVector3d{};
    };

    ZqArray<ZqArray<ZqGePoint3d>> areas;
    ZqArray<ZqGePoint3d> left, right;
    const auto reach = [&](const ZqGePoint3d& at, const ZqGeVector3d& side) {
        left.push_back(at + side);
        right.push_back(at - side);
    };
    for (size_t i = 0; i < parts; ++i) {
        const size_t next = (i + 1) % corners;
        const ZqGeVector3d start = miter(i), end = miter(next);
        if (left.empty()) reach(line[i].at, (start.length() > 0 ? start : aside[i]) * line[i].after);
        reach(line[next].at, (end.length() > 0 ? end : aside[i]) * line[next].before);
        if (end.length() > 0 && i + 1 < parts) continue;
        left.insert(left.end(), right.rbegin(), right.rend());
        areas.push_back(std::move(left));
        left.clear();
        right.clear();
    }
    return areas;
}

}
