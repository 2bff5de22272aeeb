// Reads the file of a publish list.
#pragma once

#include "host/api/PublishList.h"

namespace host {

// Both throw a std::runtime_error with the file, the line and the reason.
ZqPlDSDData readList(ZqText path);
ZqPlDSDData parseList(std::string_view text, ZqText path); // `path` is the file that contains the text

}
