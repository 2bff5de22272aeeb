#include "export3d/NavTree.h"
#include "export3d/ClassNames.h"
#include "export3d/EntityRecord.h"
#include "export3d/Selection.h"
#include "host/api/Entities.h"
#include "host/api/Paths.h"

#include <algorithm>
#include <deque>
#include <map>

namespace {

enum class Kind { entity, blockReference, xref, group };

class Node : public Zq3dQvxNavTreeNode {
public:
    ZqString label = u"noName";
    Kind kind = Kind::entity;
    ZqArray<int> segments;

    const ZqString& name() const override { return label; }
    const ZqArray<int>& keys() const override { return segments; }
    int count() const override { return count_; }
    bool isGroup() const override { return kind == Kind::group; }
    const ZqArray<Zq3dQvxNavTreeNode*>& children() const override { return children_; }
    bool isBlockReference() const override { return kind == Kind::blockReference; }

    // Counts a block reference as one, however many entities of the block were picked. Groups are not counted.
    void add(Node& child)
    {
        children_.push_back(&child);
        child.parent_ = this;
        if (kind == Kind::blockReference || child.kind > Kind::blockReference) return;
        for (Node* node = this; node; node = node->parent_)
            ++node->count_;
    }

private:
    Node* parent_ = nullptr;
    ZqArray<Zq3dQvxNavTreeNode*> children_;
    int count_ = 0;
};

ZqString fileTitle(const ZqString& path)
{
    CKqUiPathname file;
    return file.Parse(path) ? file.GetFilename() : ZqString();
}

}

struct Zq3dQvxPropNav::Tree {
    Grouping grouping;
    ZqString blockLabel = Zq3dPublishUtils::getClassDisplayName(ZqDbBlockReference::desc());
    std::deque<Node> nodes{1}; // the root first
    std::map<std::pair<Node*, ZqString>, Node*> groups;
    std::map<std::pair<Node*, ZqDbObjectId>, Node*> references;

    // Finds or creates the node under which the entity belongs. The levels below the root are the external references,
    // the layer, and the outermost block. Without grouping by layer, entities outside of blocks are grouped by class.
    Node& parentOf(const ZqDbEntity& entity, const ZqArray<ZqDbObjectId>& path)
    {
        Node* node = &nodes.front();
        if (grouping.byXref)
            for (const ZqDbObjectId id : path)
                if (publish::isXrefReference(id)) node = &reference(*node, id);

        const auto block = std::ranges::find_if_not(path, publish::isXrefReference);
        if (grouping.byLayer) {
            const auto outer = block == path.end() ? nullptr : zqdbOpen<ZqDbBlockReference>(*block);
            const ZqDbObjectId layer = block == path.end() ? entity.layerId : outer ? outer->layerId : ZqDbObjectId();
            if (ZqString name; Zq3dPublishUtils::getSymbolName(layer, name)) node = &group(*node, name);
        }
        if (block != path.end()) return reference(*node, *block);
        return grouping.byLayer ? *node : group(*node, Zq3dPublishUtils::getClassDisplayName(entity.isA()));
    }

    Node& group(Node& parent, const ZqString& name)
    {
        Node*& node = groups[{&parent, name}];
        if (!node) {
            node = &nodes.emplace_back();
            node->kind = Kind::group;
            node->label = name;
            parent.add(*node);
        }
        return *node;
    }

    Node& reference(Node& parent, ZqDbObjectId id)
    {
        Node*& node = references[{&parent, id}];
        if (!node) {
            node = &nodes.emplace_back();
            if (const auto open = zqdbOpen<ZqDbBlockReference>(id)) describe(*node, *open);
            parent.add(*node);
        }
        return *node;
    }

    void describe(Node& node, const ZqDbBlockReference& reference) const
    {
        const auto block = zqdbOpen<ZqDbBlockTableRecord>(reference.blockTableRecord);
        if (!block) return;
        if (!block->isFromExternalReference()) {
            node.kind = Kind::blockReference;
            node.label = blockName(*block);
            return;
        }
        node.kind = Kind::xref;
        const auto* const drawing = block->externalDatabase.get();
        const ZqString title = fileTitle(drawing ? zqdbOriginalXrefFullPathFor(drawing) : block->pathName);
        if (!title.empty()) node.label = title;
    }

    ZqString blockName(const ZqDbBlockTableRecord& block) const { return blockLabel + u" - " + block.name; }

    // Block references are labelled with the name of their block.
    void nameEntity(Node& node, const ZqDbEntity& entity) const
    {
        if (const auto* const reference = zqrxCast<ZqDbBlockReference>(&entity)) {
            if (const auto block = zqdbOpen<ZqDbBlockTableRecord>(reference->blockTableRecord))
                node.label = blockName(*block);
        } else {
            node.label =
                Zq3dPublishUtils::getClassDisplayName(entity.isA()) + u" [" + entity.objectId().handle() + u"]";
        }
    }
};

Zq3dQvxPropNav::Zq3dQvxPropNav(const Grouping& grouping) : tree_(new Tree) { tree_->grouping = grouping; }
Zq3dQvxPropNav::~Zq3dQvxPropNav() = default;

Zq3dQvxNavTreeNode* Zq3dQvxPropNav::rootNode() { return &tree_->nodes.front(); }

void Zq3dQvxPropNav::addEntity(const Zq3dQvxEntityHeader& header)
{
    if (header.keys.empty()) return;
    Node& node = tree_->nodes.emplace_back();
    tree_->nameEntity(node, *header.entity);
    node.segments = header.keys;
    tree_->parentOf(*header.entity, *header.refPath).add(node);
}
