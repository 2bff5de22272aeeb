// Gives tests the examples from the pages in docs/, so that a test fails when an example is no longer correct.
#pragma once

#include "TempFolder.h"

// Returns the code block that begins with `start`, or an empty string if the page has none.
inline std::string example(const std::string& page, const std::string& start)
{
    const std::string text = readFile("docs/" + page), fence = "\n```";
    const std::size_t place = text.find("\n" + start);
    return place == text.npos ? "" : text.substr(place + 1, text.find(fence, place) - place);
}
