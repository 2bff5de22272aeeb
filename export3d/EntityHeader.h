// Tells others of an entity that goes into a model, and takes what they add to it.
#pragma once

#include "host/api/Database.h"

class ZqDbEntity;

// The navigation tree asks for this.
struct Zq3dQvxEntityHeader {
    const ZqDbEntity* entity = nullptr;
    const ZqArray<ZqDbObjectId>* refPath = nullptr;
    ZqArray<int> keys; // of its segments in the model: none when it draws nothing
};

struct Zq3dQvxPropertyAttribute {
    ZqString prefix, uri, name, value;
};

// Takes properties of the entity in hand.
class Zq3dQvxPropsSink {
public:
    virtual ~Zq3dQvxPropsSink() = default;
    virtual void addProperty(ZqText category, ZqText name, ZqText value) = 0;
    virtual void addPropertyAttribute(
        ZqText name, ZqText category, const Zq3dQvxPropertyAttribute& attribute) = 0; // of the last such property
};
