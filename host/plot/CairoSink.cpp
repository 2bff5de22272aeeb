#include "host/plot/DrawPage.h"
#include "host/plot/ErrorHandler.h"
#include "host/plot/LayerRuns.h"
#include "host/plot/PageSink.h"
#include "host/plot/PdfLayers.h"
#include "host/plot/TemporaryFile.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/Utf.h"

#include <cairo-pdf.h>
#include <cairo-ps.h>

#include <cstring>
#include <optional>

namespace host {
namespace {

constexpr double point = 25.4 / 72;

// Tells why it cannot be written.
class PlotFile {
public:
    bool open(const std::string& path)
    {
        path_ = path;
        return bytes.open(path) || fail();
    }
    bool write(const void* data, size_t size) { return bytes.write(data, size) || fail(); }
    bool close() { return bytes.close() || fail(); }
    bool fail() const
    {
        const char* const reason = bytes.error() ? std::strerror(bytes.error()) : "cannot be written";
        tellPlotFileError(QVXCore::toUtf16(path_ + ": " + reason));
        return false;
    }

    QVXCore::SavedFile bytes;

private:
    std::string path_;
};

class CairoSink : public PageSink {
public:
    using Create = cairo_surface_t* (*)(cairo_write_func_t, void*, double, double);

    // The size given here is that of no page: each brings its own.
    bool open(const std::string& path, Create create)
    {
        if (!file_.open(path)) return false;
        surface_.reset(create(write, this, 1, 1));
        return true;
    }

    bool finish() override
    {
        cairo_surface_finish(surface_.get());
        return works() && file_.close();
    }

protected:
    cairo_surface_t* surface() const { return surface_.get(); }
    bool works() const { return !failed_ && cairo_surface_status(surface_.get()) == CAIRO_STATUS_SUCCESS; }

    CairoPtr<cairo_t> newPage(const DisplayList& page) const
    {
        CairoPtr<cairo_t> cairo(cairo_create(surface_.get()));
        cairo_translate(cairo.get(), 0, page.height / point);
        cairo_scale(cairo.get(), 1 / point, -1 / point);
        return cairo;
    }

    // An error in drawing belongs to the page and would be forgotten with it.
    bool show(const CairoPtr<cairo_t>& cairo)
    {
        cairo_show_page(cairo.get());
        const cairo_status_t status = cairo_status(cairo.get());
        if (status != CAIRO_STATUS_SUCCESS) failed_ = true;
        if (status != CAIRO_STATUS_SUCCESS && status != CAIRO_STATUS_WRITE_ERROR) // the file has told of that
            tellPlotFileError(QVXCore::toUtf16(cairo_status_to_string(status)));
        return works();
    }

private:
    static cairo_status_t write(void* sink, const unsigned char* data, unsigned count)
    {
        auto& self = *static_cast<CairoSink*>(sink);
        const bool goesOn = !(self.isUnwanted && self.isUnwanted()) && self.file_.write(data, count);
        return goesOn ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_WRITE_ERROR;
    }

    PlotFile file_;
    CairoPtr<cairo_surface_t> surface_; // writes into the file until it is gone
    bool failed_ = false;
};

class PostScriptSink : public CairoSink {
public:
    bool addPage(const DisplayList& page) override
    {
        cairo_ps_surface_set_size(surface(), page.width / point, page.height / point);
        const CairoPtr<cairo_t> cairo = newPage(page);
        drawItems(cairo.get(), page, page.items, false);
        return show(cairo);
    }
};

class PdfSink : public CairoSink {
public:
    // With layers there are two files: cairo's, and that with the layers.
    bool open(const std::string& path, bool layers)
    {
        if (layers) {
            if (!target_.open(path)) return false;
            plain_.emplace(u"pdf");
        }
        return CairoSink::open(layers ? plain_->path : path, cairo_pdf_surface_create_for_stream);
    }

    bool addPage(const DisplayList& page) override
    {
        cairo_pdf_surface_set_size(surface(), page.width / point, page.height / point);
        const CairoPtr<cairo_t> cairo = newPage(page);
        if (plain_)
            drawLayers(cairo.get(), page);
        else
            drawItems(cairo.get(), page, page.items, true);
        if (!show(cairo)) return false;

        const std::string number = "page=" + std::to_string(++pages_);
        if (!page.name.empty())
            cairo_pdf_surface_add_outline(surface(), CAIRO_PDF_OUTLINE_ROOT, QVXCore::toUtf8(page.name).c_str(),
                number.c_str(), cairo_pdf_outline_flags_t(0));
        return works();
    }

    bool finish() override
    {
        if (!CairoSink::finish()) return false;
        return !plain_ || (layers_.write(plain_->path, target_.bytes) ? target_.close() : target_.fail());
    }

private:
    // What follows each other on one layer becomes a group, and a group a form object of the PDF.
    void drawLayers(cairo_t* cairo, const DisplayList& page)
    {
        layers_.addPage();
        const ZqArray<DisplayList::Item> items = gatheredByLayer(page);
        for (auto first = items.begin(), last = first; first != items.end(); first = last) {
            const int layer = first->pen.layer;
            last = std::find_if(first, items.end(), [layer](const auto& item) { return item.pen.layer != layer; });
            cairo_push_group(cairo);
            drawItems(cairo, page, {first, last}, true);
            cairo_pop_group_to_source(cairo);
            cairo_paint(cairo);
            layers_.addObject(page.layers[layer]);
        }
    }

    int pages_ = 0;
    PdfLayers layers_;
    std::optional<TemporaryFile> plain_; // cairo's file, when there are layers
    PlotFile target_;
};

template<class Sink, class... Options> std::unique_ptr<PageSink> opened(const std::string& path, Options... options)
{
    auto sink = std::make_unique<Sink>();
    if (!sink->open(path, options...)) return nullptr;
    return sink;
}

}

std::unique_ptr<PageSink> newPdfSink(const std::string& path, bool layers) { return opened<PdfSink>(path, layers); }

std::unique_ptr<PageSink> newPostScriptSink(const std::string& path)
{
    return opened<PostScriptSink>(path, cairo_ps_surface_create_for_stream);
}

}
