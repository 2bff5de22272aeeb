#include "host/plot/PdfLayers.h"

#include "qvxcore/Utf.h"

#define POINTERHOLDER_TRANSITION 4 // no old pointer class in the library's headers
#include <qpdf/Pipeline.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFWriter.hh>

#include <stdexcept>

namespace host {
namespace {

// Finds what a page draws with its Do operators.
class FormFinder : public QPDFObjectHandle::ParserCallbacks {
public:
    explicit FormFinder(QPDFObjectHandle objects) : objects_(objects) {}

    void handleObject(QPDFObjectHandle object) override
    {
        if (object.isOperator() && object.getOperatorValue() == "Do") forms.push_back(objects_.getKey(name_));
        if (object.isName()) name_ = object.getName();
    }
    void handleEOF() override {}

    ZqArray<QPDFObjectHandle> forms;

private:
    QPDFObjectHandle objects_;
    std::string name_;
};

class ToFile : public Pipeline {
public:
    explicit ToFile(QVXCore::SavedFile& file) : Pipeline("file", nullptr), file_(file) {}

    void write(const unsigned char* data, size_t size) override
    {
        if (!file_.write(data, size)) throw std::runtime_error("no space");
    }
    void finish() override {}

private:
    QVXCore::SavedFile& file_;
};

}

void PdfLayers::addForm(const ZqString& layer)
{
    const auto [found, isNew] = numbers_.try_emplace(layer, int(names_.size()));
    if (isNew) names_.push_back(&found->first);
    pages_.back().push_back(found->second);
}

bool PdfLayers::tie(const std::string& pdf, QVXCore::SavedFile& to) const
try {
    QPDF document;
    document.processFile(pdf.c_str());

    QPDFObjectHandle all = QPDFObjectHandle::newArray();
    for (const ZqString* const name : names_) {
        QPDFObjectHandle layer = QPDFObjectHandle::newDictionary();
        layer.replaceKey("/Type", QPDFObjectHandle::newName("/OCG"));
        layer.replaceKey("/Name", QPDFObjectHandle::newUnicodeString(QVXCore::toUtf8(*name)));
        all.appendItem(document.makeIndirectObject(layer));
    }
    QPDFObjectHandle shown = QPDFObjectHandle::newDictionary();
    shown.replaceKey("/Order", all.shallowCopy());
    QPDFObjectHandle properties = QPDFObjectHandle::newDictionary();
    properties.replaceKey("/OCGs", all);
    properties.replaceKey("/D", shown);
    document.getRoot().replaceKey("/OCProperties", properties);

    auto layers = pages_.begin();
    for (QPDFPageObjectHelper& page : QPDFPageDocumentHelper(document).getAllPages()) {
        FormFinder finder(page.getAttribute("/Resources", false).getKey("/XObject"));
        page.parseContents(&finder);
        if (layers == pages_.end() || finder.forms.size() != layers->size()) return false;
        for (size_t i = 0; i < layers->size(); ++i)
            finder.forms[i].getDict().replaceKey("/OC", all.getArrayItem(layers->at(i)));
        ++layers;
    }

    QPDFWriter writer(document);
    ToFile pipeline(to);
    writer.setOutputPipeline(&pipeline);
    writer.write();
    return true;
} catch (const std::exception&) {
    return false;
}

}
