// Writes drawing files.
#pragma once

#include "host/drawing/Reader.h"

namespace host {

// An existing file is replaced only when the new one is complete. Errors are reported to the user. Returns
// zqNotWritable if the file cannot be created, and zqMissingPart if it was saved, but without objects that the format
// has no place for, such as entities of a module's own classes.
ZqStatus writeDrawing(const ZqDbDatabase& drawing, ZqText path, uint64_t maxSize = maxDrawingSize);

bool fitsIntoFile(const ZqDbDatabase& drawing); // false: writeDrawing would return zqMissingPart

}
