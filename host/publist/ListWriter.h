// Writes the file of a publish list.
#pragma once

#include "host/api/PublishList.h"

namespace host {

std::string listText(ZqPlDSDData list, ZqText path); // as it is to stand in a file at that path

}
