// Limits how much a layout may draw, including its linked drawings.
#pragma once

#include "host/drawing/Contents.h"

namespace host {

constexpr int maxBlockDepth = 64; // levels of nested blocks

// For each layout. Without this limit, a tiny file with nested blocks could keep the host drawing forever.
constexpr uint64_t maxStrokes = 10'000'000;

// The strokes of a layout, including what its viewports show, but without linked drawings.
uint64_t strokesWithoutLinks(const ZqDbLayout& layout);

// Leaves out linked drawings, the largest first, until each layout is within the limits: they may have grown since they
// were linked. Returns the paths of the drawings that were left out.
ZqArray<ZqString> leaveOutLargeLinks(ZqDbDatabase& drawing);

}
