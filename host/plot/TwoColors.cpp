#include "host/plot/TwoColors.h"

#include <algorithm>

namespace host {
namespace {

// Finds the pixels of lines and letters: they have enough ink, and a third of their surroundings is plain paper. In a
// dithered photo, there is some ink nearly everywhere.
std::vector<bool> findLines(const std::vector<uint8_t>& ink, size_t width, uint8_t enoughInk)
{
    constexpr size_t reach = 3, side = 2 * reach + 1; // of the square around a pixel
    const size_t height = ink.size() / width;
    std::vector<bool> lines(ink.size());
    std::vector<int> paper(width); // the number of pixels without ink in each column, in the last `side` rows
    for (size_t y = 0; y < height + reach; ++y) {
        for (size_t x = 0; x < width; ++x) {
            if (y < height) paper[x] += ink[y * width + x] == 0;
            if (y >= side) paper[x] -= ink[(y - side) * width + x] == 0;
        }
        int around = 0;
        for (size_t x = 0; y >= reach && x < width + reach; ++x) {
            if (x < width) around += paper[x];
            if (x >= side) around -= paper[x - side];
            if (x < reach) continue;
            const size_t center = (y - reach) * width + x - reach;
            lines[center] = ink[center] >= enoughInk && around >= int(side * side / 3);
        }
    }
    return lines;
}

}

std::vector<bool> findInkedPixels(const std::vector<uint8_t>& ink, size_t width, double shareOfOne)
{
    // A quarter is enough for a line. At half the size, a single pixel of the file covers as much, so it takes more.
    const auto enoughInk = uint8_t(255 * std::clamp(1.05 * shareOfOne, 0.25, 0.28));
    const std::vector<bool> lines = findLines(ink, width, enoughInk);
    // The same for lines without ink on large areas of ink, such as black lines if a scan has a broad black margin.
    std::vector<uint8_t> paper(ink);
    for (uint8_t& share : paper)
        share = uint8_t(255 - share);
    const std::vector<bool> gaps = findLines(paper, width, enoughInk);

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
            if (isEdge(gaps, paper[pixel], x, y)) {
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
