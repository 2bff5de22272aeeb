// How much there is to draw, with all that linked drawings add to it.
#pragma once

#include "host/drawing/Contents.h"

namespace host {

constexpr int mostBlocks = 64;               // inside each other
constexpr uint64_t mostStrokes = 10'000'000; // on a layout: no file may be small and endless on paper

// The strokes of a layout, with what its viewports show, but without linked drawings.
uint64_t ownStrokes(const ZqDbLayout& layout);

// A linked drawing may grow, and then be too much for one that shows it often. It is left out there. The answer is
// where such drawings lie.
ZqArray<ZqString> leaveOutLargeLinks(ZqDbDatabase& drawing);

}
