#include "host/plot/PdfFinisher.h"
#include "host/plot/Image.h"
#include "qvxcore/Utf.h"

#define POINTERHOLDER_TRANSITION 4 // no old pointer class in the library's headers
#include <qpdf/Pipeline.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFWriter.hh>

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace host {
namespace {

// Cairo doesn't support layers. So enter() draws a tiny rectangle, the speck, before the items of each layer. In the
// finished PDF, the speck is found by its text at the end of a line, and replaced by the mark of the layer.
constexpr double speck[] = {0.5, 0.25, 0.125, 0.25};
constexpr std::string_view speckInPdf = " 0.5 0.25 0.125 0.25 re f\n";

std::string nameOf(int layer) { return "/Layer" + std::to_string(layer); }

class FileEnd : public Pipeline {
public:
    explicit FileEnd(QVXCore::SavedFile& to) : Pipeline("file", nullptr), to_(to) {}
    void write(const unsigned char* data, size_t size) override
    {
        if (!to_.write(data, size)) throw std::runtime_error("no space");
    }
    void finish() override {}

private:
    QVXCore::SavedFile& to_;
};

// Copies the contents of a page, and replaces each speck with the mark of its layer.
class Marker : public Pipeline {
public:
    Marker(const ZqArray<int>& layers, Pipeline* next) : Pipeline("layers", next), layers_(layers) {}

    void write(const unsigned char* data, size_t size) override
    {
        for (std::string_view rest(reinterpret_cast<const char*>(data), size); !rest.empty();) {
            const size_t end = rest.find('\n');
            line_ += rest.substr(0, end == rest.npos ? end : end + 1);
            if (end == rest.npos) return;
            pass();
            rest.remove_prefix(end + 1);
        }
    }
    void finish() override
    {
        pass();
        if (next_ != layers_.size()) throw std::runtime_error("there are other marks than expected");
        if (next_ > 0) getNext()->writeCStr("\nEMC\n");
        getNext()->finish();
    }

private:
    // Passes the current line on. A line inside a text ends with a backslash, so it is never taken for a speck.
    void pass()
    {
        if ((' ' + line_).ends_with(speckInPdf)) {
            line_.erase(line_.size() + 1 - speckInPdf.size());
            line_ += next_ > 0 ? "\nEMC\n/OC " : "\n/OC ";
            line_ += nameOf(layers_.at(next_++)) + " BDC\n";
        }
        // The end of a clip also resets how colours blend. Cairo doesn't set that again, so it is repeated here.
        if (line_.starts_with("/b") && line_.ends_with(" gs\n"))
            blending_ = line_;
        else if (line_ == "Q q\n")
            line_ += blending_;
        getNext()->writeString(line_);
        line_.clear();
    }

    const ZqArray<int>& layers_;
    size_t next_ = 0;
    std::string line_;
    std::string blending_;
};

class MarkedContents : public QPDFObjectHandle::StreamDataProvider {
public:
    MarkedContents(QPDFObjectHandle plain, const ZqArray<int>& layers) : plain_(plain), layers_(layers) {}
    void provideStreamData(const QPDFObjGen&, Pipeline* to) override
    {
        Marker marker(layers_, to);
        if (!plain_.pipeStreamData(&marker, 0, qpdf_dl_generalized)) throw std::runtime_error("cannot be read");
    }

private:
    QPDFObjectHandle plain_;
    const ZqArray<int>& layers_;
};

// Whether something that is drawn with these resources may be transparent.
bool isTransparent(QPDFObjectHandle resources)
{
    // A missing value is null. Some versions of cairo write 1 as 1.0.
    constexpr std::string_view opaque[] = {"null", "1", "1.0", "/None", "/Normal"};
    for (const char* const kind : {"/ExtGState", "/XObject", "/Pattern", "/Font"}) {
        QPDFObjectHandle all = resources.getKey(kind);
        if (!all.isDictionary()) continue;
        for (auto& [name, resource] : all.getDictAsMap()) {
            QPDFObjectHandle properties = resource.isStream() ? resource.getDict() : resource;
            for (const char* const key : {"/ca", "/CA", "/SMask", "/BM"})
                if (std::ranges::find(opaque, properties.getKey(key).unparse()) == std::end(opaque)) return true;
            QPDFObjectHandle own = properties.getKey("/Resources");
            if (own.isDictionary() && isTransparent(own)) return true;
        }
    }
    return false;
}

// Printing systems turn a transparent page into one image. If the page shows large images, that makes the print job
// smaller, because otherwise their hidden parts would be sent, too, unless they are cropped. And some printers would
// get each pixel of a slanted image as an area.
bool isBestPrintedAsImage(const DisplayList& page)
{
    constexpr double maxPages = 2, slantedFactor = 100; // found by printing photos and scans of different sizes
    double area = 0;
    for (const DisplayList::Image& image : page.images) {
        const auto& m = image.matrix;
        constexpr double least = 1e-6;
        const bool isSlanted = std::abs(m.xx) + std::abs(m.yy) > least && std::abs(m.xy) + std::abs(m.yx) > least;
        if (isSlanted)
            area += std::abs(m.determinant()) * slantedFactor;
        else if (!isCropped(m))
            area += std::abs(m.determinant());
    }
    return area > maxPages * page.width * page.height;
}

// Helps programs that add something to the page or show it in their own documents.
void prepareForReuse(QPDF& document, QPDFObjectHandle page)
{
    // Cairo turns the coordinates of the page upside down. This restores them at the end, where programs add stamps.
    page.addPageContents(document.newStream("q\n"), true);
    page.addPageContents(document.newStream("\nQ\n"), false);

    // LibreOffice forgets graphics states, such as transparency, unless they are objects of their own.
    QPDFObjectHandle states = page.getKey("/Resources").getKey("/ExtGState");
    if (!states.isDictionary()) return;
    for (auto& [name, state] : states.getDictAsMap())
        states.replaceKey(name, document.makeIndirectObject(state));
}

// Some versions of cairo draw emoji as images. If a page repeats one, they list its image again among the resources of
// the page. Both entries are the same, so nothing is lost.
bool isHarmless(const QPDFExc& warning)
{
    return warning.getMessageDetail().find("duplicated key") != std::string::npos;
}

}

void PdfFinisher::beginPage(const DisplayList& page)
{
    pages_.push_back({page.width, page.height, page.multiply, isBestPrintedAsImage(page), {}});
}

void PdfFinisher::enter(cairo_t* page, const ZqString& layer)
{
    pages_.back().marks.push_back(numbers_.try_emplace(layer, int(numbers_.size())).first->second);
    cairo_save(page);
    cairo_reset_clip(page);
    cairo_identity_matrix(page);
    cairo_set_operator(page, CAIRO_OPERATOR_OVER);
    cairo_set_fill_rule(page, CAIRO_FILL_RULE_WINDING);
    cairo_set_source_rgb(page, 0, 0, 0);
    cairo_rectangle(page, speck[0], speck[1], speck[2], speck[3]);
    cairo_fill(page);
    cairo_restore(page);
}

bool PdfFinisher::write(const std::string& pdf, QVXCore::SavedFile& to) const
try {
    QPDF document;
    document.setSuppressWarnings(true);
    document.processFile(pdf.c_str());

    std::vector<QPDFObjectHandle> layers(numbers_.size());
    for (const auto& [name, number] : numbers_) {
        QPDFObjectHandle layer = QPDFObjectHandle::parse("<< /Type /OCG >>");
        layer.replaceKey("/Name", QPDFObjectHandle::newUnicodeString(QVXCore::toUtf8(name)));
        layers[size_t(number)] = document.makeIndirectObject(layer);
    }
    ZqArray<QPDFObjectHandle> byName;
    for (const auto& [name, number] : numbers_)
        byName.push_back(layers[size_t(number)]);
    QPDFObjectHandle properties = QPDFObjectHandle::parse("<< /D << >> >>");
    properties.replaceKey("/OCGs", QPDFObjectHandle::newArray(byName));
    properties.getKey("/D").replaceKey("/Order", QPDFObjectHandle::newArray(byName));
    if (!layers.empty()) document.getRoot().replaceKey("/OCProperties", properties);

    for (size_t i = 0; QPDFObjectHandle page : document.getAllPages()) {
        const auto& [width, height, blends, isPrintedAsImage, marks] = pages_.at(i++);
        page.replaceKey("/MediaBox",
            QPDFObjectHandle::newArray(QPDFObjectHandle::Rectangle(0, 0, width / 25.4 * 72, height / 25.4 * 72)));
        // Cairo declares all pages to be transparent, so they would be printed as images. That takes long, and makes
        // letters and thin lines coarse. So this removes the declaration, unless something is really transparent.
        if (!isPrintedAsImage && !isTransparent(page.getKey("/Resources"))) page.removeKey("/Group");
        if (!marks.empty() || blends) {
            QPDFObjectHandle contents = document.newStream(), names = QPDFObjectHandle::newDictionary();
            contents.replaceStreamData(std::make_shared<MarkedContents>(page.getKey("/Contents"), marks),
                QPDFObjectHandle::newNull(), QPDFObjectHandle::newNull());
            for (const int layer : marks)
                names.replaceKey(nameOf(layer), layers[size_t(layer)]);
            page.replaceKey("/Contents", contents);
            page.getKey("/Resources").replaceKey("/Properties", names);
        }
        prepareForReuse(document, page);
    }

    FileEnd end(to);
    QPDFWriter writer(document);
    writer.setOutputPipeline(&end);
    writer.setDecodeLevel(qpdf_dl_none); // copies compressed data as it is
    writer.write();
    return std::ranges::all_of(document.getWarnings(), isHarmless); // with other warnings, parts may be missing
} catch (const std::exception&) {
    return false;
}

}
