// The names of classes and layers, as people read them.
#pragma once

#include "host/api/Database.h"

class Zq3dQvxPropsSink;

struct Zq3dPublishUtils {
    static ZqString getClassDisplayName(const ZqRxClass* entityClass);
    static bool getSymbolName(ZqDbObjectId record, ZqString& name);
    // Without the drawing that it comes from, if it stands before a "|".
    static ZqStatus getDependentSymbolName(const ZqDbSymbolTableRecord& record, ZqString& name);
    static std::string encodeBase64Name(const ZqString& text); // empty: it can't be encoded
};

// Adds what is known of an object by itself: its type.
class Zq3dQvxPropertiesPublisher {
public:
    virtual ~Zq3dQvxPropertiesPublisher() = default;
    virtual void publish(ZqDbObjectId object, Zq3dQvxPropsSink& sink) = 0;
};
class Zq3dQvxPropertiesPublisherImp : public Zq3dQvxPropertiesPublisher {
public:
    void publish(ZqDbObjectId object, Zq3dQvxPropsSink& sink) override;
};
