// Adds, removes, moves, writes and deletes objects in random order, as callers may do. Nothing may be deleted twice or
// used after it was deleted, and each package that is written must be readable.
#include "Packages.h"

#include "qvx/presentation/PresentationResources.h"
#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

#include <random>

namespace {

class RandomCaller {
public:
    RandomCaller(const std::string& folder, unsigned seed) : folder_(folder), random_(seed) {}
    ~RandomCaller()
    {
        readers_.clear();
        writers_.clear();
        while (deleteOne(sections_) || deleteOne(resources_) || deleteOne(contents_) || deleteOne(managers_) ||
            deleteOne(sets_) || deleteOne(presentations_))
            ;
    }

    void step()
    {
        static constexpr void (RandomCaller::*operations[])() = {&RandomCaller::openPackage,
            &RandomCaller::closePackage, &RandomCaller::createWriter, &RandomCaller::deleteWriter, &RandomCaller::write,
            &RandomCaller::createSheet, &RandomCaller::createOthers, &RandomCaller::addSection,
            &RandomCaller::addSection, &RandomCaller::addResource, &RandomCaller::addResource,
            &RandomCaller::removeResource, &RandomCaller::read, &RandomCaller::read, &RandomCaller::moveContents,
            &RandomCaller::changeContents, &RandomCaller::addSet, &RandomCaller::removeSets,
            &RandomCaller::changePresentations, &RandomCaller::changePresentations, &RandomCaller::addReferences,
            &RandomCaller::setContentManager, &RandomCaller::deleteObjects, &RandomCaller::deleteObjects};
        try {
            (this->*operations[below(std::size(operations))])();
        } catch (const QVXException&) { // not allowed now, or an object is missing
        }
    }

private:
    std::size_t below(std::size_t count) { return random_() % count; }
    bool coin() { return below(2); }
    template<class T> T* any(const HeldList<T>& list) { return list.empty() ? nullptr : list[below(list.size())]; }
    template<class T> T* any(const std::vector<std::unique_ptr<T>>& list)
    {
        return list.empty() ? nullptr : list[below(list.size())].get();
    }
    template<class T> static bool deleteOne(const HeldList<T>& list)
    {
        const auto free = std::ranges::find_if(list, [](const T* object) { return !object->owner(); });
        if (free == list.end()) return false;
        delete *free;
        return true;
    }
    template<class T> void deleteAny(const HeldList<T>& list)
    {
        if (T* const object = any(list); object && !object->owner()) delete object;
    }
    QVXPropertyContainer* anyContainer()
    {
        if (QVXPropertyContainer* const set = coin() ? any(sets_) : nullptr) return set;
        if (coin()) return any(resources_);
        return any(sections_);
    }
    void track(QVXSection& section)
    {
        sections_.add(&section, false);
        for (QVXResource* const resource : section.resourcesByRole())
            if (!(resource->role() == roles::descriptor)) resources_.add(resource, false);
    }

