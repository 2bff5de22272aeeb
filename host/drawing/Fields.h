// The attributes of each element of a drawing file, in the order in which they are written; docs/drawing.md describes
// them. The reader and the writer share these lists: each of them is an `Io`. An optional attribute is not written
// while it has the default given here. With a Kind, the attribute holds the name of another object.
#pragma once

#include "host/drawing/Contents.h"
#include "host/drawing/Values.h"

#include <tuple>

namespace host {

// The places in a file where elements may stand, as bits. Each element is itself a place for the elements inside it.
namespace place {
enum : unsigned {
    top = 1,
    drawing = 2,
    block = 4,
    modelSpace = 8,
    sheet = 16,
    layout = modelSpace | sheet,
    insert = 32,
    extension = 64,
    text = 128,
    leaf = 256,
};
}

// The entities that a file can hold.
template<class T> struct EntityElement {
    std::string_view name;
    unsigned inside = place::block | place::layout;
};
inline constexpr std::tuple entityElements{
    EntityElement<ZqDbLine>{"line"},
    EntityElement<ZqDbPolyline>{"polyline"},
    EntityElement<ZqDbCircle>{"circle"},
    EntityElement<ZqDbArc>{"arc"},
    EntityElement<ZqDbHatch>{"hatch"},
    EntityElement<ZqDbText>{"text"},
    EntityElement<ZqDbAttributeDefinition>{"attdef"},
    EntityElement<ZqDbAttribute>{"attribute", place::insert},
    EntityElement<ZqDbBlockReference>{"insert"},
    EntityElement<ZqDbImage>{"image"},
    EntityElement<ZqDbViewport>{"viewport", place::sheet},
    EntityElement<ZqDbPolygonMesh>{"mesh"},
    EntityElement<ZqDb3dSolid>{"shell"},
};

inline constexpr std::string_view visibilityWords[] = {"yes", "no"};
inline constexpr std::string_view lengthWords[] = {"", "inches", "feet", "", "mm", "cm", "m"};
inline constexpr std::string_view plotWords[] = {"display", "extents", "", "", "window", "layout"};
inline constexpr std::string_view unitWords[] = {"inches", "mm"};
inline constexpr std::string_view turnWords[] = {"0", "90", "180", "270"};
inline constexpr std::string_view alignWords[] = {"left", "center", "right"};
inline constexpr std::string_view fileWords[] = {
    "image", "pointcloud", "qvx", "design", "pdf"}; // in the order of zqFileReferenceKeys

struct DrawingVariable {
    ZqText name;
    int ZqDbDatabase::*value;
    int defaultValue, min, max;
};
inline constexpr DrawingVariable drawingVariables[] = {
    {u"ATTMODE", &ZqDbDatabase::attmode, 1, 0, 2},
    {u"CVPORT", &ZqDbDatabase::cvport, 1, 1, 2},
    {u"FIELDEVAL", &ZqDbDatabase::fieldEval, 4, 0, 9999},
    {u"PREC3D", &ZqDbDatabase::precision3d, 2, 1, 6},
};

template<class Io> void fields(Io& io, ZqDbLinetypeTableRecord& linetype)
{
    io.optional("dashes", linetype.dashes, "");
}

template<class Io> void fields(Io& io, ZqDbTextStyleTableRecord& style)
{
    io.optional("font", style.fileName, "DejaVu Sans");
    io.optional("size", Size{style.textSize}, "0");
    io.optional("width", Size{style.xScale}, "1");
    io.optional("oblique", Degrees{style.obliquingAngle}, "0");
}

template<class Io> void fields(Io& io, ZqDbMaterial& material)
{
    io.optional("color", material.diffuse, "bylayer");
    io.optional("ambient", material.ambient, "bylayer");
    io.optional("specular", material.specular, "bylayer");
    io.optional("gloss", Percent{material.gloss}, "50");
    io.optional("transparency", Percent{material.transparency}, "0");
    io.optional("refraction", Size{material.refraction}, "1");
    io.optional("texture", Contents::images, material.texture, "");
    io.optional("mapping", Mapping{material.mapper}, "planar");
}

template<class Io> void fields(Io& io, ZqDbLayerTableRecord& layer)
{
    io.optional("color", layer.color, "7");
    io.optional("linetype", Contents::linetypes, layer.linetypeObjectId, "Continuous");
    io.optional("weight", Weight{layer.lineWeight}, "default");
    io.optional("transparency", layer.transparency, "0");
    io.optional("off", layer.isOff, "no");
    io.optional("frozen", layer.isFrozen, "no");
    io.optional("plot", layer.isPlottable, "yes");
    io.optional("material", Contents::materials, layer.materialId, "");
}

template<class Io> void fields(Io& io, ZqDbBlockTableRecord& block)
{
    io.optional("base", block.origin, "0 0");
    io.optional("path", FilePath{block.pathName, block.activePathName}, "");
}

template<class Io> void fields(Io& io, ZqDbFileReference& file)
{
    io.required("source", FilePath{file.sourceFileName, file.activeFileName});
}

template<class Io> void fields(Io& io, ZqDbPlotSettings& settings)
{
    io.optional("model", settings.modelType, "no");
    io.optional("config", settings.plotCfgName, "");
    io.optional("media", settings.canonicalMediaName, "");
    io.optional("paper", CustomPaper{settings}, "");
    io.optional("paperunits", Words{settings.plotPaperUnits, unitWords}, "mm");
    io.optional("plot", Words{settings.plotType, plotWords}, settings.modelType ? "extents" : "layout");
    io.optional("window", Area{settings.window}, "0 0 0 0");
    io.optional("scale", PlotScale{settings}, "fit");
    io.optional("origin", Pair{settings.originX, settings.originY}, "0 0");
    io.optional("centered", settings.centered, "no");
    io.optional("rotation", Words{settings.plotRotation, turnWords}, "0");
    io.optional("dpi", settings.rasterDPI, "-1");
}

template<class Io> void fields(Io& io, ZqDbLayout& layout)
{
    io.optional("tab", layout.tabOrder, "-1");
    io.optional("selected", layout.tabSelected, "no");
    fields(io, static_cast<ZqDbPlotSettings&>(layout));
}

// A `view` or `homeview` of model space.
template<class Io> void viewFields(Io& io, ZqDbViewport& view)
{
    io.optional("target", view.viewTarget, "0 0");
    io.optional("height", Size{view.height}, "0");
    io.optional("direction", Direction{view.viewDirection}, "0 0 1");
    io.optional("twist", Degrees{view.twist}, "0");
    io.optional("distance", Size{view.viewDistance}, "0");
}

template<class Io> void entityFields(Io& io, ZqDbEntity& entity)
{
    io.optional("layer", Contents::layers, entity.layerId, "0");
    io.optional("color", entity.color, "bylayer");
    io.optional("linetype", Contents::linetypes, entity.linetypeId, "ByLayer");
    io.optional("ltscale", Size{entity.linetypeScale}, "1");
    io.optional("weight", Weight{entity.lineWeight}, "bylayer");
    io.optional("transparency", entity.transparency, "bylayer");
    io.optional("visible", Words{entity.visibility, visibilityWords}, "yes");
    io.optional("normal", Direction{entity.normal}, "0 0 1");
    io.optional("material", Contents::materials, entity.materialId, "ByLayer");
}

template<class Io> void fields(Io& io, ZqDbPolygonMesh& mesh)
{
    io.required("columns", Whole{mesh.columns, 1, 1'000'000});
    io.required("points", PointList{mesh.points});
    io.optional("closed", mesh.closed, "no");
    io.optional("smooth", mesh.smooth, "no");
}

template<class Io> void fields(Io& io, ZqDb3dSolid& solid)
{
    io.required("points", PointList{solid.points});
    io.required("faces", Faces{solid.faces, solid.points});
    io.optional("smooth", solid.smooth, "no");
}

template<class Io> void fields(Io& io, ZqDbLine& line)
{
    io.required("from", line.start);
    io.required("to", line.end);
    io.optional("thickness", line.thickness, "0");
}

template<class Io> void fields(Io& io, ZqDbCircle& circle)
{
    io.required("at", circle.center);
    io.required("radius", Size{circle.radius});
    io.optional("thickness", circle.thickness, "0");
}

template<class Io> void fields(Io& io, ZqDbArc& arc)
{
    io.required("at", arc.center);
    io.required("radius", Size{arc.radius});
    io.required("start", Degrees{arc.startAngle});
    io.required("end", Degrees{arc.endAngle});
    io.optional("thickness", arc.thickness, "0");
}

template<class Io> void fields(Io& io, ZqDbPolyline& line)
{
    io.required("points", Corners{line.vertices});
    io.optional("bulges", Bulges{line.vertices}, "");
    io.optional("width", Width{line.vertices}, "");
    io.optional("widths", Widths{line.vertices}, "");
    io.optional("elevation", line.elevation, "0");
    io.optional("closed", line.closed, "no");
    io.optional("thickness", line.thickness, "0");
}

template<class Io> void fields(Io& io, ZqDbHatch& hatch)
{
    io.required("points", Corners{hatch.boundary});
    io.optional("bulges", Bulges{hatch.boundary}, "");
    io.optional("angle", Degrees{hatch.angle}, "0");
    io.optional("spacing", Size{hatch.spacing}, "0");
}

template<class Io> void fields(Io& io, ZqDbText& text)
{
    io.required("at", text.position);
    io.optional("height", Size{text.height}, "0");
    io.optional("rotation", Degrees{text.rotation}, "0");
    io.optional("width", Size{text.widthFactor}, "0");
    io.optional("oblique", Degrees{text.oblique}, "0");
    io.optional("style", Contents::textStyles, text.styleId, "Standard");
    io.optional("align", Words{text.horizontalMode, alignWords}, "left");
    io.optional("field", FieldName{text.field}, "");
}

template<class Io, class Attribute> void attributeFields(Io& io, Attribute& attribute)
{
    io.required("tag", attribute.tag);
    io.optional("invisible", attribute.isInvisible, "no");
    fields(io, static_cast<ZqDbText&>(attribute));
}
template<class Io> void fields(Io& io, ZqDbAttributeDefinition& attribute) { attributeFields(io, attribute); }
template<class Io> void fields(Io& io, ZqDbAttribute& attribute) { attributeFields(io, attribute); }

template<class Io> void fields(Io& io, ZqDbBlockReference& insert)
{
    io.required("block", Contents::blocks, insert.blockTableRecord);
    io.required("at", insert.position);
    io.optional("scale", insert.scale, "1");
    io.optional("rotation", Degrees{insert.rotation}, "0");
}

template<class Io> void fields(Io& io, ZqDbImage& image)
{
    io.required("file", Contents::images, image.definition);
    io.required("at", image.origin);
    io.required("u", image.u);
    io.required("v", image.v);
}

template<class Io> void fields(Io& io, ZqDbViewport& viewport)
{
    io.required("at", viewport.center);
    io.required("size", Pair{viewport.width, viewport.height});
    io.optional("target", viewport.viewTarget, "0 0");
    io.optional("direction", Direction{viewport.viewDirection}, "0 0 1");
    io.optional("scale", Ratio{viewport.customScale}, "1:1");
    io.optional("twist", Degrees{viewport.twist}, "0");
    io.optional("frozen", Contents::layers, viewport.frozenLayers);
    io.optional("on", viewport.isOn, "yes");
}

}
