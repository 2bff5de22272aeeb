// A document of presentations: it holds them, in order, writes them, and fills itself by reading. Of what it has read, it
// finds views and nodes by their ids for as long as they live.
#pragma once

#include "qvx/presentation/ContentPresentationReader.h"

#include <map>

namespace QVXToolkit {

// Owns nothing. An element signs off when it is deleted.
class PresentationIndex {
public:
    PresentationIndex() = default;
    ~PresentationIndex();
    PresentationIndex(const PresentationIndex&) = delete;
    PresentationIndex& operator=(const PresentationIndex&) = delete;

    void add(PresentationElement* element); // the last one with an id is found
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
    // Owns the presentation, or only follows it. One that has the same id gives way.
    virtual void addPresentation(QVXContentPresentation* presentation, bool own);
    virtual QVXCore::QVXIterator<QVXContentPresentation*>* getPresentations() const { return presentations.iterator(); }
    // Deletes it only if it is the container's own, and leaves it alone from then on.
    virtual void removePresentation(QVXContentPresentation* presentation, bool deleteIt);

    // Each before those within it.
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
    virtual void followSections(const SectionNames& names, const QVXSection* from); // null for the whole package's
    virtual void followElements(const QVXContent& content);                         // to the ids that they have now

    Children<QVXContentPresentation, QVXContentPresentationContainer, LetGo> presentations{this};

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

    // The nodes that were read, in the order in which their elements ended.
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
