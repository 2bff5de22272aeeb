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
bool isSameFile(ZqText a, ZqText b); // as zqIsSameFile, but while one is missing, letter case makes no difference

}
