// Questions about files and their paths.
#pragma once

#include "host/api/Types.h"

void PathAddAndFixSlash(ZqString& folder); // an empty one stays empty

bool IsUrl(ZqText text);
bool IsFtpUrl(ZqText text);
bool IsFileReadOnly(ZqText path);
bool IsValidPath(ZqText path); // its folder exists

namespace publish {

bool isThere(ZqText path);
bool isFolder(ZqText path);
bool isReplaced(ZqText path);        // by what is written there, as all that exists but devices and pipes
bool isSameFile(ZqText a, ZqText b); // as zqIsSameFile, but while one is missing, letter case makes no difference

}
