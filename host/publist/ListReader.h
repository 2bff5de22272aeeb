// Reads the file of a publish list.
#pragma once

#include "host/api/PublishList.h"

namespace host {

ZqPlDSDData readList(ZqText path); // throws a std::runtime_error that says file, line and reason

}
