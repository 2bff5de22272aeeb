// What other parts of the module know about an entity while it is exported, and the interface through which they add
// properties to it.
#pragma once

#include "host/api/Database.h"

class ZqDbEntity;

struct Zq3dQvxEntityHeader {
    const ZqDbEntity* entity = nullptr;
    const ZqArray<ZqDbObjectId>* refPath = nullptr; // the block references around the entity, outermost first
    ZqArray<int> keys;                              // of its segments in the model; empty if it draws nothing
};

struct Zq3dQvxPropertyAttribute {
    ZqString prefix, uri, name, value;
};

// Receives properties for the entity that is being exported.
class Zq3dQvxPropsSink {
public:
    virtual ~Zq3dQvxPropsSink() = default;
    virtual void addProperty(ZqText category, ZqText name, ZqText value) = 0;
    // Adds the attribute to the last property with this name and category. Ignored if there is none.
    virtual void addPropertyAttribute(ZqText name, ZqText category, const Zq3dQvxPropertyAttribute& attribute) = 0;
};
