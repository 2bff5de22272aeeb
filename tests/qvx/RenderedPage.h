// Shows packages in another program, to check what XPS viewers display.
#pragma once

#include "Packages.h"

#include <gtest/gtest.h>

#include <cstdio>

// A page as an XPS viewer draws it, at 96 pixels per inch.
class RenderedPage {
public:
    RenderedPage(const std::string& path, int page)
    {
        const TempFolder folder;
        const std::string image = folder / "page.ppm";
        EXPECT_EQ(run("mutool draw -r 96 -o " + image + " " + path + " " + std::to_string(page)), 0);
        picture_ = readFile(image);
        std::sscanf(picture_.c_str(), "P6 %d %d 255", &width, &height);
    }
    int colorAt(int x, int y) const // returns 0xRRGGBB
    {
        const std::size_t place = picture_.size() - 3 * (std::size_t(width) * height - std::size_t(width) * y - x);
        const auto byte = [&](int i) { return static_cast<unsigned char>(picture_.at(place + i)); };
        return byte(0) << 16 | byte(1) << 8 | byte(2);
    }

    int width = 0, height = 0;

private:
    std::string picture_;
};
