// How a library reads its document, and the instances in the sections. Parts of the document can be read one after
// another, so references may have to wait for elements that are not loaded yet.
#include "qvx/package/Content.h"

#include "qvxcore/Scope.h"
#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {

static std::unique_ptr<QVXInputStream> openDocument(const QVXOperation& by, QVXContent& library)
{
    const StoredEntry& stored = library.stored();
    if (!stored)
        QVX_THROW_FOR(
            by, QVXIllegalStateException, u"If a package reader is not set load cannot be called on the content");
    std::unique_ptr<QVXInputStream> stream = stored.open(library.href());
    if (!stream)
        QVX_THROW_FOR(by, QVXDoesNotExistException, u"The package does not hold the document of this content",
            stored.cause(library.href()));
    return stream;
}

void QVXContent::load(QVXContentReader* filter, unsigned parts)
{
    constexpr unsigned lists = classesPart | featuresPart | entitiesPart | objectsPart | groupsPart | setsPart;
    if (loaded_ && (!stored_ || !(parts & lists & ~completeParts_))) return;
    const std::unique_ptr<QVXInputStream> stream = openDocument(QVX_OPERATION, *this);
    // Delete the elements of a failed attempt. Otherwise, each further failure would add more.
    if (leftOver_ > 0 && leftOver_ == totalSize()) unload(false);
    parts &= ~completeParts_;
    const ScopeExit cleanUp([this, wasEmpty = totalSize() == 0, before = QVXContentReader::parts_] {
        leftOver_ = wasEmpty && !loaded_ ? totalSize() : 0;
        QVXContentReader::setFilter(nullptr);
        QVXContentReader::parts_ = before;
        resetReading();
    });
    QVXContentReader::setFilter(filter);
    QVXContentReader::parts_ = parts;
    if (startedParts_) {
        reading_.waitingForSets = std::exchange(unresolvedSets_, {});
        const auto findSets = [this]<class T>(const T& element) {
            if constexpr (!std::is_same_v<T, QVXInstance>) findNestedSets(element);
        };
        std::apply([&](const auto&... stores) { (stores.each(findSets), ...); }, stores_);
    }
    parseXMLStream(static_cast<QVXContentReader&>(*this), *stream);
    reading_.waiting = std::exchange(unresolved_, {});
    linkWaiting();
    loaded_ = true;
    startedParts_ |= parts & lists;
    completeParts_ |= parts & lists & ~reading_.dropped;
    if (completeParts_ != lists) return;
    unresolved_.clear();
    unresolvedSets_.clear();
    hasDroppedSets_ = false;
}

void QVXContent::load(QVXContentReader& reader)
{
    const std::unique_ptr<QVXInputStream> stream = openDocument(QVX_OPERATION, *this);
    parseXMLStream(reader, *stream);
}

// Resets the state of the reader. Call this before elements are deleted: unfinished ones may refer to them.
void QVXContent::resetReading()
{
    QVXContentReader::startDocument();
    reading_ = {};
}

void QVXContent::readInstances(
    QVXInputStream& stream, const QVXString& resource, QVXContentResourceReader* filter, bool prefersCurrentIds)
{
    const ScopeExit cleanUp([this] {
        setResourceObjectID({});
        QVXContentResourceReader::setFilter(nullptr);
        QVXContentResourceReader::startDocument();
    });
    QVXContentResourceReader::setFilter(filter);
    setResourceObjectID(resource);
    const bool isNew = !_hasResourceObjectID(resource);
    const Placed before = isNew ? Placed() : placed_[resource];
    instances_ = {0, before.dropped, {}, prefersCurrentIds};
    try {
        parseXMLStream(static_cast<QVXContentResourceReader&>(*this), stream);
        if (const auto placed = placed_.find(resource); placed != placed_.end())
            placed->second.dropped = std::move(instances_.dropped);
    } catch (...) { // undo, because the library would regard the part that was read as complete
        Placed& now = placed_[resource];
        all<QVXInstance>().remove({now.instances.begin() + before.instances.size(), now.instances.end()});
        if (isNew)
            placed_.erase(resource);
        else
            now = before;
        throw;
    }
}

template<class T> constexpr unsigned QVXContent::partOf()
{
    return std::is_same_v<T, QVXClass>  ? classesPart
        : std::is_same_v<T, QVXFeature> ? featuresPart
        : std::is_same_v<T, QVXEntity>  ? entitiesPart
        : std::is_same_v<T, QVXObject>  ? objectsPart
        : std::is_same_v<T, QVXGroup>   ? groupsPart
                                        : setsPart;
}

void QVXContent::forgetSets(const QVXPropertySet& element)
{
    for (const QVXPropertySet* const set : element.ownedSets()) {
        reading_.newSets.erase(set);
        forgetSets(*set);
    }
}

void QVXContent::findNestedSets(const QVXPropertySet& element)
{
    for (QVXPropertySet* const set : element.ownedSets()) {
        reading_.nestedSets[set->id().view()] = set;
        findNestedSets(*set);
    }
}

// Moves the property sets that `to` does not have yet.
static void addMissingSets(QVXPropertySet& from, QVXPropertySet& to)
{
    std::vector<QVXPropertyContainer*> sets;
    from.removeOwnedPropertyContainers(sets, false);
    const std::vector<QVXPropertySet*> here = to.ownedSets();
    for (QVXPropertyContainer* const set : sets) {
        const auto same = std::ranges::find(here, set->id(), &QVXPropertySet::id);
        if (same != here.end()) addMissingSets(static_cast<QVXPropertySet&>(*set), **same);
        (same == here.end() ? to : from).addPropertyContainer(set);
    }
}

