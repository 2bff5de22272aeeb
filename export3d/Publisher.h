// Exports a model entity by entity. The metadata service is notified of each entity, so that its reactors can add
// properties. Exceptions of the package toolkit are passed on to the caller.
#pragma once

#include "export3d/EntityHeader.h"
#include "export3d/Selection.h"

#include <functional>
#include <memory>
#include <optional>
#include <set>

class Zq3dQvxNavTreeNode;
class Zq3dQvxPropNav;
class Zq3dQvxPropertiesPublisher;

class Zq3dQvxPublisher {
public:
    Zq3dQvxPublisher();
    virtual ~Zq3dQvxPublisher();

    bool cancelled = false;      // set this to stop the export; then no file is written
    bool inMultiSheetJob = true; // false: the model is exported by itself
    ZqString title;
    bool includeMaterials = true;
    std::optional<publish::Box> picked; // extents of the picked objects, shown first; none: the whole drawing

    virtual void begin(ZqDbDatabase* drawing, const ZqString& file);
    virtual void publishEntity(const ObjectIdRefPath& entity, const Zq3dQvxConfig::Path& path);
    virtual bool end(); // false if no file was written

    std::function<bool()> isStopped = [] { return false; }; // polled during the export; true if the user cancelled

    bool isEmpty = true; // none of the entities has drawn anything yet

    // For messages to the user: what is wrong with the model, and why no file was written. A warning is the number of a
    // message, and a text to show after it.
    const std::set<std::pair<unsigned, ZqString>>& warnings() const { return warnings_; }
    ZqString failure;

    // Neither is owned. Set them to null before they are deleted.
    virtual void setPropertiesPublisher(Zq3dQvxPropertiesPublisher* publisher);
    virtual void setNavigator(Zq3dQvxPropNav* navigator);
    virtual Zq3dQvxNavTreeNode* navigationRoot();

    // Both add to the current entity, and return false if no export is running.
    virtual bool addProperty(ZqText category, ZqText name, ZqText value);
    virtual bool addPropertyAttribute(ZqText category, ZqText name, const Zq3dQvxPropertyAttribute& attribute);

private:
    struct Output;
    bool isInTree() const;
    void addMissing(const ZqDbEntity& entity);

    std::unique_ptr<Output> output_;
    Zq3dQvxPropertiesPublisher* properties_ = nullptr;
    Zq3dQvxPropNav* navigator_ = nullptr;
    std::set<std::pair<unsigned, ZqString>> warnings_;
};
