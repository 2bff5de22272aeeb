// Determines how entities look: by their own values, by those of their layer, or by those of the block reference that
// shows them.
#pragma once

#include "host/api/Entities.h"
#include "host/plot/DisplayList.h"

#include <map>
#include <unordered_map>

namespace host {

struct Layer {
    int number; // its index in the layers of the page
    uint32_t color;
    float opacity;
    int weight;
    ZqDbObjectId linetype;
    bool isZero;   // layer 0: entities in a block use the layer of the block reference instead
    bool isHidden; // hides its entities, but a block reference on it still shows entities on other layers
    bool isFrozen; // hides block references on it completely
};

// How an entity looks. The entities of a block may inherit it from the block reference.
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

    // The length of a drawing unit on the page, by which linetypes are scaled. The scale of blocks inside the drawing
    // doesn't change it.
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