// Returns the element with the same id if an earlier call of load() has read it, else null. Adds to it what only the
// new one has.
template<class T> T* QVXContent::addToLoaded(T& element)
{
    T* const known = startedParts_ & partOf<T>() ? all<T>().find(element.id().view()) : nullptr;
    if (!known) return nullptr;
    if (hasDroppedSets_) {
        addMissingSets(element, *known);
        keepNestedSets(*known);
    }
    forgetSets(element);
    if constexpr (std::is_same_v<T, QVXObject>)
        for (QVXObject* const child : std::vector(element.children()))
            known->addChildObject(child);
    return known;
}

template<class T> T* QVXContent::keep(T* element, References& references)
{
    if (!element) { // a filter dropped it
        reading_.dropped |= partOf<T>();
        return nullptr;
    }
    if (T* const known = addToLoaded(*element)) {
        delete element;
        return known;
    }
    all<T>().put(std::unique_ptr<T>(element));
    element->setContent(this);
    element->own(this);
    if (!reading_.newSets.empty()) keepNestedSets(*element);
    for (Missing& ids : references) {
        if (ids.ids.empty()) continue; // already resolved, like the entity of an object
        if (ids.kind == 0)
            reading_.waitingForSets.emplace_back(element, std::move(ids.ids));
        else if constexpr (std::is_base_of_v<QVXContentElement, T>) {
            element->link(*this, ids, false);
            if (!ids.ids.empty()) reading_.waiting.push_back({element, std::move(ids)});
        }
    }
    return element;
}

void QVXContent::keepNestedSets(const QVXPropertySet& element)
{
    for (QVXPropertySet* const set : element.ownedSets()) {
        if (const auto found = reading_.newSets.extract(set)) {
            reading_.nestedSets[set->id().view()] = set;
            for (Missing& ids : found.mapped())
                reading_.waitingForSets.emplace_back(set, std::move(ids.ids));
        }
        keepNestedSets(*set);
    }
}

QVXObject* QVXContent::provideObject(QVXObject* element, References& references)
{
    if (!element) return keep(element, references);
    std::unique_ptr<QVXObject> object(element);
    for (Missing& ids : references)
        if (ids.kind != 0) object->link(*this, ids, false);
    if (!object->entity()) QVX_THROW(QVXIllegalStateException, u"An entity could not be found for the object.");
    return keep(object.release(), references);
}

QVXObject* QVXContent::provideChildObject(QVXObject* child, QVXObject* parent, References& references)
{
    child = provideObject(child, references);
    if (child && parent && !child->parent()) parent->addChildObject(child);
    return child;
}

QVXPropertySet* QVXContent::providePropertySet(QVXPropertySet* set, QVXPropertyContainer* owner, References& references)
{
    if (!set) {
        hasDroppedSets_ = true;
        reading_.dropped = allParts;
        return nullptr;
    }
    std::unique_ptr<QVXPropertySet> owned(set);
    reading_.newSets.insert_or_assign(set, std::move(references));
    owner->addPropertyContainer(set);
    return owned.release();
}

void QVXContent::linkWaiting()
{
    for (Waiting& waiting : std::exchange(reading_.waiting, {})) {
        waiting.from->link(*this, waiting.references, true);
        if (!waiting.references.ids.empty()) unresolved_.push_back(std::move(waiting));
    }
}

void QVXContent::endDocument()
{
    linkWaiting();
    for (const auto& [from, ids] : std::exchange(reading_.waitingForSets, {}))
        eachWord(ids.view(), [&, from = from](std::u16string_view id) {
            QVXPropertySet* set = all<QVXPropertySet>().find(id);
            const auto nested = reading_.nestedSets.find(id);
            if (!set && nested != reading_.nestedSets.end()) set = nested->second;
            if (set)
                from->referencePropertyContainer(*set);
            else
                unresolvedSets_.emplace_back(from, QVXString(id));
        });
    reading_.nestedSets.clear();
    if (stored_) return;
    // This library has no document of its own, but has read that of another one, see load(QVXContentReader&).
    // References are resolved only within one such document.
    unresolved_.clear();
    unresolvedSets_.clear();
}

QVXInstance* QVXContent::provideInstance(QVXInstance* instance, const QVXString& renderable, const QVXString& resource)
{
    const std::size_t place = instances_.place++;
    if (!instance) {
        instances_.dropped.push_back(place);
        return nullptr;
    }
    std::unique_ptr<QVXInstance> owned(instance);
    if (!instances_.missing.empty() && !std::ranges::binary_search(instances_.missing, place))
        return nullptr; // it was read before
    const auto find = [&](const auto& kind) {
        if (!instance->renderable && instances_.prefersCurrentIds) instance->renderable = kind.find(renderable.view());
        if (!instance->renderable) instance->renderable = kind.findFormer(renderable.view());
        if (!instance->renderable) instance->renderable = kind.find(renderable.view());
    };
    find(all<QVXObject>());
    find(all<QVXFeature>());
    if (!instance->renderable)
        QVX_THROW(QVXUnexpectedException, u"The renderable element for the instance could not be determined.");
    all<QVXInstance>().put(std::move(owned));
    Placed& placed = placed_[resource];
    placed.read = true;
    placed.instances.push_back(instance);
    return instance;
}

// Content.h calls these functions, but does not define the template.
template QVXClass* QVXContent::keep(QVXClass*, References&);
template QVXFeature* QVXContent::keep(QVXFeature*, References&);
template QVXEntity* QVXContent::keep(QVXEntity*, References&);
template QVXGroup* QVXContent::keep(QVXGroup*, References&);
template QVXPropertySet* QVXContent::keep(QVXPropertySet*, References&);

}
