// Display names of entity classes, layers and other named records.
#pragma once

#include "host/api/Database.h"

class Zq3dQvxPropsSink;

struct Zq3dPublishUtils {
    static ZqString getClassDisplayName(const ZqRxClass* entityClass);
    static bool getSymbolName(ZqDbObjectId record, ZqString& name);
    // The part behind the "|" in the name of a record from a linked drawing, as in "drawing|layer". Returns
    // zqNotApplicable for other names.
    static ZqStatus getDependentSymbolName(const ZqDbSymbolTableRecord& record, ZqString& name);
    static std::string encodeBase64Name(const ZqString& text);
};

// Adds the properties that every exported object has. At present this is only its type.
class Zq3dQvxPropertiesPublisher {
public:
    virtual ~Zq3dQvxPropertiesPublisher() = default;
    virtual void publish(ZqDbObjectId object, Zq3dQvxPropsSink& sink) = 0;
};
class Zq3dQvxPropertiesPublisherImp : public Zq3dQvxPropertiesPublisher {
public:
    void publish(ZqDbObjectId object, Zq3dQvxPropsSink& sink) override;
};
