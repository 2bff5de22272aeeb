// The papers and scales that the host knows by name or number.
#pragma once

#include "host/api/Types.h"

#include <span>

namespace host {

struct Paper {
    ZqText name;          // "A3"
    double width, height; // millimetres
};

std::span<const Paper> papers();
const Paper* findPaper(ZqText name); // null when there is none

// A length on paper, and the length in the drawing that it stands for.
struct Scale {
    double paper, drawing;
};

// Indexed by ZqDbPlotSettings::stdScaleType. Numbers without a fixed scale, such as that of "fit", have 0 : 1.
std::span<const Scale> standardScales();

}
