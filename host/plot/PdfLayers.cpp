#include "host/plot/PdfLayers.h"
#include "qvxcore/Utf.h"

#define POINTERHOLDER_TRANSITION 4 // no old pointer class in the library's headers
#include <qpdf/Buffer.hh>
#include <qpdf/InputSource.hh>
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

// The library's own function reads each object that a dictionary refers to, and a page refers to thousands.
std::string textOf(QPDFObjectHandle object)
{
    if (object.isIndirect() || !object.isDictionary()) return object.unparse();
    std::string text = "<< ";
    for (const auto& [key, value] : object.getDictAsMap())
        text += key + ' ' + textOf(value) + ' ';
    return text + ">>";
}

// A dictionary as text, with one more entry or another value for it.
std::string with(QPDFObjectHandle dictionary, const std::string& key, const std::string& value)
{
    std::string text = "<< ";
    for (const auto& [old, kept] : dictionary.getDictAsMap())
        if (old != key) text += old + ' ' + textOf(kept) + ' ';
    return text + key + ' ' + value + " >>";
}

// Reads a file in blocks. The library's own source goes to the system for each line, of which there is one an object.
class BlockSource : public InputSource {
public:
    explicit BlockSource(const std::string& path) : path_(path), file_(path, std::ios::binary | std::ios::ate)
    {
        size_ = file_.tellg();
    }

    const std::string& getName() const override { return path_; }
    qpdf_offset_t tell() override { return at_; }
    void rewind() override { at_ = 0; }
    void unreadCh(char) override { --at_; }

    void seek(qpdf_offset_t offset, int from) override
    {
        at_ = std::max<qpdf_offset_t>(offset + (from == SEEK_CUR ? at_ : from == SEEK_END ? size_ : 0), 0);
    }

    size_t read(char* bytes, size_t length) override
    {
        last_offset = at_;
        size_t count = 0;
        while (count < length && isThere()) {
            const size_t part = std::min(length - count, size_t(end_ - at_));
            std::copy_n(&block_[size_t(at_ - start_)], part, bytes + count);
            at_ += qpdf_offset_t(part);
            count += part;
        }
        return count;
    }

    // Answers where the line ends; then comes the next one that is not empty.
    qpdf_offset_t findAndSkipNextEOL() override
    {
        const auto isLineBreak = [this] {
            const char c = block_[size_t(at_ - start_)];
            return c == '\n' || c == '\r';
        };
        while (isThere() && !isLineBreak())
            ++at_;
        const qpdf_offset_t end = at_;
        while (isThere() && isLineBreak())
            ++at_;
        return end;
    }

private:
    // False behind the last byte. Else the one at the position is in the block.
    bool isThere()
    {
        if (at_ >= start_ && at_ < end_) return true;
        if (at_ >= size_) return false;
        const auto blockSize = qpdf_offset_t(block_.size());
        start_ = at_ / blockSize * blockSize;
        file_.seekg(start_);
        file_.read(block_.data(), std::min(blockSize, size_ - start_));
        end_ = start_ + file_.gcount();
        return at_ < end_;
    }

    const std::string path_;
    std::ifstream file_;
    qpdf_offset_t size_, at_ = 0;
    std::vector<char> block_ = std::vector<char>(64 * 1024);
    qpdf_offset_t start_ = 0, end_ = 0; // of the block
};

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
        marked_ += "/OC " + nameOf(layers_[next_++]) + "BDC ";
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

// The object of the first layer is given; those of the others follow.
void layOnLayers(QPDFObjectHandle page, const ZqArray<int>& layers, int firstLayer, Update& update)
{
    QPDFObjectHandle contents = page.getKey("/Contents");
    const std::shared_ptr<Buffer> bytes = contents.getStreamData();
    Marker marker({reinterpret_cast<const char*>(bytes->getBuffer()), bytes->getSize()}, layers);
    QPDFObjectHandle::parseContentStream(contents, &marker);
    const std::string marked = marker.marked();
    update.add(contents.getObjectID(),
        "<< /Length " + std::to_string(marked.size()) + " >>\nstream\n" + marked + "\nendstream");

    std::string properties;
    for (const int layer : std::set<int>(layers.begin(), layers.end()))
        properties += nameOf(layer) + reference(firstLayer + layer);
    const std::string resources = with(page.getKey("/Resources"), "/Properties", "<< " + properties + ">>");
    update.add(page.getObjectID(), with(page, "/Resources", resources));
}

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
    int firstLayer = 0; // its object
    for (int i = 0; i < int(pages_.size()); ++i) {
        if (i % pagesAtOnce == 0) {
            document.emplace();
            document->processInputSource(std::make_shared<BlockSource>(pdf));
            firstLayer = document->getTrailer().getKey("/Size").getIntValueAsInt();
        }
        QPDFObjectHandle pages = document->getRoot().getKey("/Pages").getKey("/Kids");
        layOnLayers(pages.getArrayItem(i), pages_[i], firstLayer, update);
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
