// Writes the file of a publish list.
#pragma once

#include "host/api/PublishList.h"

namespace host {

// Returns the text of the file. `path` is where the file will be, so that paths in the list can be relative to it.
std::string listText(ZqPlDSDData list, ZqText path);

}
