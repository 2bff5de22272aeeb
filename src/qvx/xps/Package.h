// A package that is an XPS document: a sequence of documents, which consist of fixed pages. Derive from XPSFixedPage to
// write the content of a page. Pages without a path are stored in the folder of their document.
#pragma once

#include "qvx/opc/Package.h"

namespace QVXToolkit {

class XPSFixedPage : public OPCXMLPart {
public:
    XPSFixedPage() { setName(u"FixedPage.fpage"); }

    double width() const { return width_; } // in 1/96 inch; 0 when not known
    double height() const { return height_; }
    void write(QVXCore::QVXOutputStream& out) override;

protected:
    double width_ = 0, height_ = 0;
};

// Base of parts that list other parts.
template<class Part> class XPSList : public OPCXMLPart {
public:
    ~XPSList() override { this->forgetRelationships(); }
    const std::vector<Part*>& parts() const { return parts_.all(); }

protected:
    explicit XPSList(const char16_t* name) { setName(name); }

    HeldList<Part> parts_;
};

// The functions to add, insert and remove return false if nothing has changed. A page is inserted after `behind`, or at
// the front if that is null. A removed page belongs to the caller if it was owned. The same applies to documents below.
class XPSFixedDocument : public XPSList<XPSFixedPage> {
public:
    XPSFixedDocument() : XPSList(u"FixedDocument.fdoc") {}

    virtual bool addFixedPage(XPSFixedPage* page, bool own) { return parts_.add(page, own); }
    virtual bool insertFixedPage(XPSFixedPage* page, XPSFixedPage* behind, bool own)
    {
        return parts_.insert(page, behind, own);
    }
    virtual bool removeFixedPage(XPSFixedPage* page) { return parts_.remove(page); }
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override;
};

class XPSFixedDocumentSequence : public XPSList<XPSFixedDocument> {
public:
    XPSFixedDocumentSequence() : XPSList(u"FixedDocumentSequence.fdseq") {}

    virtual bool addFixedDocument(XPSFixedDocument* document, bool own) { return parts_.add(document, own); }
    virtual bool insertFixedDocument(XPSFixedDocument* document, XPSFixedDocument* behind, bool own)
    {
        return parts_.insert(document, behind, own);
    }
    virtual bool removeFixedDocument(XPSFixedDocument* document);
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override;
};

class XPSPackage : public OPCPackage {
public:
    // Takes ownership of the new sequence. Returns the old one, which now belongs to the caller.
    XPSFixedDocumentSequence* setFixedDocumentSequence(XPSFixedDocumentSequence* sequence);
    XPSFixedDocumentSequence* fixedDocumentSequence() const { return sequence_.get(); }

protected:
    void layOut(Layout& layout) override;

private:
    Held<XPSFixedDocumentSequence> sequence_;
};

}
