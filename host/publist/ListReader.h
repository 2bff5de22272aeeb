// Reads the file of a publish list.
#pragma once

#include "host/api/PublishList.h"

namespace host {

// Both throw a std::runtime_error that says file, line and reason.
ZqPlDSDData readList(ZqText path);
ZqPlDSDData parseList(std::string_view text, ZqText path); // as if it came from that file

}
