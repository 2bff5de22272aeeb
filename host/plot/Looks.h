// Finds out what entities are drawn with: by their own values, by their layers, or by the blocks around them.
#pragma once

#include "host/api/Entities.h"
#include "host/plot/DisplayList.h"

#include <map>
#include <unordered_map>

namespace host {

struct Layer {
    int number; // on the page
    uint32_t color;
    float opacity;
    int weight;
    ZqDbObjectId linetype;
    bool isZero;   // in a block, the layer of its reference takes its place
    bool isHidden; // as far as entities lie on it themselves
    bool isFrozen; // blocks on it are hidden with all that is in them
};

// The looks that an entity is drawn with, and that the entities of a block take over from their reference.
struct Look {
    const Layer* layer = nullptr;
    ZqDbObjectId linetype;
    int weight = zqWeightDefault;
    DisplayList::Pen pen;
};

class Looks {
public:
    Looks(DisplayList& page, const ZqDbDatabase* drawing) : page_(page), drawing_(drawing) {}

    Look of(const ZqDbEntity& entity, const Look& outer);

    // How long a unit of a drawing is on the page, whatever its own blocks do: its linetypes are measured so.
    double& unitOf(const ZqDbDatabase* drawing) { return units_[drawing]; }

    Layer& layer(ZqDbObjectId id);

private:
    struct Linetype {
        enum { own, byLayer, byBlock } kind = own;
        ZqArray<double> dashes;
        const ZqDbDatabase* drawing = nullptr;
    };

    const Linetype& linetype(ZqDbObjectId id);
    int dashes(ZqDbObjectId linetype, double scale);

    DisplayList& page_;
    const ZqDbDatabase* const drawing_;

    std::map<const ZqDbDatabase*, double> units_;
    std::map<const ZqDbDatabase*, ZqString> linkNames_;
    std::unordered_map<uint64_t, Layer> layers_;
    std::unordered_map<uint64_t, Linetype> linetypes_;
    std::map<std::pair<uint64_t, double>, int> dashes_;
};

}
