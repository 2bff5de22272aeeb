#include "host/plot/TwoColors.h"

#include <algorithm>
#include <cstdlib>

namespace host {
namespace {

// Finds the pixels of lines and letters: they have enough ink, and a third of their surroundings is plain paper. In a
// dithered photo, there is some ink nearly everywhere.
//
// `paper` is the value of a pixel without ink: 0, or 255 to find lines without ink on large areas of ink.
std::vector<bool> findLines(const std::vector<uint8_t>& ink, size_t width, uint8_t enoughInk, uint8_t paper)
{
    constexpr size_t reach = 3, side = 2 * reach + 1; // of the square around a pixel
    const size_t height = ink.size() / width;
    std::vector<bool> lines(ink.size());
    std::vector<int> empty(width); // the number of pixels without ink in each column, in the last `side` rows
    for (size_t y = 0; y < height + reach; ++y) {
        for (size_t x = 0; x < width; ++x) {
            if (y < height) empty[x] += ink[y * width + x] == paper;
            if (y >= side) empty[x] -= ink[(y - side) * width + x] == paper;
        }
        int around = 0;
        for (size_t x = 0; y >= reach && x < width + reach; ++x) {
            if (x < width) around += empty[x];
            if (x >= side) around -= empty[x - side];
            if (x < reach) continue;
            const size_t center = (y - reach) * width + x - reach;
            lines[center] = std::abs(ink[center] - paper) >= enoughInk && around >= int(side * side / 3);
        }
    }
    return lines;
}

}

std::vector<bool> findInkedPixels(const std::vector<uint8_t>& ink, size_t width, double shareOfOne)
{
    // A quarter is enough for a line. At half the size, a single pixel of the file covers as much, so it takes more.
    const auto enoughInk = uint8_t(255 * std::clamp(1.05 * shareOfOne, 0.25, 0.28));
    const std::vector<bool> lines = findLines(ink, width, enoughInk, 0);
    // Black lines are such gaps if a scan has a broad black margin, because ink is the rarer colour.
    const std::vector<bool> gaps = findLines(ink, width, enoughInk, 255);

    // Whether a pixel has a faint part of a line beside it. Such a part would only make the edge of the line rough.
    const auto isEdge = [&](const std::vector<bool>& of, uint8_t share, size_t x, size_t y) {
        // False outside the image, also for -1, which becomes a huge number.
        const auto isLine = [&](size_t column, size_t row) {
            return column < width && row < of.size() / width && of[row * width + column];
        };
        return share > 0 && share < enoughInk &&
            (isLine(x - 1, y) || isLine(x + 1, y) || isLine(x, y - 1) || isLine(x, y + 1));
    };

    // Elsewhere, each pixel gets the nearer colour, and passes the difference on to the next pixel and the one below.
    // Every other row runs backwards, because the inked pixels would form diagonal stripes otherwise.
    std::vector<bool> inked = lines;
    std::vector<float> below(width);
    for (size_t y = 0; y < ink.size() / width; ++y) {
        float next = 0;
        for (size_t i = 0; i < width; ++i) {
            const size_t x = y % 2 == 0 ? i : width - 1 - i, pixel = y * width + x;
            const float wanted = float(ink[pixel]) / 255 + next + below[x];
            next = below[x] = 0;
            if (lines[pixel] || gaps[pixel] || isEdge(lines, ink[pixel], x, y)) continue;
            if (isEdge(gaps, uint8_t(255 - ink[pixel]), x, y)) {
                inked[pixel] = true;
                continue;
            }
            inked[pixel] = wanted >= 0.5F;
            next = below[x] = (wanted - float(inked[pixel])) / 2;
        }
    }
    return inked;
}

}
