// Reads drawing files.
#pragma once

#include "host/api/Database.h"

namespace host {

inline constexpr uint64_t longestDrawing = 256 << 20; // bytes, with all that are linked to it

// Fills an empty drawing with that of a file and all that are linked to it. A slip is told to the user, in one line
// with file and place; then nothing of the drawing is to be used.
ZqStatus readDrawing(ZqDbDatabase& drawing, ZqText path);

// Reads only what is linked to a drawing, which otherwise stays as it is.
void readLinks(ZqDbDatabase& drawing);

}
