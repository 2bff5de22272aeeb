// One export, entity by entity. While it runs, the host's metadata service and its reactors hear of each entity, and
// may add properties to it. Where nothing else is said, it throws what the toolkit does.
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

    bool cancelled = false;      // set it to end the export; no file is left then
    bool inMultiSheetJob = true; // one sheet of a publish job
    ZqString title;
    bool includeMaterials = true;
    std::optional<publish::Box> picked; // the model opens on it; none: on all of the drawing

    virtual void begin(ZqDbDatabase* drawing, const ZqString& file);
    virtual void publishEntity(const ObjectIdRefPath& entity, const Zq3dQvxConfig::Path& path);
    virtual bool end(); // false: there is no new file

    std::function<bool()> isStopped = [] { return false; }; // by the user; asked now and then

    bool isEmpty = true; // none of the entities has drawn anything yet

    // For people: what could not be written, and why there is no file.
    const std::set<ZqString>& leftOut() const { return leftOut_; }
    ZqString failure;

    // Both stay the caller's; null before they go.
    virtual void setPropertiesPublisher(Zq3dQvxPropertiesPublisher* publisher);
    virtual void setNavigator(Zq3dQvxPropNav* navigator);
    virtual Zq3dQvxNavTreeNode* navigationRoot();

    // For the entity in hand. False before begin.
    virtual bool addProperty(ZqText category, ZqText name, ZqText value);
    virtual bool addPropertyAttribute(ZqText category, ZqText name, const Zq3dQvxPropertyAttribute& attribute);

private:
    struct Output;
    bool isInTree() const;
    void leaveOut(const ZqDbEntity& entity);

    std::unique_ptr<Output> output_;
    Zq3dQvxPropertiesPublisher* properties_ = nullptr;
    Zq3dQvxPropNav* navigator_ = nullptr;
    std::set<ZqString> leftOut_;
};
