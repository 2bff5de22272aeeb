// Shared by the readers and writers of the host's own text files.
#pragma once

#include "host/api/Types.h"

#include <iosfwd>

namespace host {

// The bytes of a file. Throws a std::runtime_error that says why it cannot be read, or that there are more than
// allowed.
std::string wholeFile(ZqText path, uint64_t most);

// False at the end. Lines may end as on any system, and begin with the byte order mark of some editors.
bool nextLine(std::istream& in, std::string& line);
void tidyLine(std::string& line); // the same for one that was read otherwise

// A sign that has a meaning for the file is written as "%" and two hexadecimal digits.
std::string escaped(char sign);
std::string unescape(std::string_view text);

}
