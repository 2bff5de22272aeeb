// Builds XPS markup by appending to a text. Has the functions that lines, letters and images share.
#pragma once

#include "host/plot/PageImages.h"

#include <charconv>
#include <string>
#include <string_view>

namespace host {

class Markup {
public:
    explicit Markup(double height) : height_(height) {} // of the page

    std::string text;

    void put(std::string_view more) { text += more; }
    void put(int number) { putNumber(number); }
    void put(long number) { putNumber(number); }
    void put(double number) { putNumber(number, std::chars_format::general, 7); }
    template<class First, class Second, class... More>
    void put(const First& first, const Second& second, const More&... more)
    {
        put(first);
        put(second, more...);
    }

    void putSteps(long number, int steps); // writes number / steps as a decimal; steps is a power of ten
    void putEscaped(std::string_view utf8);

    void putColor(std::string_view before, const DisplayList::Pen& pen);

    // Writes the matrix as an attribute, for contents whose y axis points down. The unit square of the matrix
    // corresponds to this width and height in the contents.
    void putTransform(const PlaneMatrix& m, double width, double height, double slant = 0);

    void putImage(int index, const ImageFile& file, PlaneMatrix m, double opacity);
    static std::string nameOf(int image, const ImageFile& file);

private:
    template<class Number, class... Format> void putNumber(Number number, Format... format)
    {
        char digits[32];
        text.append(digits, std::to_chars(digits, std::end(digits), number, format...).ptr);
    }

    const double height_;
};

}
