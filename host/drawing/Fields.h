// The attributes of each element of a drawing file, in the order in which they are written; docs/drawing.md describes
// them. The reader and the writer share these lists: each of them is an `Io`. Its need() is for a required attribute,
// its may() for an optional one, which is not written while it has the default given here. With a Kind, the attribute
// holds the name of another object.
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
    int start, least, most;
};
inline constexpr DrawingVariable drawingVariables[] = {
    {u"ATTMODE", &ZqDbDatabase::attmode, 1, 0, 2},
    {u"CVPORT", &ZqDbDatabase::cvport, 1, 1, 2},
    {u"FIELDEVAL", &ZqDbDatabase::fieldEval, 4, 0, 9999},
    {u"PREC3D", &ZqDbDatabase::precision3d, 2, 1, 6},
};

template<class Io> void fields(Io& io, ZqDbLinetypeTableRecord& linetype) { io.may("dashes", linetype.dashes, ""); }

template<class Io> void fields(Io& io, ZqDbTextStyleTableRecord& style)
{
    io.may("font", style.fileName, "DejaVu Sans");
    io.may("size", Size{style.textSize}, "0");
    io.may("width", Size{style.xScale}, "1");
    io.may("oblique", Degrees{style.obliquingAngle}, "0");
}

template<class Io> void fields(Io& io, ZqDbMaterial& material)
{
    io.may("color", material.diffuse, "bylayer");
    io.may("ambient", material.ambient, "bylayer");
    io.may("specular", material.specular, "bylayer");
    io.may("gloss", Percent{material.gloss}, "50");
    io.may("transparency", Percent{material.transparency}, "0");
    io.may("refraction", Size{material.refraction}, "1");
    io.may("texture", Contents::images, material.texture, "");
    io.may("mapping", Mapping{material.mapper}, "planar");
}

template<class Io> void fields(Io& io, ZqDbLayerTableRecord& layer)
{
    io.may("color", layer.color, "7");
    io.may("linetype", Contents::linetypes, layer.linetypeObjectId, "Continuous");
    io.may("weight", Weight{layer.lineWeight}, "default");
    io.may("transparency", layer.transparency, "0");
    io.may("off", layer.isOff, "no");
    io.may("frozen", layer.isFrozen, "no");
    io.may("plot", layer.isPlottable, "yes");
    io.may("material", Contents::materials, layer.materialId, "");
}

template<class Io> void fields(Io& io, ZqDbBlockTableRecord& block)
{
    io.may("base", block.origin, "0 0");
    io.may("path", FilePath{block.pathName, block.activePathName}, "");
}

template<class Io> void fields(Io& io, ZqDbFileReference& file)
{
    io.need("source", FilePath{file.sourceFileName, file.activeFileName});
}

template<class Io> void fields(Io& io, ZqDbPlotSettings& settings)
{
    io.may("model", settings.modelType, "no");
    io.may("config", settings.plotCfgName, "");
    io.may("media", settings.canonicalMediaName, "");
    io.may("paper", OwnPaper{settings}, "");
    io.may("paperunits", Words{settings.plotPaperUnits, unitWords}, "mm");
    io.may("plot", Words{settings.plotType, plotWords}, settings.modelType ? "extents" : "layout");
    io.may("window", Area{settings.window}, "0 0 0 0");
    io.may("scale", PlotScale{settings}, "fit");
    io.may("origin", Pair{settings.originX, settings.originY}, "0 0");
    io.may("centered", settings.centered, "no");
    io.may("rotation", Words{settings.plotRotation, turnWords}, "0");
    io.may("dpi", settings.rasterDPI, "-1");
}

template<class Io> void fields(Io& io, ZqDbLayout& layout)
{
    io.may("tab", layout.tabOrder, "-1");
    io.may("selected", layout.tabSelected, "no");
    fields(io, static_cast<ZqDbPlotSettings&>(layout));
}

// A `view` or `homeview` of model space.
template<class Io> void viewFields(Io& io, ZqDbViewport& view)
{
    io.may("target", view.viewTarget, "0 0");
    io.may("height", Size{view.height}, "0");
    io.may("direction", Direction{view.viewDirection}, "0 0 1");
    io.may("twist", Degrees{view.twist}, "0");
    io.may("distance", Size{view.viewDistance}, "0");
}