    void openPackage()
    {
        if (readers_.size() == 3) return;
        readers_.push_back(std::make_unique<QVXPackageReader>(fileOf(folder_ + (coin() ? "/xps" : "/6")), QVXString()));
        QVXManifest& manifest = *readers_.back()->getManifest();
        for (QVXSection* const section : manifest.sections())
            track(*section);
        managers_.add(manifest.contentManager(), false);
        for (QVXContent* const content : manifest.contentManager()->contents())
            contents_.add(content, false);
        for (QVXContentPresentation* const presentation : manifest.presentations()->presentations.all())
            presentations_.add(presentation, false);
    }
    void closePackage()
    {
        if (!readers_.empty()) readers_.erase(readers_.begin() + below(readers_.size()));
    }
    void createWriter()
    {
        if (writers_.size() == 3) return;
        writers_.push_back(writerOf(coin(), folder_ + "/new"));
        writers_.back()->addInterface(new QVXInterface(u"viewer", {}, u"1"));
    }
    void deleteWriter()
    {
        if (!writers_.empty()) writers_.erase(writers_.begin() + below(writers_.size()));
    }
    void write()
    {
        QVXPackageWriter* const writer = any(writers_);
        if (!writer) return;
        if (coin()) writer->setContentMergeMode(below(3));
        for (QVXResource* const resource : resources_)
            if (!dynamic_cast<QVXContentPresentationResource*>(resource)) resource->setInputStream(streamOf("<x/>"), 4);
        ::write(*writer);
        QVXPackageReader reader(fileOf(folder_ + "/new"), {});
        for (QVXSection* const section : reader.getManifest()->sections())
            for (QVXResource* const resource : section->resourcesByRole())
                EXPECT_FALSE(readAll(resource->getInputStream()).empty()) << toUtf8(resource->role().view());
        ++written;
    }
    void createSheet() { track(*sheet(below(9)).release()); }
    void createOthers()
    {
        managers_.add(new QVXContentManager, false);
        contents_.add(any(managers_)->addContent(coin() ? u"library" : u"another"), false);
        resources_.add(new QVXResource({}, roles::note, mimes::xml, {}), false);
        resources_.add(new QVXContentPresentationResource(roles::contentPresentation), false);
    }
    void addSection()
    {
        QVXPackageWriter* const writer = any(writers_);
        auto* const xps = dynamic_cast<QVXXPackageWriter*>(writer);
        QVXSection* const section = any(sections_);
        if (xps && below(4) == 0)
            xps->addProxyGraphicsSection(section, below(3), coin());
        else if (writer)
            writer->addSection(section);
        if (section) track(*section); // the writer may have read it
    }
    void addResource()
    {
        if (QVXSection* const section = any(sections_))
            section->addResource(any(resources_), coin(), coin(), coin(), any(resources_));
    }
    void removeResource()
    {
        QVXSection* const section = any(sections_);
        QVXResource* const resource = any(resources_);
        if (section && resource) section->removeResource(resource, coin());
    }
    void read()
    {
        QVXSection* const section = any(sections_);
        if (!section) return;
        if (coin()) section->readDescriptor(nullptr);
        section->readContentPresentations();
        track(*section);
    }
    void moveContents()
    {
        if (QVXPackageWriter* const writer = any(writers_); writer && coin())
            writer->attachContentManager(any(managers_), coin());
        else if (any(contents_) && any(managers_))
            any(managers_)->insertContent(any(contents_));
    }
    void changeContents()
    {
        QVXContent* const content = any(contents_);
        if (!content) return;
        if (coin())
            content->unload(coin());
        else if (coin())
            content->load(nullptr, QVXContentReader::allParts);
        else if (QVXContentManager* const manager = any(managers_))
            manager->removeContent(QVXString(content->id()), coin() ? u"library" : u"");
    }
    void addSet()
    {
        if (coin()) sets_.add(new QVXPropertySet, false);
        QVXPropertyContainer *const to = anyContainer(), *const other = any(sets_);
        if (!to || !other) return;
        if (coin())
            to->addPropertyContainer(other);
        else if (coin())
            to->referencePropertyContainer(*other);
        else
            to->copyProperties(*other, coin(), coin());
    }
    void removeSets()
    {
        std::vector<QVXPropertyContainer*> taken;
        if (QVXPropertyContainer* const from = anyContainer()) from->removeOwnedPropertyContainers(taken, coin());
    }
    void changePresentations()
    {
        if (coin()) presentations_.add(new QVXContentPresentation({}, coin() ? u"a" : u""), false);
        QVXContentPresentation* const presentation = any(presentations_);
        auto* const resource = dynamic_cast<QVXContentPresentationResource*>(any(resources_));
        if (!presentation) return;
        auto* const view = new QVXContentPresentationView;
        presentation->addView(view);
        auto* const node = new QVXContentPresentationReferenceNode;
        view->addNode(node);
        node->setResource(any(resources_), any(sections_));
        node->setActiveIconResource(any(resources_));
        if (resource && coin())
            resource->addPresentation(presentation, coin());
        else if (resource)
            resource->removePresentation(presentation, coin());
        else if (QVXPackageWriter* const writer = any(writers_))
            writer->addPresentation(presentation, coin());
    }
    void addReferences()
    {
        QVXResource* const from = any(resources_);
        if (from && from->relationships().empty()) from->addRelationship(any(resources_), u"type");
        if (QVXSection* const section = any(sections_)) section->setLabelIconResource(any(resources_));
    }
    void setContentManager()
    {
        if (QVXSection* const section = any(sections_)) section->setContentManager(any(managers_));
    }
    void deleteObjects()
    {
        deleteAny(sections_);
        deleteAny(resources_);
        deleteAny(contents_);
        deleteAny(managers_);
        deleteAny(sets_);
        deleteAny(presentations_);
    }

    const std::string folder_;
    std::mt19937 random_;
    std::vector<std::unique_ptr<QVXPackageReader>> readers_;
    std::vector<std::unique_ptr<QVXPackageWriter>> writers_;
    // All existing objects, no matter who owns them.
    HeldList<QVXSection> sections_;
    HeldList<QVXResource> resources_;
    HeldList<QVXContent> contents_;
    HeldList<QVXContentManager> managers_;
    HeldList<QVXPropertySet> sets_;
    HeldList<QVXContentPresentation> presentations_;

public:
    int written = 0;
};

}

TEST(Ownership, survivesRandomOperations)
{
    const TempFolder folder;
    for (const bool xps : {false, true}) {
        const auto writer = writerOf(xps, folder / (xps ? "xps" : "6"));
        fill(*writer);
        write(*writer);
    }
    int written = 0;
    for (unsigned seed = 0; seed < 50; ++seed) {
        SCOPED_TRACE(seed);
        RandomCaller caller(folder / "", seed);
        for (int i = 0; i < 400; ++i)
            caller.step();
        written += caller.written;
    }
    EXPECT_GT(written, 20);
}
