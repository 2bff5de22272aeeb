// Where the files lie that a drawing names.
#pragma once

#include "host/api/Database.h"

#include <map>

namespace host {

// A relative path starts at the folder, or at the working folder when there is none.
ZqString absolutePath(ZqText path, ZqText folder);

// The same for a file that another one names. Where only that leads to a file, ".." leaves a linked folder by the way
// that one came.
ZqString findNamed(ZqText path, ZqText folder);

ZqString folderOf(ZqText path); // with its "/"

// How a file in that folder names another one: a name that was relative stays so. Copies in the host's temporary folder
// name files whole, for nothing moves together with them.
ZqString nameFrom(ZqText folder, ZqText path, bool isRelative);

// The drawings that such copies show with their unsaved changes, by the paths of the copies.
std::map<ZqString, ZqString>& originals();

// The file that the user knows a drawing by.
const ZqString& knownFile(const ZqDbDatabase& drawing);

// Names that tell apart the drawings that are linked to this one: without endings, and with as much of their folders as
// that takes.
std::map<const ZqDbDatabase*, ZqString> linkNames(const ZqDbDatabase& drawing);

}
