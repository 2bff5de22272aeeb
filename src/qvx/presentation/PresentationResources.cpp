#include "qvx/presentation/PresentationResources.h"

#include "qvx/package/Content.h"
#include "qvx/package/Section.h"
#include "qvx/xml/ByteSource.h"
#include "qvxcore/Scope.h"
#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {

void QVXContentPresentationResource::setInputStream(QVXInputStream* stream, std::uint64_t size)
{
    gatherContentIDs(); // the new file may need the same libraries, but does not name them
    discardPresentations();
    QVXResource::setInputStream(stream, size);
}

QVXInputStream* QVXContentPresentationResource::getInputStream(bool cache)
{
    if (!isComplete()) return stored() ? QVXResource::getInputStream(cache) : openDocument(true).release();
    QVXUUID ids;
    return streamOf(documentOf(documentSerializer(), presentationsFormat, ids), true).release();
}

void QVXContentPresentationResource::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (flags & presentationsFormat)
        documentSerializer().serializeXML(xml, flags);
    else
        QVXResource::serializeXML(xml, flags);
}

void QVXContentPresentationResource::discardIncompleteList()
{
    if (reading_ == Reading::begun) discardPresentations();
}

void QVXContentPresentationResource::discardPresentations()
{
    while (!presentations.empty())
        removePresentation(presentations.all().back(), true);
    startDocument();
    reading_ = Reading::none;
}

void QVXContentPresentationResource::readStored()
{
    const ScopeExit whole([this] { discardIncompleteList(); });
    if (const std::unique_ptr<QVXInputStream> stream(getInputStream()); stream)
        parseXMLStream(static_cast<QVXContentPresentationReader&>(*this), *stream);
}

void QVXContentPresentationResource::addPresentation(QVXContentPresentation* presentation, bool own)
{
    if (reading_ == Reading::none && (!stored() || !href().empty())) readStored();
    QVXContentPresentationDocument::addPresentation(presentation, own);
    if (depth_ == 0) reading_ = Reading::done; // from now on the stored file is not used, even if all are removed
}

void QVXContentPresentationResource::startDocument()
{
    reading_ = Reading::begun;
    depth_ = 0;
    QVXContentPresentationDocument::startDocument();
}

void QVXContentPresentationResource::notifyStartElement(const char* name, const char** attributes)
{
    ++depth_;
    QVXContentPresentationDocument::notifyStartElement(name, attributes);
}

void QVXContentPresentationResource::notifyEndElement(const char* name)
{
    QVXContentPresentationDocument::notifyEndElement(name);
    if (--depth_ == 0) reading_ = presentations.empty() ? Reading::none : Reading::done;
}

void QVXContentPresentationResource::gatherContentIDs()
{
    eachNode([&](QVXContentPresentationNode& node) {
        if (const QVXString id = node.contentID(); !id.empty() && addedContentIds_.insert(id).second) addContentID(id);
    });
}

// Reads the file only if it contains the text. Returns whether all presentations are in memory.
bool QVXContentPresentationResource::readIfContains(std::string_view text)
{
    if (isComplete()) return true;
    const std::unique_ptr<QVXInputStream> stream(getInputStream());
    if (!stream || !contains(*stream, text)) return false;
    try {
        readStored();
        return true;
    } catch (const QVXException&) { // the document is kept as it is
        return false;
    }
}

void QVXContentPresentationResource::updateAddresses(const SectionNames& names, const QVXSection* from)
{
    if (!readIfContains("section=")) return;
    // The section may be from another package than the presentations.
    const StoredEntry& origin = stored() || !from ? stored() : from->origin();
    eachNode([&](QVXContentPresentationNode& node) { node.updateAddresses(names, {origin, from}); });
}

void QVXContentPresentationResource::updateElementIds(const QVXContent& content)
{
    if (content.hasFormerIds() && readIfContains("contentElementRefs="))
        QVXContentPresentationDocument::updateElementIds(content);
}

void QVXContentPresentationResource::writeAttributes(QVXXMLSerializer& xml, unsigned flags)
{
    gatherContentIDs();
    if (isComplete()) storeDocument(std::unique_ptr<QVXInputStream>(getInputStream()));
    QVXResource::writeAttributes(xml, flags);
}

const QVXXMLNamespaceBase& QVXContentPresentationResource::addNamespace(const QVXString& prefix, const QVXString& uri)
{
    const QVXXMLNamespace* const declared = namespaces_.add(prefix, uri);
    if (!declared) QVX_THROW(QVXUnexpectedException, u"This namespace has already been defined.");
    return *declared;
}

}
