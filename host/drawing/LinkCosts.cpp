#include "host/drawing/LinkCosts.h"

#include <algorithm>
#include <limits>

namespace host {
namespace {

// How often a block or layout shows a linked drawing, and how deep inside other blocks.
struct Use {
    double times = 0;
    int depth = 0;
};
using Uses = std::map<ZqDbObjectId, Use>; // by the linked drawing's block

void add(Uses& uses, const Uses& shown, double times, int depth)
{
    for (const auto& [link, inner] : shown) {
        Use& use = uses[link];
        use.times += times * inner.times;
        use.depth = std::max(use.depth, inner.depth + depth);
    }
}

// Adds up how often each layout shows each linked drawing, also through nested blocks, and leaves out the largest ones
// where that is too much.
class LinkCosts {
public:
    explicit LinkCosts(ZqDbDatabase& drawing) : drawing_(drawing), contents_(drawing.contents()) {}

    ZqArray<ZqString> leaveOutLarge();

private:
    ZqDbBlockTableRecord& block(ZqDbObjectId id) const { return contents_.get<ZqDbBlockTableRecord>(id); }
    Uses usesIn(ZqDbObjectId id) const;
    double strokesOf(ZqDbObjectId link, const Use& use) const;
    void leaveOutLargest(const ZqDbLayout& layout, const Uses& uses);

    ZqDbDatabase& drawing_;
    Contents& contents_;
    std::map<ZqDbObjectId, Uses> uses_; // by block
    ZqArray<ZqString> leftOut_;
};

Uses LinkCosts::usesIn(ZqDbObjectId id) const
{
    Uses uses;
    if (uses_.empty()) return uses;
    for (const ZqDbObjectId entity : block(id).entities)
        if (const auto insert = zqrxCast<ZqDbBlockReference>(contents_.find(entity)))
            if (const auto shown = uses_.find(insert->blockTableRecord); shown != uses_.end())
                add(uses, shown->second, 1, 1);
    return uses;
}

double LinkCosts::strokesOf(ZqDbObjectId link, const Use& use) const
{
    const auto& linked = block(link).externalDatabase;
    if (!linked) return 0;
    const Contents::Cost& cost = linked->contents().modelCost;
    if (use.depth + cost.depth > maxBlockDepth) return std::numeric_limits<double>::infinity();
    return use.times * double(cost.strokes);
}

void LinkCosts::leaveOutLargest(const ZqDbLayout& layout, const Uses& uses)
{
    for (;;) {
        double all = double(strokesWithoutLinks(layout)), most = 0;
        ZqDbObjectId largest;
        for (const auto& [link, use] : uses) {
            const double strokes = strokesOf(link, use);
            all += strokes;
            if (strokes > most) largest = link, most = strokes;
        }
        if (all <= double(maxStrokes) || largest.isNull()) return;
        leftOut_.push_back(block(largest).activePathName);
        block(largest).externalDatabase = nullptr;
    }
}

ZqArray<ZqString> LinkCosts::leaveOutLarge()
{
    for (const ZqDbObjectId id : contents_.tables[Contents::blocks]) // a block comes after the blocks that it contains
        if (Uses uses = block(id).externalDatabase ? Uses{{id, {1, 0}}} : usesIn(id); !uses.empty())
            uses_[id] = std::move(uses);

    const Uses model = usesIn(drawing_.modelSpace);
    for (const auto& [name, id] : contents_.get<ZqDbDictionary>(drawing_.layoutDictionary).entries) {
        const auto* const layout = zqrxCast<ZqDbLayout>(contents_.find(id));
        if (!layout || uses_.empty()) continue;
        Uses uses = usesIn(layout->blockTableRecordId);
        if (!layout->modelType) add(uses, model, double(layout->viewports.size() - 1), 0);
        leaveOutLargest(*layout, uses);
    }

    Contents::Cost& cost = contents_.modelCost = contents_.costs[drawing_.modelSpace];
    for (const auto& [link, use] : model) {
        cost.strokes += uint64_t(strokesOf(link, use));
        if (const auto& linked = block(link).externalDatabase)
            cost.depth = std::max(cost.depth, use.depth + linked->contents().modelCost.depth);
    }
    return std::move(leftOut_);
}

}

uint64_t strokesWithoutLinks(const ZqDbLayout& layout)
{
    const ZqDbDatabase& drawing = *layout.objectId().database();
    auto& costs = drawing.contents().costs;
    const uint64_t sheet = costs[layout.blockTableRecordId].strokes;
    return layout.modelType ? sheet : sheet + (layout.viewports.size() - 1) * costs[drawing.modelSpace].strokes;
}

ZqArray<ZqString> leaveOutLargeLinks(ZqDbDatabase& drawing) { return LinkCosts(drawing).leaveOutLarge(); }

}
