// Helpers for reading and writing the host's own text files.
#pragma once

#include "host/api/Types.h"

#include <iosfwd>

namespace host {

// Returns the contents of a file. Throws a std::runtime_error with the reason if the file cannot be read or has more
// than `maxBytes` bytes.
std::string wholeFile(ZqText path, uint64_t maxBytes);
std::string wholeFile(int descriptor, uint64_t maxBytes);

// Reads a line, and returns false at the end of the file. Removes what some editors add: a carriage return at the end
// of the line, and a byte order mark at its beginning.
bool nextLine(std::istream& in, std::string& line);
void normalizeLine(std::string& line); // removes the same from a line that was not read by nextLine()

// Returns why a line is not text, or nothing if it is. Tabs are the only control characters that are allowed.
std::string textError(std::string_view line);

// Characters that have a special meaning in a file are written as "%" and two hexadecimal digits.
std::string escaped(char character);
std::string unescape(std::string_view text);

}
