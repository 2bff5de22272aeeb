// The examples in docs/ are read by tests, so that they stay true.
#pragma once

#include "TempFolder.h"

// The fenced block of a page that begins with this text; empty when there is none.
inline std::string example(const std::string& page, const std::string& start)
{
    const std::string text = readFile("docs/" + page), fence = "\n```";
    const std::size_t place = text.find("\n" + start);
    return place == text.npos ? "" : text.substr(place + 1, text.find(fence, place) - place);
}
