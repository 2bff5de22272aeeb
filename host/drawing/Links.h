// Finds the files that a drawing refers to, such as linked drawings and images.
#pragma once

#include "host/api/Database.h"

#include <map>

namespace host {

// A relative path starts at the folder, or at the working directory if the folder is empty.
ZqString absolutePath(ZqText path, ZqText folder);

// The same for a file that a drawing refers to. After a symbolic link, ".." leads to the parent of the link's target.
// If the file is not found there, this function also tries the parent of the link itself.
ZqString findReferencedFile(ZqText path, ZqText folder);

ZqString folderOf(ZqText path); // ends with "/"

// Returns the path that a drawing in the folder should store for another file, whose absolute path is given. Copies in
// the host's temporary folder always store absolute paths, because the other files are not copied with them.
ZqString pathToStore(ZqText folder, ZqText path, bool isRelative);

// The host saves drawings with unsaved changes as temporary copies. This maps the path of each copy to the original.
std::map<ZqString, ZqString>& originals();

// The path that the user knows a drawing by: for a temporary copy, that of the original.
const ZqString& originalFileOf(const ZqDbDatabase& drawing);

// Short names for all linked drawings: the file name without extension, with as many folders before it as are needed to
// make it unique.
std::map<const ZqDbDatabase*, ZqString> linkNames(const ZqDbDatabase& drawing);

}
