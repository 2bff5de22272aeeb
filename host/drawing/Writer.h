// Writes drawing files.
#pragma once

#include "host/api/Database.h"

namespace host {

// An old file stays until the new one is whole. zqNotWritable: there can be no file; the user is told why.
ZqStatus writeDrawing(const ZqDbDatabase& drawing, ZqText path);

}
