// Checks PDF and XPS files with the programs that people use to read them.
#pragma once

#include "TempFolder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <sstream>
#include <utility>
#include <vector>

// Returns the output of a command. The test fails if the program is missing or fails.
inline std::string outputOf(const std::string& command)
{
    std::string output;
    FILE* const pipe = popen(command.c_str(), "r");
    char bytes[4096];
    for (size_t count; (count = fread(bytes, 1, sizeof bytes, pipe)) > 0;)
        output.append(bytes, count);
    EXPECT_EQ(pclose(pipe), 0) << command;
    return output;
}

inline std::string pdfText(const std::string& file) { return outputOf("pdftotext -layout '" + file + "' -"); }
inline std::string xpsText(const std::string& file) { return outputOf("mutool draw -q -F txt '" + file + "' 2>&1"); }

// Width and height of each page in millimetres.
inline std::vector<std::pair<double, double>> pageSizes(const std::string& file)
{
    std::istringstream lines(outputOf("pdfinfo -f 1 -l 9999 '" + file + "'"));
    std::vector<std::pair<double, double>> sizes;
    double width, height;
    for (std::string line; std::getline(lines, line);)
        if (std::sscanf(line.c_str(), "Page %*d size: %lf x %lf", &width, &height) == 2)
            sizes.emplace_back(width / 72 * 25.4, height / 72 * 25.4);
    return sizes;
}

// One page of a PDF or XPS file, rendered as an image. Coordinates are in millimetres from the lower left corner.
class PdfPage {
public:
    explicit PdfPage(const std::string& file, int page = 1, bool useMutool = false)
    {
        const bool isXps = file.ends_with(".xps");
        const std::string number = std::to_string(page);
        const std::string picture =
            outputOf(isXps || useMutool ? "mutool draw -q -r 254 -F ppm -o - '" + file + "' " + number + " 2>/dev/null"
                                        : "pdftoppm -r 254 -f " + number + " -l " + number + " '" + file + "'");
        int start = 0;
        std::sscanf(picture.c_str(), "P6 %d %d 255%n", &width_, &height_, &start);
        pixels_ = picture.substr(std::min(picture.size(), size_t(start) + 1));
        EXPECT_EQ(pixels_.size(), size_t(width_) * height_ * 3);
        if (isXps) addLastRows(file, page);
    }

    // Returns 0xRRGGBB.
    uint32_t color(double x, double y) const
    {
        return pixel(int(x * perMillimetre), height_ - 1 - int(y * perMillimetre));
    }

    struct Box {
        double left, bottom, right, top;
    };

    // The bounding box of everything in the area that is not white.
    Box ink(Box area) const
    {
        int left = width_, right = 0, top = height_, bottom = 0;
        for (int y = height_ - int(area.top * perMillimetre); y < height_ - int(area.bottom * perMillimetre); ++y)
            for (int x = int(area.left * perMillimetre); x < std::min(width_, int(area.right * perMillimetre)); ++x)
                if (pixel(x, y) != 0xFFFFFF) {
                    left = std::min(left, x), right = std::max(right, x + 1);
                    top = std::min(top, y), bottom = std::max(bottom, y + 1);
                }
        return {left / perMillimetre, (height_ - bottom) / perMillimetre, right / perMillimetre,
            (height_ - top) / perMillimetre};
    }

    // Counts the dark pixels that have nothing near them on the other page.
    int strayInk(const PdfPage& other) const
    {
        constexpr int near = 2;
        int stray = 0;
        for (int y = near; y < std::min(height_, other.height_) - near; ++y)
            for (int x = near; x < std::min(width_, other.width_) - near; ++x) {
                if (brightness(x, y) > 400) continue;
                bool found = false;
                for (int i = 0; i < (2 * near + 1) * (2 * near + 1) && !found; ++i)
                    found = other.brightness(x - near + i % (2 * near + 1), y - near + i / (2 * near + 1)) < 700;
                stray += !found;
            }
        return stray;
    }

private:
    static constexpr double perMillimetre = 10;

    // The XPS viewer rounds the height of a page down, so rows may be missing. Adds them as white pixels.
    void addLastRows(const std::string& file, int page)
    {
        std::istringstream heights(outputOf("unzip -p '" + file + "' '*.fpage' | grep -o ' Height=\"[0-9.]*'"));
        std::string height;
        for (int i = 0; i < page; ++i)
            std::getline(heights, height);
        height_ = int(std::lround(std::stod(height.substr(height.find('"') + 1)) / 96 * 25.4 * perMillimetre));
        pixels_.resize(size_t(width_) * height_ * 3, '\xFF');
    }

    int brightness(int x, int y) const // from 0 for black to 765 for white
    {
        const uint32_t rgb = pixel(x, y);
        return int((rgb >> 16) + (rgb >> 8 & 0xFF) + (rgb & 0xFF));
    }

    uint32_t pixel(int x, int y) const
    {
        const auto* const at = reinterpret_cast<const uint8_t*>(&pixels_[(size_t(y) * width_ + x) * 3]);
        return at[0] << 16 | at[1] << 8 | at[2];
    }

    int width_ = 0;
    int height_ = 0;
    std::string pixels_;
};

// Expects that everything in `area` that is not white has `expected` as its bounding box.
inline void expectInk(const PdfPage& page, PdfPage::Box area, PdfPage::Box expected, double tolerance = 0.11)
{
    SCOPED_TRACE(testing::Message() << "from " << area.left << ", " << area.bottom);
    const PdfPage::Box ink = page.ink(area);
    EXPECT_NEAR(ink.left, expected.left, tolerance);
    EXPECT_NEAR(ink.bottom, expected.bottom, tolerance);
    EXPECT_NEAR(ink.right, expected.right, tolerance);
    EXPECT_NEAR(ink.top, expected.top, tolerance);
}
