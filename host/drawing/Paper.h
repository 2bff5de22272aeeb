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

// So much on paper stands for so much in the drawing.
struct Scale {
    double paper, drawing;
};

// By the numbers of ZqDbPlotSettings::stdScaleType; those that are no fixed scale are 0 : 1.
std::span<const Scale> standardScales();

}
