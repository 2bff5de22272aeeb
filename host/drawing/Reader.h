// Reads drawing files.
#pragma once

#include "host/api/Database.h"

namespace host {

inline constexpr uint64_t maxDrawingSize = 256 << 20; // bytes, including linked drawings

// Reads a file and its linked drawings into an empty drawing. An error is reported to the user, in one line with the
// file and the line number. The drawing is incomplete then, and must not be used.
ZqStatus readDrawing(ZqDbDatabase& drawing, ZqText path);

// Reads the linked drawings again, but not the drawing itself.
void readLinks(ZqDbDatabase& drawing);

}
