// Helpers for files and paths.
#pragma once

#include "host/api/Types.h"

void PathAddAndFixSlash(ZqString& folder); // appends "/" if it is missing; an empty path stays empty

bool IsUrl(ZqText text);
bool IsFtpUrl(ZqText text);
bool IsFileReadOnly(ZqText path);
bool IsValidPath(ZqText path); // has a file name and an existing folder

namespace publish {

bool pathExists(ZqText path);
bool isFolder(ZqText path);
bool isDeviceOrPipe(ZqText path);
bool wouldReplaceFile(ZqText path);  // false for new files, devices and pipes
bool isSameFile(ZqText a, ZqText b); // like zqIsSameFile, but ignores letter case unless both files exist

}
