#include "qvx/presentation/PresentationResources.h"

#include "qvx/xml/DocumentStream.h"
#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {

QVXInputStream* QVXContentPresentationResource::getInputStream(bool cache)
{
    if (presentations.empty()) return QVXResource::getInputStream(cache);
    QVXUUID ids;
    return documentStream(documentSerializer(), presentationsForm, ids).release();
}

void QVXContentPresentationResource::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (flags & presentationsForm)
        documentSerializer().serializeXML(xml, flags);
    else
        QVXResource::serializeXML(xml, flags);
}

void QVXContentPresentationResource::writeAttributes(QVXXMLSerializer& xml, unsigned flags)
{
    // The descriptor names the libraries that the nodes lead to.
    std::vector<const QVXContentPresentationNode*> pending;
    const auto goInto = [&](const QVXContentPresentationNodeContainer& container) {
        const auto nodes = container.nodes.all();
        pending.insert(pending.end(), nodes.rbegin(), nodes.rend());
    };
    for (const QVXContentPresentation* const presentation : presentations.all())
        for (const QVXContentPresentationView* const view : presentation->views.all())
            for (goInto(*view); !pending.empty();) {
                const QVXContentPresentationNode* const node = pending.back();
                pending.pop_back();
                if (const QVXString* const id = node->contentID()) addContentID(*id);
                goInto(*node);
            }
    if (!presentations.empty()) describe(std::unique_ptr<QVXInputStream>(getInputStream()));
    QVXResource::writeAttributes(xml, flags);
}

const QVXXMLNamespaceBase& QVXContentPresentationResource::addNamespace(const QVXString& prefix, const QVXString& uri)
{
    const QVXXMLNamespace* const declared = namespaces_.add(prefix, uri);
    if (!declared) QVX_THROW(QVXUnexpectedException, u"This namespace has already been defined.");
    return *declared;
}

}