template<class Io> void entityFields(Io& io, ZqDbEntity& entity)
{
    io.may("layer", Contents::layers, entity.layerId, "0");
    io.may("color", entity.color, "bylayer");
    io.may("linetype", Contents::linetypes, entity.linetypeId, "ByLayer");
    io.may("ltscale", Size{entity.linetypeScale}, "1");
    io.may("weight", Weight{entity.lineWeight}, "bylayer");
    io.may("transparency", entity.transparency, "bylayer");
    io.may("visible", Words{entity.visibility, visibilityWords}, "yes");
    io.may("normal", Direction{entity.normal}, "0 0 1");
    io.may("material", Contents::materials, entity.materialId, "ByLayer");
}

template<class Io> void fields(Io& io, ZqDbPolygonMesh& mesh)
{
    io.need("columns", Whole{mesh.columns, 1, 1'000'000});
    io.need("points", Places{mesh.points});
    io.may("closed", mesh.closed, "no");
    io.may("smooth", mesh.smooth, "no");
}

template<class Io> void fields(Io& io, ZqDb3dSolid& solid)
{
    io.need("points", Places{solid.points});
    io.need("faces", Faces{solid.faces, solid.points});
    io.may("smooth", solid.smooth, "no");
}

template<class Io> void fields(Io& io, ZqDbLine& line)
{
    io.need("from", line.start);
    io.need("to", line.end);
    io.may("thickness", line.thickness, "0");
}

template<class Io> void fields(Io& io, ZqDbCircle& circle)
{
    io.need("at", circle.center);
    io.need("radius", Size{circle.radius});
    io.may("thickness", circle.thickness, "0");
}

template<class Io> void fields(Io& io, ZqDbArc& arc)
{
    io.need("at", arc.center);
    io.need("radius", Size{arc.radius});
    io.need("start", Degrees{arc.startAngle});
    io.need("end", Degrees{arc.endAngle});
    io.may("thickness", arc.thickness, "0");
}

template<class Io> void fields(Io& io, ZqDbPolyline& line)
{
    io.need("points", Corners{line.vertices});
    io.may("bulges", Bulges{line.vertices}, "");
    io.may("width", Width{line.vertices}, "");
    io.may("widths", Widths{line.vertices}, "");
    io.may("elevation", line.elevation, "0");
    io.may("closed", line.closed, "no");
    io.may("thickness", line.thickness, "0");
}

template<class Io> void fields(Io& io, ZqDbHatch& hatch)
{
    io.need("points", Corners{hatch.boundary});
    io.may("bulges", Bulges{hatch.boundary}, "");
    io.may("angle", Degrees{hatch.angle}, "0");
    io.may("spacing", Size{hatch.spacing}, "0");
}

template<class Io> void fields(Io& io, ZqDbText& text)
{
    io.need("at", text.position);
    io.may("height", Size{text.height}, "0");
    io.may("rotation", Degrees{text.rotation}, "0");
    io.may("width", Size{text.widthFactor}, "0");
    io.may("oblique", Degrees{text.oblique}, "0");
    io.may("style", Contents::textStyles, text.styleId, "Standard");
    io.may("align", Words{text.horizontalMode, alignWords}, "left");
    io.may("field", FieldName{text.field}, "");
}

template<class Io, class Attribute> void attributeFields(Io& io, Attribute& attribute)
{
    io.need("tag", attribute.tag);
    io.may("invisible", attribute.isInvisible, "no");
    fields(io, static_cast<ZqDbText&>(attribute));
}
template<class Io> void fields(Io& io, ZqDbAttributeDefinition& attribute) { attributeFields(io, attribute); }
template<class Io> void fields(Io& io, ZqDbAttribute& attribute) { attributeFields(io, attribute); }

template<class Io> void fields(Io& io, ZqDbBlockReference& insert)
{
    io.need("block", Contents::blocks, insert.blockTableRecord);
    io.need("at", insert.position);
    io.may("scale", insert.scale, "1");
    io.may("rotation", Degrees{insert.rotation}, "0");
}

template<class Io> void fields(Io& io, ZqDbImage& image)
{
    io.need("file", Contents::images, image.definition);
    io.need("at", image.origin);
    io.need("u", image.u);
    io.need("v", image.v);
}

template<class Io> void fields(Io& io, ZqDbViewport& viewport)
{
    io.need("at", viewport.center);
    io.need("size", Pair{viewport.width, viewport.height});
    io.may("target", viewport.viewTarget, "0 0");
    io.may("direction", Direction{viewport.viewDirection}, "0 0 1");
    io.may("scale", Ratio{viewport.customScale}, "1:1");
    io.may("twist", Degrees{viewport.twist}, "0");
    io.may("frozen", Contents::layers, viewport.frozenLayers);
    io.may("on", viewport.isOn, "yes");
}

}
