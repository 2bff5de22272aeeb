// Writes drawing files.
#pragma once

#include "host/drawing/Reader.h"

namespace host {

// An old file stays until the new one is whole. The user is told what goes wrong. zqNotWritable: there can be no file.
// zqMissingPart: the file is there, but lacks what modules have added and no file can hold.
ZqStatus writeDrawing(const ZqDbDatabase& drawing, ZqText path, uint64_t longest = longestDrawing);

bool fitsIntoFile(const ZqDbDatabase& drawing); // else the answer would be zqMissingPart

}
