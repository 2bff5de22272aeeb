#include "host/plot/Looks.h"
#include "host/drawing/Links.h"

#include <algorithm>
#include <numeric>

namespace host {
namespace {

constexpr double thinnestLine = 0.05; // line width in millimetres
constexpr double finestPattern = 0.1; // millimetres; finer patterns look continuous, and viewers are slow with them

uint32_t rgb(const ZqCmColor& color)
{
    switch (color.colorMethod()) {
    case zqByColor:
        return color.red() | uint32_t(color.green()) << 8 | uint32_t(color.blue()) << 16;
    case zqByIndex:
        return zqedGetRGB(color.colorIndex());
    default:
        return 0;
    }
}

// Converts a pattern to the lengths of a dash, a gap, a dash and so on.
ZqArray<double> alternating(const ZqArray<double>& pattern)
{
    ZqArray<double> lengths;
    double leadingGap = 0;
    for (const double length : pattern) {
        const bool isGap = length < 0;
        if (isGap && lengths.empty())
            leadingGap -= length;
        else if (isGap == (lengths.size() % 2 == 0))
            lengths.back() += std::abs(length);
        else
            lengths.push_back(std::abs(length));
    }
    if (lengths.size() % 2 == 1) lengths.push_back(0);
    if (!lengths.empty()) lengths.back() += leadingGap;
    return lengths;
}

}

Look Looks::of(const ZqDbEntity& entity, const Look& outer)
{
    Look look;
    look.layer = &layer(entity.layerId);
    if (look.layer->isZero && outer.layer) look.layer = outer.layer;
    look.pen.layer = look.layer->number;

    if (entity.color.isByLayer())
        look.pen.color = look.layer->color;
    else
        look.pen.color = entity.color.isByBlock() ? outer.pen.color : rgb(entity.color);

    if (entity.transparency.isByLayer())
        look.pen.opacity = look.layer->opacity;
    else
        look.pen.opacity =
            entity.transparency.isByBlock() ? outer.pen.opacity : float(entity.transparency.alphaPercent());

    look.weight = entity.lineWeight == zqWeightByLayer ? look.layer->weight : entity.lineWeight;
    if (look.weight == zqWeightByBlock) look.weight = outer.weight;
    look.pen.width = float(std::max((look.weight < 0 ? 25 : look.weight) / 100.0, thinnestLine));

    look.linetype = entity.linetypeId;
    const auto kind = linetype(entity.linetypeId).kind;
    if (kind == Linetype::byLayer) look.linetype = look.layer->linetype;
    if (kind == Linetype::byBlock) look.linetype = outer.linetype;
    look.pen.dashes = dashes(look.linetype, entity.linetypeScale);
    return look;
}

Layer& Looks::layer(ZqDbObjectId id)
{
    const auto [found, isNew] = layers_.try_emplace(id.value);
    Layer& layer = found->second;
    if (!isNew) return layer;

    const auto record = zqdbOpen<ZqDbLayerTableRecord>(id);
    const ZqDbLayerTableRecord none;
    const ZqDbLayerTableRecord& from = record ? *record : none;
    const ZqDbDatabase* const database = id.database();
    layer = {.number = int(page_.layers.size()),
        .color = rgb(from.color),
        .opacity = float(from.transparency.alphaPercent()),
        .weight = from.lineWeight,
        .linetype = from.linetypeObjectId,
        .isZero = !record || id == database->layerZero,
        .isHidden = !from.isShown(),
        .isFrozen = from.isFrozen};

    // The layers of linked drawings get a prefix, because they may have the same names.
    ZqString name = record ? record->name : u"0";
    if (database && drawing_ && database != drawing_) {
        if (linkNames_.empty()) linkNames_ = linkNames(*drawing_);
        name = linkNames_[database] + u"|" + name;
    }
    page_.layers.push_back(name);
    return layer;
}

const Looks::Linetype& Looks::linetype(ZqDbObjectId id)
{
    const auto [found, isNew] = linetypes_.try_emplace(id.value);
    Linetype& linetype = found->second;
    if (!isNew) return linetype;

    const ZqDbDatabase* const database = linetype.drawing = id.database();
    if (!database || id == database->byLayerLinetype)
        linetype.kind = Linetype::byLayer;
    else if (id == database->byBlockLinetype)
        linetype.kind = Linetype::byBlock;
    else if (const auto record = zqdbOpen<ZqDbLinetypeTableRecord>(id))
        linetype.dashes = alternating(record->dashes);
    return linetype;
}

int Looks::dashes(ZqDbObjectId id, double scale)
{
    const auto& [kind, pattern, drawing] = linetype(id);
    if (pattern.empty()) return -1;
    scale *= unitOf(drawing);
    const auto [found, isNew] = dashes_.try_emplace({id.value, scale}, -1);
    if (!isNew) return found->second;

    const double length = std::accumulate(pattern.begin(), pattern.end(), 0.0) * scale;
    if (!(length >= finestPattern && length < 1e6)) return -1;
    found->second = int(page_.dashes.size());
    ZqArray<double>& lengths = page_.dashes.emplace_back(pattern);
    for (size_t i = 0; i < lengths.size(); ++i)
        lengths[i] = std::max(lengths[i] * scale, i % 2 == 0 ? DisplayList::dot : 0);
    return found->second;
}

}
