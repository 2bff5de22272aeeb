// A document with an ordered list of presentations, which it can read and write. After reading, it finds views and
// nodes by their ids.
#pragma once

#include "qvx/presentation/ContentPresentationReader.h"

#include <map>

namespace QVXToolkit {

// Finds elements by their ids. It does not own the elements, which leave the index when they are deleted.
class PresentationIndex {
public:
    PresentationIndex() = default;
    ~PresentationIndex();
    PresentationIndex(const PresentationIndex&) = delete;
    PresentationIndex& operator=(const PresentationIndex&) = delete;

    void add(PresentationElement* element); // of several with the same id, the last one is found
    void renamed(PresentationElement& element);
    void forget(PresentationElement& element);

    PresentationElement* find(const QVXCore::QVXString& id) const;
    template<class T> std::vector<T*> all() const
    {
        std::vector<T*> elements;
        elements.reserve(inOrder_.size());
        for (const auto& [number, entry] : inOrder_)
            elements.push_back(static_cast<T*>(entry.element));
        return elements;
    }

private:
    struct Entry {
        PresentationElement* element;
        std::u16string id;
    };
    void forgetId(const Entry& entry);

    std::map<std::uint64_t, Entry> inOrder_;
    QVXCore::TextMap<PresentationElement*> byId_;
    std::uint64_t last_ = 0;
};

class QVXContentPresentationContainer : private QVXCore::QVXOwner {
public:
    // Replaces a presentation with the same id. If it is not owned, it leaves the container when it is deleted.
    virtual void addPresentation(QVXContentPresentation* presentation, bool own);
    virtual QVXCore::QVXIterator<QVXContentPresentation*>* getPresentations() const { return presentations.iterator(); }
    // With deleteIt, deletes the presentation if the container owns it.
    virtual void removePresentation(QVXContentPresentation* presentation, bool deleteIt);

    // Visits each node before its children.
    template<class Visit> static void eachNode(const QVXContentPresentation& presentation, Visit visit)
    {
        std::vector<QVXContentPresentationNode*> pending;
        const auto goInto = [&](const QVXContentPresentationNodeContainer& container) {
            const auto nodes = container.nodes.all();
            pending.insert(pending.end(), nodes.rbegin(), nodes.rend());
        };
        for (const QVXContentPresentationView* const view : presentation.views.all())
            for (goInto(*view); !pending.empty();) {
                QVXContentPresentationNode* const node = pending.back();
                pending.pop_back();
                visit(*node);
                goInto(*node);
            }
    }
    template<class Visit> void eachNode(Visit visit) const
    {
        for (const QVXContentPresentation* const presentation : presentations.all())
            eachNode(*presentation, visit);
    }
    // Both update the nodes after sections, resources or elements were renamed. `from` is the section of the
    // presentations, or null if they belong to the whole package.
    virtual void updateAddresses(const SectionNames& names, const QVXSection* from);
    virtual void updateElementIds(const QVXContent& content);

    Children<QVXContentPresentation, QVXContentPresentationContainer, OwnableDeleter> presentations{this};

private:
    void ownedObjectDeleted(QVXCore::IQVXOwnable* object) override;
};

class QVXContentPresentationDocument : public QVXContentPresentationContainer, public QVXContentPresentationReader {
public:
    class _Serializer : public QVXXMLSerializable {
    public:
        explicit _Serializer(QVXContentPresentationDocument& document) : document_(document) {}
        void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;

    private:
        QVXContentPresentationDocument& document_;
    };

    // All nodes that were read, in the order of their end tags.
    virtual QVXCore::QVXConstIterator<QVXContentPresentationNode*>* getNodes() const;
    virtual QVXContentPresentationNode* getNode(const QVXCore::QVXString& id) const;
    virtual QVXContentPresentationView* getView(const QVXCore::QVXString& id) const;

    QVXXMLSerializable& documentSerializer() { return serializer_; }

    QVXContentPresentation* providePresentation(QVXContentPresentation* presentation) override;
    QVXContentPresentationView* provideView(QVXContentPresentationView* view) override;
    QVXContentPresentationNode* provideNode(QVXContentPresentationNode* node) override;
    QVXContentPresentationReferenceNode* provideReferenceNode(QVXContentPresentationReferenceNode* node) override;
    QVXContentPresentationModelViewNode* provideContentPresentationModelViewNode(
        QVXContentPresentationModelViewNode* node) override;

private:
    _Serializer serializer_{*this};
    PresentationIndex nodes_, views_;
};

}
