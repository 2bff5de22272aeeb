#include "host/plot/PdfLayers.h"

#include "qvxcore/Utf.h"

#define POINTERHOLDER_TRANSITION 4 // no old pointer class in the library's headers
#include <qpdf/Buffer.hh>
#include <qpdf/QPDF.hh>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <optional>
#include <set>
#include <stdexcept>

namespace host {
namespace {

std::string reference(int object) { return std::to_string(object) + " 0 R "; }
std::string nameOf(int layer) { return "/Layer" + std::to_string(layer) + ' '; }

// A dictionary as text, with one more entry or another value for it.
std::string with(QPDFObjectHandle dictionary, const std::string& key, const std::string& value)
{
    std::string text = "<< ";
    for (const std::string& old : dictionary.getKeys())
        if (old != key) text += old + ' ' + dictionary.getKey(old).unparse() + ' ';
    return text + key + ' ' + value + " >>";
}

// Goes behind a finished PDF: new objects, and newer states of old ones.
class Update {
public:
    Update(const std::string& pdf, QVXCore::SavedFile& to) : to_(to)
    {
        std::ifstream in(pdf, std::ios::binary);
        std::string bytes(64 * 1024, 0), last;
        while (in.read(bytes.data(), std::streamsize(bytes.size())), in.gcount() > 0) {
            write({bytes.data(), size_t(in.gcount())});
            last.append(bytes, 0, size_t(in.gcount()));
            last.erase(0, last.size() - std::min(last.size(), size_t(100)));
        }
        const size_t at = last.rfind("startxref");
        if (at == last.npos) throw std::runtime_error("no PDF");
        previous_ = last.substr(at + 10, last.find('\n', at + 10) - at - 10);
    }

    void add(int number, const std::string& object)
    {
        places_[number] = to_.position();
        write(std::to_string(number) + " 0 obj\n" + object + "\nendobj\n");
    }

    void finish(QPDFObjectHandle trailer, size_t size)
    {
        const uint64_t start = to_.position();
        write("xref\n");
        for (const auto& [number, place] : places_) {
            char line[40];
            std::snprintf(
                line, sizeof line, "%d 1\n%010llu 00000 n \n", number, static_cast<unsigned long long>(place));
            write(line);
        }
        write("trailer\n" + with(trailer, "/Size", std::to_string(size) + " /Prev " + previous_) + "\nstartxref\n" +
            std::to_string(start) + "\n%%EOF\n");
    }

private:
    void write(std::string_view bytes)
    {
        if (!to_.write(bytes.data(), bytes.size())) throw std::runtime_error("no space");
    }

    QVXCore::SavedFile& to_;
    std::string previous_; // where the PDF lists its objects
    std::map<int, uint64_t> places_;
};

// Puts each object that a page draws between the marks of its layer.
class Marker : public QPDFObjectHandle::ParserCallbacks {
public:
    Marker(std::string_view contents, const ZqArray<int>& layers) : contents_(contents), layers_(layers) {}

    void handleObject(QPDFObjectHandle object, size_t offset, size_t length) override
    {
        if (object.isName()) name_ = offset;
        if (!object.isOperator() || object.getOperatorValue() != "Do") return;
        if (next_ == layers_.size()) throw std::runtime_error("more objects than expected");
        const size_t end = offset + length;
        marked_ += contents_.substr(done_, name_ - done_);
        marked_ += "/OC /Layer" + std::to_string(layers_[next_++]) + " BDC ";
        marked_ += contents_.substr(name_, end - name_);
        marked_ += " EMC";
        done_ = end;
    }
    void handleEOF() override {}

    std::string marked() const
    {
        if (next_ != layers_.size()) throw std::runtime_error("fewer objects than expected");
        return marked_ + std::string(contents_.substr(done_));
    }

private:
    const std::string_view contents_;
    const ZqArray<int>& layers_;
    size_t next_ = 0;
    size_t name_ = 0;
    size_t done_ = 0;
    std::string marked_;
};

}

void PdfLayers::addObject(const ZqString& layer)
{
    pages_.back().push_back(numbers_.try_emplace(layer, int(numbers_.size())).first->second);
}

bool PdfLayers::write(const std::string& pdf, QVXCore::SavedFile& to) const
try {
    Update update(pdf, to);
    // The library keeps all that it has read of a document, so it begins anew now and then; ten times at most, for it
    // begins with the places of all objects.
    const int pagesAtOnce = std::max(100, int(pages_.size()) / 10);
    std::optional<QPDF> document;
    int firstLayer = 0; // its object; those of the others follow
    for (int i = 0; i < int(pages_.size()); ++i) {
        if (i % pagesAtOnce == 0) {
            document.emplace();
            document->processFile(pdf.c_str());
            firstLayer = document->getTrailer().getKey("/Size").getIntValueAsInt();
        }
        QPDFObjectHandle page = document->getRoot().getKey("/Pages").getKey("/Kids").getArrayItem(i);
        QPDFObjectHandle contents = page.getKey("/Contents");
        const std::shared_ptr<Buffer> bytes = contents.getStreamData();
        Marker marker({reinterpret_cast<const char*>(bytes->getBuffer()), bytes->getSize()}, pages_[i]);
        QPDFObjectHandle::parseContentStream(contents, &marker);
        const std::string marked = marker.marked();
        update.add(contents.getObjectID(),
            "<< /Length " + std::to_string(marked.size()) + " >>\nstream\n" + marked + "\nendstream");

        std::string properties;
        for (const int layer : std::set<int>(pages_[i].begin(), pages_[i].end()))
            properties += nameOf(layer) + reference(firstLayer + layer);
        const std::string resources = with(page.getKey("/Resources"), "/Properties", "<< " + properties + ">>");
        update.add(page.getObjectID(), with(page, "/Resources", resources));
    }
    if (!document) return false;

    std::string all;
    for (const auto& [name, number] : numbers_) {
        const std::string text = QPDFObjectHandle::newUnicodeString(QVXCore::toUtf8(name)).unparse();
        update.add(firstLayer + number, "<< /Type /OCG /Name " + text + " >>");
        all += reference(firstLayer + number);
    }
    QPDFObjectHandle root = document->getRoot();
    const std::string layers = "<< /OCGs [ " + all + "] /D << /Order [ " + all + "] >> >>";
    update.add(root.getObjectID(), with(root, "/OCProperties", layers));
    update.finish(document->getTrailer(), size_t(firstLayer) + numbers_.size());
    return true;
} catch (const std::exception&) {
    return false;
}

}
