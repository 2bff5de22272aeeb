#include "qvx/presentation/PresentationDocument.h"

#include "qvx/package/Content.h"
#include "qvx/package/Section.h"
#include "qvx/presentation/ContentPresentationModelViewNode.h"
#include "qvx/xml/Ownership.h"
#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {

PresentationIndex::~PresentationIndex()
{
    for (auto& [number, entry] : inOrder_)
        entry.element->index_ = nullptr;
}

void PresentationIndex::add(PresentationElement* element)
{
    if (!element) return;
    if (element->index_) element->index_->forget(*element);
    element->index_ = this;
    element->number_ = ++last_;
    inOrder_.emplace(last_, Entry{element, {}});
    renamed(*element);
}

void PresentationIndex::renamed(PresentationElement& element)
{
    Entry& entry = inOrder_.at(element.number_);
    forgetId(entry);
    entry.id = element.id().view();
    if (!entry.id.empty()) byId_.insert_or_assign(entry.id, &element);
}

void PresentationIndex::forget(PresentationElement& element)
{
    const auto entry = inOrder_.find(element.number_);
    forgetId(entry->second);
    inOrder_.erase(entry);
    element.index_ = nullptr;
}

void PresentationIndex::forgetId(const Entry& entry)
{
    const auto filed = byId_.find(entry.id);
    if (filed != byId_.end() && filed->second == entry.element) byId_.erase(filed);
}

PresentationElement* PresentationIndex::find(const QVXString& id) const
{
    const auto filed = byId_.find(id.view());
    return filed == byId_.end() ? nullptr : filed->second;
}

void QVXContentPresentationContainer::addPresentation(QVXContentPresentation* presentation, bool own)
{
    if (!presentation) QVX_THROW(QVXInvalidArgumentException, u"A non-null presentation must be provided");
    presentations.take(presentation).release();
    hold(static_cast<QVXOwner*>(this), presentation, own);
    presentations.add({presentation, OwnableDeleter{this}});
}

void QVXContentPresentationContainer::removePresentation(QVXContentPresentation* presentation, bool deleteIt)
{
    auto taken = presentations.take(presentation);
    if (!taken || deleteIt) return;
    taken.release();
    if (!presentation->disown(this, true)) presentation->unobserve(this);
}

void QVXContentPresentationContainer::updateAddresses(const SectionNames& names, const QVXSection* from)
{
    for (const QVXContentPresentation* const presentation : presentations.all())
        eachNode(*presentation, [&](QVXContentPresentationNode& node) {
            node.updateAddresses(names, {from ? from->origin() : presentation->origin, from});
        });
}

void QVXContentPresentationContainer::updateElementIds(const QVXContent& content)
{
    for (const QVXContentPresentation* const presentation : presentations.all()) {
        if (presentation->wasRead && !presentation->origin.isFromSamePackageAs(content.stored())) continue;
        eachNode(*presentation, [&](QVXContentPresentationNode& node) {
            if (auto* const reference = dynamic_cast<QVXContentPresentationReferenceNode*>(&node))
                reference->updateElementIds(content);
        });
    }
}

void QVXContentPresentationContainer::ownedObjectDeleted(IQVXOwnable* object)
{
    presentations.take(dynamic_cast<QVXContentPresentation*>(object)).release();
}

void QVXContentPresentationDocument::_Serializer::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (!(flags & presentationsFormat)) return;
    DocumentMemory::limit(xml, maxLargeXMLElements);
    xml.startElement("ContentPresentation"_x.text, flags & descriptorFormat ? namespaceXML(flags) : QVXString());
    xml.addAttribute("version"_x.text, QVXString(u"1.0"));
    writeList(document_.presentations, "Presentations"_x, *this, xml, flags);
    xml.endElement();
}

QVXConstIterator<QVXContentPresentationNode*>* QVXContentPresentationDocument::getNodes() const
{
    return new QVXVectorConstIterator<QVXContentPresentationNode*>(nodes_.all<QVXContentPresentationNode>());
}

QVXContentPresentationNode* QVXContentPresentationDocument::getNode(const QVXString& id) const
{
    return static_cast<QVXContentPresentationNode*>(nodes_.find(id));
}

QVXContentPresentationView* QVXContentPresentationDocument::getView(const QVXString& id) const
{
    return static_cast<QVXContentPresentationView*>(views_.find(id));
}

QVXContentPresentation* QVXContentPresentationDocument::providePresentation(QVXContentPresentation* presentation)
{
    addPresentation(presentation, true);
    return presentation;
}

QVXContentPresentationView* QVXContentPresentationDocument::provideView(QVXContentPresentationView* view)
{
    views_.add(view);
    return view;
}

QVXContentPresentationNode* QVXContentPresentationDocument::provideNode(QVXContentPresentationNode* node)
{
    nodes_.add(node);
    return node;
}

QVXContentPresentationReferenceNode* QVXContentPresentationDocument::provideReferenceNode(
    QVXContentPresentationReferenceNode* node)
{
    nodes_.add(node);
    return node;
}

QVXContentPresentationModelViewNode* QVXContentPresentationDocument::provideContentPresentationModelViewNode(
    QVXContentPresentationModelViewNode* node)
{
    nodes_.add(node);
    return node;
}

}
