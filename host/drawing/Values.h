// Converts the values of a drawing from and to the text of its file. If a value cannot be read or written, a
// std::runtime_error tells the reason.
#pragma once

#include "host/api/Entities.h"
#include "host/api/Layouts.h"

#include <span>
#include <string>
#include <string_view>

namespace host {

// These wrappers select a text format where the type of the value alone doesn't determine it.
struct Whole {
    int& value;
    int min, max;
};
struct Size {
    double& value; // not below 0
};
struct Degrees {
    double& radians;
};
struct Direction {
    ZqGeVector3d& vector; // of length 1
};
struct Pair {
    double &first, &second;
};
struct Area {
    double (&corners)[4];
};
struct Ratio {
    double& value; // "1:50"
};
struct Weight {
    int& hundredths;
};
struct Words {
    int& value;
    std::span<const std::string_view> words; // indexed by value; empty for values that are not in use
};
struct FilePath {
    ZqString& path;
    const ZqString& found; // the absolute path where the file was found
};
struct FieldName {
    ZqString& name; // "file", "path", "layout" or "date"
};
struct Percent {
    double& part; // from 0 to 1
};
struct Mapping {
    ZqGiMapper& mapper; // "box 1200": the projection, and the size of one image in drawing units
};
struct PointList {
    ZqArray<ZqGePoint3d>& points; // "0 0; 0 0 100"
};
struct Faces {
    ZqArray<int>& list; // "0 1 2; 2 1 3"
    const ZqArray<ZqGePoint3d>& points;
};
struct PlotScale {
    ZqDbPlotSettings& settings;
};
struct CustomPaper {
    ZqDbPlotSettings& settings; // "2000 600": width and height; empty for a paper that the host knows by its name
};

// The attributes of a polyline's vertices. Corners must be read first, because it creates the vertices. The others have
// empty text when all their values are 0.
using Vertices = ZqArray<ZqDbPolyline::Vertex>;
struct Corners {
    Vertices& vertices;
};
struct Bulges {
    Vertices& vertices;
};
struct Width {
    Vertices& vertices; // one width for the whole line; also empty when the width varies
};
struct Widths {
    Vertices& vertices; // two for each vertex: where its segment starts and ends
};

void read(std::string_view text, double& value);
void read(std::string_view text, int& value);
void read(std::string_view text, bool& value);
void read(std::string_view text, ZqString& value);
void read(std::string_view text, ZqArray<double>& value);
void read(std::string_view text, ZqGePoint3d& value);
void read(std::string_view text, ZqGeVector3d& value);
void read(std::string_view text, ZqGeScale3d& value);
void read(std::string_view text, ZqCmColor& value);
void read(std::string_view text, ZqCmTransparency& value);
void read(std::string_view text, const Whole& value);
void read(std::string_view text, const Size& value);
void read(std::string_view text, const Degrees& value);
void read(std::string_view text, const Direction& value);
void read(std::string_view text, const Pair& value);
void read(std::string_view text, const Area& value);
void read(std::string_view text, const Ratio& value);
void read(std::string_view text, const Weight& value);
void read(std::string_view text, const Words& value);
void read(std::string_view text, const FilePath& value);
void read(std::string_view text, const FieldName& value);
void read(std::string_view text, const Percent& value);
void read(std::string_view text, const Mapping& value);
void read(std::string_view text, const PointList& value);
void read(std::string_view text, const Faces& value);
void read(std::string_view text, const PlotScale& value);
void read(std::string_view text, const CustomPaper& value);
void read(std::string_view text, const Corners& value);
void read(std::string_view text, const Bulges& value);
void read(std::string_view text, const Width& value);
void read(std::string_view text, const Widths& value);

std::string write(double value);
std::string write(int value);
std::string write(bool value);
std::string write(const ZqString& value);
std::string write(const ZqArray<double>& value);
std::string write(const ZqGePoint3d& value);
std::string write(const ZqGeVector3d& value);
std::string write(const ZqGeScale3d& value);
std::string write(const ZqCmColor& value);
std::string write(const ZqCmTransparency& value);
std::string write(const Whole& value);
std::string write(const Size& value);
std::string write(const Degrees& value);
std::string write(const Direction& value);
std::string write(const Pair& value);
std::string write(const Area& value);
std::string write(const Ratio& value);
std::string write(const Weight& value);
std::string write(const Words& value);
std::string write(const FieldName& value);
std::string write(const Percent& value);
std::string write(const Mapping& value);
std::string write(const PointList& value);
std::string write(const Faces& value);
std::string write(const PlotScale& value);
std::string write(const CustomPaper& value);
std::string write(const Corners& value);
std::string write(const Bulges& value);
std::string write(const Width& value);
std::string write(const Widths& value);

}
