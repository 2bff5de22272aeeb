#include "qvx/xps/Package.h"

#include "qvx/opc/Constants.h"
#include "qvx/xml/ByteSource.h"
#include "qvx/xml/XMLName.h"

using namespace QVXCore;

namespace QVXToolkit {

// Unlike other documents, a page may be longer than our own readers accept, because viewers can show it.
void XPSFixedPage::write(QVXOutputStream& out)
{
    QVXUUID ids;
    const auto write = [this](QVXXMLSerializer& xml) { serializeXML(xml); };
    documentOf(ids, write, UINT64_MAX)(out);
}

void XPSFixedDocument::serializeXML(QVXXMLSerializer& xml)
{
    xml.emitXMLHeader();
    xml.startElement("FixedDocument"_x.text);
    xml.addAttribute("xmlns"_x.text, opc::xpsSpace);
    for (const XPSFixedPage* const page : parts()) {
        xml.startElement("PageContent"_x.text);
        xml.addAttribute("Source"_x.text, resolved(page->uri(), u"/")); // pages may have a path without the first slash
        if (page->width() > 0) xml.addAttribute("Width"_x.text, page->width());
        if (page->height() > 0) xml.addAttribute("Height"_x.text, page->height());
        xml.endElement();
    }
    xml.endElement();
}

bool XPSFixedDocumentSequence::removeFixedDocument(XPSFixedDocument* document)
{
    if (!parts_.remove(document)) return false;
    deleteRelationshipsByTarget(document);
    return true;
}

void XPSFixedDocumentSequence::serializeXML(QVXXMLSerializer& xml)
{
    xml.emitXMLHeader();
    xml.startElement("FixedDocumentSequence"_x.text);
    xml.addAttribute("xmlns"_x.text, opc::xpsSpace);
    for (const XPSFixedDocument* const document : parts()) {
        xml.startElement("DocumentReference"_x.text);
        xml.addAttribute("Source"_x.text, document->uri());
        xml.endElement();
    }
    xml.endElement();
}

XPSFixedDocumentSequence* XPSPackage::setFixedDocumentSequence(XPSFixedDocumentSequence* sequence)
{
    return exchangePart(*this, sequence_, sequence, opc::fixedRepresentation);
}

void XPSPackage::layOut(Layout& layout)
{
    OPCPackage::layOut(layout);
    if (!sequence_) return;
    sequence_->setPath(u"/");
    place(layout, *sequence_, u"application/vnd.ms-package.xps-fixeddocumentsequence+xml");
    for (XPSFixedDocument* const document : sequence_->parts()) {
        place(layout, *document, u"application/vnd.ms-package.xps-fixeddocument+xml");
        for (XPSFixedPage* const page : document->parts()) {
            if (page->path().empty()) page->setPath(document->path());
            place(layout, *page, u"application/vnd.ms-package.xps-fixedpage+xml");
        }
    }
}

}
