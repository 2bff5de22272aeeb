#include "host/drawing/Values.h"
#include "host/drawing/Paper.h"
#include "host/runtime/Text.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

namespace host {
namespace {

constexpr double tooLarge = 1e12; // from about 1e13 on, doubles are not accurate to one thousandth
constexpr double degree = std::numbers::pi / 180;
constexpr int maxLineWeight = 1000; // hundredths of a millimetre
constexpr int maxTransparency = 90; // per cent

bool skipBlanks(std::string_view& text)
{
    while (!text.empty() && uint8_t(text.front()) <= ' ')
        text.remove_prefix(1);
    return !text.empty();
}

// Reads the next number and removes it from the text.
double take(std::string_view& text)
{
    if (!skipBlanks(text)) throw std::runtime_error("a number is missing");
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    text.remove_prefix(end - text.data());
    const bool ends = text.empty() || uint8_t(text.front()) <= ' ';
    if (error != std::errc() || !ends) throw std::runtime_error("not a number");
    if (!(std::abs(value) < tooLarge)) throw std::runtime_error("too large");
    return value;
}

double takeSize(std::string_view& text)
{
    const double value = take(text);
    if (value < 0) throw std::runtime_error("must not be negative");
    return value;
}

void finish(std::string_view text)
{
    if (skipBlanks(text)) throw std::runtime_error("too many values");
}

int wholeNumber(std::string_view text, int min, int max)
{
    int value = 0;
    if (!readNumber(text, value) || value < min || value > max)
        throw std::runtime_error("not a whole number from " + write(min) + " to " + write(max));
    return value;
}

// Reads a scale such as "1:50".
Scale takeRatio(std::string_view text)
{
    const size_t colon = text.find(':');
    if (colon == text.npos) throw std::runtime_error("not a scale such as 1:50");
    std::string_view paper = text.substr(0, colon), drawing = text.substr(colon + 1);
    const Scale scale{take(paper), take(drawing)};
    finish(paper);
    finish(drawing);
    if (!(scale.paper > 0 && scale.drawing > 0)) throw std::runtime_error("not a scale such as 1:50");
    return scale;
}

void append(std::string& text, double value)
{
    if (!text.empty()) text += ' ';
    text += write(value);
}

std::string joined(std::initializer_list<double> values)
{
    std::string text;
    for (const double value : values)
        append(text, value);
    return text;
}

}

void read(std::string_view text, double& value)
{
    value = take(text);
    finish(text);
}

std::string write(double value)
{
    if (!(std::abs(value) < tooLarge)) throw std::runtime_error("a number is too large");
    const bool tiny = value != 0 && std::abs(value) < 1e-9;
    char digits[64];
    const auto end = std::to_chars(digits, std::end(digits), value + 0.0, // turns -0 into 0
        tiny ? std::chars_format::scientific : std::chars_format::fixed);
    return {digits, end.ptr};
}

void read(std::string_view text, int& value) { value = wholeNumber(text, -1, 9999); }
std::string write(int value) { return std::to_string(value); }

void read(std::string_view text, bool& value)
{
    if (text != "yes" && text != "no") throw std::runtime_error("must be yes or no");
    value = text == "yes";
}
std::string write(bool value) { return value ? "yes" : "no"; }

void read(std::string_view text, ZqString& value) { value = QVXCore::toUtf16(text); }
std::string write(const ZqString& value) { return QVXCore::toUtf8(value); }

void read(std::string_view text, ZqArray<double>& value)
{
    while (skipBlanks(text))
        value.push_back(take(text));
}
std::string write(const ZqArray<double>& value)
{
    std::string text;
    for (const double number : value)
        append(text, number);
    return text;
}

void read(std::string_view text, ZqGePoint3d& value)
{
    value.x = take(text);
    value.y = take(text);
    value.z = skipBlanks(text) ? take(text) : 0;
    finish(text);
}
std::string write(const ZqGePoint3d& value)
{
    return value.z == 0 ? joined({value.x, value.y}) : joined({value.x, value.y, value.z});
}

void read(std::string_view text, ZqGeVector3d& value)
{
    ZqGePoint3d tip;
    read(text, tip);
    value = tip - ZqGePoint3d{};
}
std::string write(const ZqGeVector3d& value) { return write(ZqGePoint3d{} + value); }

void read(std::string_view text, ZqGeScale3d& value)
{
    value.sx = take(text);
    const bool same = !skipBlanks(text);
    value.sy = same ? value.sx : take(text);
    value.sz = skipBlanks(text) ? take(text) : same ? value.sx : 1;
    finish(text);
}
std::string write(const ZqGeScale3d& value)
{
    if (value.sx == value.sy && value.sx == value.sz) return write(value.sx);
    return value.sz == 1 ? joined({value.sx, value.sy}) : joined({value.sx, value.sy, value.sz});
}

void read(std::string_view text, ZqCmColor& value)
{
    uint32_t rgb = 0;
    int index = 0;
    if (text == "bylayer" || text == "byblock")
        value.value = uint32_t(text == "bylayer" ? zqByLayer : zqByBlock) << 24;
    else if (text.size() == 7 && text.front() == '#' && readNumber(text.substr(1), rgb, 16))
        value.value = uint32_t(zqByColor) << 24 | rgb;
    else if (readNumber(text, index) && index >= 1 && index <= 255)
        value.setColorIndex(index);
    else
        throw std::runtime_error("not a colour, such as 1 to 255 or #a0b0c0");
}
std::string write(const ZqCmColor& value)
{
    static constexpr char digits[] = "0123456789abcdef";
    switch (value.colorMethod()) {
    case zqByLayer:
        return "bylayer";
    case zqByBlock:
        return "byblock";
    case zqByColor: {
        std::string text = "#";
        for (int shift = 20; shift >= 0; shift -= 4)
            text += digits[value.value >> shift & 15];
        return text;
    }
    case zqByIndex:
        return write(std::clamp(value.colorIndex(), 1, 255));
    default:
        return "7";
    }
}

void read(std::string_view text, ZqCmTransparency& value)
{
    if (text == "bylayer" || text == "byblock")
        value.value = text == "bylayer" ? 0 : 0x01000000;
    else
        value.setAlpha(int(std::lround(255 * (100 - wholeNumber(text, 0, maxTransparency)) / 100.0)));
}
std::string write(const ZqCmTransparency& value)
{
    if (value.isByLayer()) return "bylayer";
    if (value.isByBlock()) return "byblock";
    return write(std::min(maxTransparency, int(std::lround(100 * (1 - value.alphaPercent())))));
}

void read(std::string_view text, const Whole& value) { value.value = wholeNumber(text, value.min, value.max); }

void read(std::string_view text, const Size& value)
{
    value.value = takeSize(text);
    finish(text);
}
std::string write(const Whole& value) { return write(value.value); }
std::string write(const Size& value) { return write(value.value); }

void read(std::string_view text, const Degrees& value)
{
    read(text, value.radians);
    value.radians *= degree;
}
std::string write(const Degrees& value)
{
    const double exact = value.radians / degree;
    const double rounded = std::round(exact * 1e9) / 1e9; // 45, not 45.00000000000001
    return write(rounded * degree == value.radians ? rounded : exact);
}

void read(std::string_view text, const Direction& value)
{
    read(text, value.vector);
    const double length = value.vector.length();
    if (!(length > 0)) throw std::runtime_error("a direction cannot be 0 0 0");
    if (std::abs(length - 1) > 1e-12) value.vector.normalize();
}
std::string write(const Direction& value) { return joined({value.vector.x, value.vector.y, value.vector.z}); }

void read(std::string_view text, const Pair& value)
{
    value.first = take(text);
    value.second = take(text);
    finish(text);
}
std::string write(const Pair& value) { return joined({value.first, value.second}); }

void read(std::string_view text, const Area& value)
{
    for (double& corner : value.corners)
        corner = take(text);
    finish(text);
}
std::string write(const Area& value)
{
    const auto& c = value.corners;
    return joined({c[0], c[1], c[2], c[3]});
}

void read(std::string_view text, const Ratio& value)
{
    const Scale scale = takeRatio(text);
    value.value = scale.paper / scale.drawing;
}
std::string write(const Ratio& value)
{
    const double inverse = std::round(1e9 / value.value) / 1e9;
    return value.value < 1 && 1 / inverse == value.value ? "1:" + write(inverse) : write(value.value) + ":1";
}

void read(std::string_view text, const Weight& value)
{
    if (text == "bylayer")
        value.hundredths = zqWeightByLayer;
    else if (text == "byblock")
        value.hundredths = zqWeightByBlock;
    else
        value.hundredths = text == "default" ? int(zqWeightDefault) : wholeNumber(text, 0, maxLineWeight);
}
std::string write(const Weight& value)
{
    static constexpr const char* words[] = {"default", "byblock", "bylayer"};
    return value.hundredths < 0 ? words[std::max(value.hundredths, -3) + 3] : write(value.hundredths);
}

void read(std::string_view text, const Words& value)
{
    const auto found = std::find(value.words.begin(), value.words.end(), text);
    if (found == value.words.end() || text.empty()) {
        std::string all;
        for (const std::string_view word : value.words)
            if (!word.empty()) (all += all.empty() ? "must be one of " : ", ") += word;
        throw std::runtime_error(all);
    }
    value.value = int(found - value.words.begin());
}
std::string write(const Words& value)
{
    const bool known = value.value >= 0 && size_t(value.value) < value.words.size();
    return std::string(known ? value.words[value.value] : "");
}

void read(std::string_view text, const FilePath& value) { read(text, value.path); }

void read(std::string_view text, const FieldName& value)
{
    static constexpr std::string_view words[] = {"file", "path", "layout", "date"};
    int index = 0;
    read(text, Words{index, words});
    read(text, value.name);
}
std::string write(const FieldName& value) { return write(value.name); }

void read(std::string_view text, const PlotScale& value)
{
    const Scale scale = text == "fit" ? Scale{0, 1} : takeRatio(text);
    const auto standard = standardScales();
    const auto found = std::find_if(standard.begin(), standard.end(),
        [&scale](const Scale& other) { return other.paper == scale.paper && other.drawing == scale.drawing; });
    value.settings.useStandardScale = found != standard.end();
    value.settings.stdScaleType = found != standard.end() ? int(found - standard.begin()) : 0;
    value.settings.scaleNumerator = text == "fit" ? 1 : scale.paper;
    value.settings.scaleDenominator = scale.drawing;
}
std::string write(const PlotScale& value)
{
    const ZqDbPlotSettings& settings = value.settings;
    if (!(settings.plotScale() > 0)) return "fit";
    const Scale scale = settings.useStandardScale ? standardScales()[settings.stdScaleType]
                                                  : Scale{settings.scaleNumerator, settings.scaleDenominator};
    return write(scale.paper) + ":" + write(scale.drawing);
}

void read(std::string_view text, const CustomPaper& value)
{
    if (text.empty()) return;
    value.settings.paperWidth = takeSize(text);
    value.settings.paperHeight = takeSize(text);
    finish(text);
}
std::string write(const CustomPaper& value)
{
    const ZqDbPlotSettings& settings = value.settings;
    const bool known = settings.paperWidth == 0 || findPaper(settings.canonicalMediaName);
    return known ? "" : joined({settings.paperWidth, settings.paperHeight});
}

void read(std::string_view text, const Corners& value)
{
    value.vertices.reserve(std::count(text.begin(), text.end(), ' ') / 2 + 1);
    while (skipBlanks(text)) {
        const double x = take(text);
        value.vertices.push_back({x, take(text)});
    }
    if (value.vertices.size() < 2) throw std::runtime_error("at least two points are needed");
}
std::string write(const Corners& value)
{
    std::string text;
    for (const auto& vertex : value.vertices) {
        append(text, vertex.x);
        append(text, vertex.y);
    }
    return text;
}

void read(std::string_view text, const Bulges& value)
{
    for (auto& vertex : value.vertices)
        vertex.bulge = take(text);
    finish(text);
}
std::string write(const Bulges& value)
{
    std::string text;
    bool any = false;
    for (const auto& vertex : value.vertices) {
        append(text, vertex.bulge);
        any |= vertex.bulge != 0;
    }
    return any ? text : "";
}

void read(std::string_view text, const Width& value)
{
    const double width = takeSize(text);
    finish(text);
    for (auto& vertex : value.vertices)
        vertex.startWidth = vertex.endWidth = width;
}
std::string write(const Width& value)
{
    const double width = value.vertices.empty() ? 0 : value.vertices.front().startWidth;
    const bool same = std::all_of(value.vertices.begin(), value.vertices.end(),
        [width](const auto& vertex) { return vertex.startWidth == width && vertex.endWidth == width; });
    return same && width != 0 ? write(width) : "";
}

void read(std::string_view text, const Widths& value)
{
    for (auto& vertex : value.vertices) {
        vertex.startWidth = takeSize(text);
        vertex.endWidth = takeSize(text);
    }
    finish(text);
}
std::string write(const Widths& value)
{
    if (!write(Width{value.vertices}).empty()) return {};
    std::string text;
    bool any = false;
    for (const auto& vertex : value.vertices) {
        append(text, vertex.startWidth);
        append(text, vertex.endWidth);
        any |= vertex.startWidth != 0 || vertex.endWidth != 0;
    }
    return any ? text : "";
}

void read(std::string_view text, const Percent& value) { value.part = wholeNumber(text, 0, 100) / 100.0; }
std::string write(const Percent& value) { return write(int(std::lround(value.part * 100))); }

enum { cylinder = 3, sphere };
inline constexpr std::string_view mappingWords[] = {"", "planar", "box", "cylinder", "sphere"};

void read(std::string_view text, const Mapping& value)
{
    const size_t end = text.find(' ');
    read(text.substr(0, end), Words{value.mapper.projection, mappingWords});
    text.remove_prefix(std::min(end, text.size()));
    double size = skipBlanks(text) ? takeSize(text) : 0;
    finish(text);
    value.mapper.autoTransform = size > 0 ? 0 : 2;
    if (size <= 0) return;
    // On a cylinder or a sphere, one image always goes all the way round.
    const double part = 1 / size, around = value.mapper.projection < cylinder ? part : 1;
    value.mapper.transform.setToScaling({around, value.mapper.projection == sphere ? 1 : part, part});
}
std::string write(const Mapping& value)
{
    std::string text(mappingWords[value.mapper.projection]);
    if (value.mapper.autoTransform == 0) {
        // The reader stores 1 / size. Write 1.2 instead of 1.2000000000000002 if it gives the same value.
        const double part = value.mapper.transform.entry[2][2], rounded = std::round(1e9 / part) / 1e9;
        append(text, 1 / rounded == part ? rounded : 1 / part);
    }
    return text;
}

void read(std::string_view text, const PointList& value)
{
    while (skipBlanks(text)) {
        const size_t end = std::min(text.find(';'), text.size());
        read(text.substr(0, end), value.points.emplace_back());
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}
std::string write(const PointList& value)
{
    std::string text;
    for (const ZqGePoint3d& point : value.points)
        (text += text.empty() ? "" : "; ") += write(point);
    return text;
}

void read(std::string_view text, const Faces& value)
{
    while (skipBlanks(text)) {
        const size_t end = std::min(text.find(';'), text.size()), count = value.list.size();
        std::string_view face = text.substr(0, end);
        value.list.push_back(0);
        while (skipBlanks(face)) {
            const double corner = take(face);
            if (!(corner >= 0 && corner < double(value.points.size()) && corner == std::floor(corner)))
                throw std::runtime_error("there is no point " + write(corner));
            value.list.push_back(int(corner));
            ++value.list[count];
        }
        if (value.list[count] < 3) throw std::runtime_error("a face needs at least three corners");
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}
std::string write(const Faces& value)
{
    std::string text;
    for (size_t i = 0; i < value.list.size(); i += value.list[i] + 1) {
        text += text.empty() ? "" : ";";
        for (int j = 1; j <= value.list[i]; ++j)
            append(text, value.list[i + j]);
    }
    return text;
}

}
