// Collects what reactors say about the sheet that is being drawn and about the entities on it.
#pragma once

#include "host/api/Metadata.h"
#include "host/runtime/ReactorList.h"

#include <map>
#include <set>

namespace host {

class EntityInfo : public ZqQXREntityInfo {
public:
    void addProperties(const ZqQXRPropertySet& set) override { sets[set.id] = set; }
    bool findNode(ZqDbObjectId id, const Path& path, int& node) const override;
    ZqQXRNode* node(int id) override;
    int nextNodeId() override { return nodes.empty() ? 1 : nodes.rbegin()->first + 1; }
    void addToNode(ZqDbObjectId id, const Path& path, int node) override;
    void attach(const ZqArray<ZqString>& setIds, int node) override;
    ZqArray<ZqQXRPropertySet> attachedTo(int node) const override;

    std::map<ZqString, ZqQXRPropertySet> sets; // by their ids
    std::map<int, ZqQXRNode> nodes;
    std::map<std::pair<Path, ZqDbObjectId>, int> nodeOf;
    std::map<int, std::set<ZqString>> attached; // the ids of the sets of each node
};

class ReactorMgr : public ZqQXRReactorMgr {
public:
    ZqQXRSheetInfo& currentSheetInfo() override { return sheet_; }
    ZqQXREntityInfo& currentEntityInfo() override { return entity_; }

    void notifyBeginSheet() override;
    void notifyBeginEntity() override;
    void notifyEndEntity() override;
    void notifyEndSheet() override; // the collected data stays until the next sheet begins

    std::unique_ptr<QVXToolkit::QVXProperty> makeProperty(const ZqQXRProperty& property) const override;

    void clear();
    const EntityInfo& collected() const { return entity_; }

    ReactorList reactors; // if this is empty, sheets are drawn without notifications for entities

private:
    ZqQXRSheetInfo sheet_;
    EntityInfo entity_;
};
ReactorMgr& reactorMgr();
}
