#include "host/plot/Markup.h"
#include "host/plot/PageMarkup.h"
#include "host/runtime/Text.h"

#include <cmath>
#include <cstdio>

namespace host {

void Markup::putSteps(long number, int steps)
{
    if (number < 0) put("-");
    number = std::abs(number);
    put(number / steps);
    long rest = number % steps;
    if (rest != 0) put(".");
    for (; rest != 0; rest %= steps) {
        steps /= 10;
        put(rest / steps);
    }
}

void Markup::putEscaped(std::string_view utf8) { appendEscaped(text, utf8, false); }

void Markup::putColor(std::string_view before, const DisplayList::Pen& pen)
{
    const uint32_t alpha = uint32_t(std::lround(pen.opacity * 255));
    const uint32_t red = pen.color & 0xFF, green = pen.color >> 8 & 0xFF, blue = pen.color >> 16 & 0xFF;
    char digits[9];
    std::snprintf(digits, sizeof digits, "%08X", alpha << 24 | red << 16 | green << 8 | blue);
    put(before, "#", alpha == 255 ? digits + 2 : digits, "\"");
}

void Markup::putTransform(const PlaneMatrix& m, double width, double height, double slant)
{
    const double xx = m.xx / width / pageUnit, yx = -m.yx / width / pageUnit;
    const double xy = -m.xy / height / pageUnit + slant * xx, yy = m.yy / height / pageUnit + slant * yx;
    put(" RenderTransform=\"", xx, ",", yx, ",", xy, ",", yy, ",", m.x0 / pageUnit, ",", (height_ - m.y0) / pageUnit,
        "\"");
}

std::string Markup::nameOf(int image, const ImageFile& file)
{
    return "image" + std::to_string(image + 1) + (file.isPhoto ? ".jpg" : ".png");
}

void Markup::putImage(int index, const ImageFile& file, PlaneMatrix m, double opacity)
{
    m.x0 += m.xy, m.y0 += m.yy; // the first row of pixels is at the top
    put("<Path Data=\"M0,0l", file.width, ",0 0,", file.height, " -", file.width, ",0z\"");
    if (opacity < 1) put(" Opacity=\"", opacity, "\"");
    putTransform(m, file.width, file.height);
    put("><Path.Fill><ImageBrush ImageSource=\"", nameOf(index, file), "\"");
    for (const char* const box : {"Viewbox", "Viewport"})
        put(" ", box, "=\"0,0,", file.width, ",", file.height, "\" ", box, "Units=\"Absolute\"");
    put("/></Path.Fill></Path>");
}

}
