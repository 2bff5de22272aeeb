#include "host/drawing/Paper.h"

#include <algorithm>

namespace host {
namespace {

constexpr double inch = 25.4;

// In their usual orientation for drawings: large papers are wider than high, A4, A5 and ANSI A are higher than wide.
constexpr Paper allPapers[] = {
    {u"A0", 1189, 841},
    {u"A1", 841, 594},
    {u"A2", 594, 420},
    {u"A3", 420, 297},
    {u"A4", 210, 297},
    {u"A5", 148, 210},
    {u"ANSI_A_(8.50_x_11.00_Inches)", 8.5 * inch, 11 * inch},
    {u"ANSI_B_(17.00_x_11.00_Inches)", 17 * inch, 11 * inch},
    {u"ANSI_C_(22.00_x_17.00_Inches)", 22 * inch, 17 * inch},
    {u"ANSI_D_(34.00_x_22.00_Inches)", 34 * inch, 22 * inch},
    {u"ANSI_E_(44.00_x_34.00_Inches)", 44 * inch, 34 * inch},
};

constexpr Scale allScales[] = {
    {0, 1}, {1, 1}, {1, 2}, {1, 4}, {1, 5}, {1, 8}, {1, 10}, {1, 16}, {1, 20}, {1, 25}, {1, 30}, {1, 40}, {1, 50},
    {1, 100}, {1, 200}, {1, 500}, {1, 1000}, {1, 2000}, {1, 5000}, {0, 1}, {2, 1}, {4, 1}, {5, 1}, {8, 1}, {10, 1},
    {20, 1}, {50, 1}, {100, 1}, {1, 192}, {1, 96}, {1, 48}, {1, 32}, {1, 24}, {1, 16},
    {1, 12}, // from 1:192 on: 1/16 inch to 1 inch for a foot
};

}

std::span<const Paper> papers() { return allPapers; }

const Paper* findPaper(ZqText name)
{
    const auto found = std::find_if(std::begin(allPapers), std::end(allPapers),
        [name](const Paper& paper) { return zqStricmp(paper.name, name) == 0; });
    return found == std::end(allPapers) ? nullptr : found;
}

std::span<const Scale> standardScales() { return allScales; }

}
