#include "host/plot/DrawPage.h"
#include "host/plot/ErrorHandler.h"
#include "host/plot/LayerGroups.h"
#include "host/plot/PageSink.h"
#include "host/plot/PdfFinisher.h"
#include "host/plot/TemporaryFile.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/Utf.h"

#include <cairo-pdf.h>
#include <cairo-ps.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <utility>

namespace host {
namespace {

constexpr double point = 25.4 / 72;

// A file that reports to the user why it cannot be written.
class PlotFile {
public:
    bool open(const std::string& path)
    {
        name = path;
        return bytes.open(path) || fail();
    }
    bool write(const void* data, size_t size) { return bytes.write(data, size) || fail(); }
    bool close() { return !bytes.error() && (bytes.close() || fail()); } // write() has reported earlier errors
    bool fail() const
    {
        if (bytes.error() == EINTR) return false; // the user has cancelled, which the command reports
        const char* const reason = bytes.error() ? std::strerror(bytes.error()) : "cannot be written";
        reportPlotFileError(QVXCore::toUtf16(name + ": " + reason));
        return false;
    }

    QVXCore::SavedFile bytes;
    std::string name; // for messages
};

class CairoSink : public PageSink {
public:
    bool open(const std::string& path) { return file_.open(path); }

    bool finish() override
    {
        cairo_surface_finish(surface_.get());
        return check(cairo_surface_status(surface_.get())) && written_->close();
    }

protected:
    using Create = cairo_surface_t* (*)(cairo_write_func_t, void*, double, double);

    void begin(Create create, PlotFile& file, const DisplayList& page)
    {
        written_ = &file;
        size_ = {page.width, page.height};
        bottom_ = page.height / point;
        surface_.reset(create(write, this, page.width / point, bottom_));
    }

    // After a change of the page size, cairo leaves out everything beyond the last whole point. So this rounds up.
    void resize(void (*set)(cairo_surface_t*, double, double), const DisplayList& page)
    {
        const std::pair size(page.width, page.height);
        if (std::exchange(size_, size) == size) return;
        bottom_ = std::ceil(page.height / point);
        set(surface(), std::ceil(page.width / point), bottom_);
    }

    cairo_surface_t* surface() const { return surface_.get(); }
    bool works() const { return !failed_ && cairo_surface_status(surface_.get()) == CAIRO_STATUS_SUCCESS; }

    CairoPtr<cairo_t> newPage() const
    {
        CairoPtr<cairo_t> cairo(cairo_create(surface_.get()));
        cairo_translate(cairo.get(), 0, bottom_);
        cairo_scale(cairo.get(), 1 / point, -1 / point);
        return cairo;
    }

    // Must check for errors in drawing: cairo keeps them with the page, so they are lost when the page is released.
    bool show(const CairoPtr<cairo_t>& cairo)
    {
        if (shouldStop()) { // clear the page, because an empty one takes no time
            cairo_reset_clip(cairo.get());
            cairo_set_operator(cairo.get(), CAIRO_OPERATOR_CLEAR);
            cairo_paint(cairo.get());
        }
        cairo_show_page(cairo.get());
        return check(cairo_status(cairo.get())) && check(cairo_surface_status(surface_.get()));
    }

    // Returns whether there was no error so far. Reports the first error of cairo, except write errors of the plot file,
    // which were reported before.
    bool check(cairo_status_t status)
    {
        if (failed_ || (status == CAIRO_STATUS_SUCCESS && !shouldStop())) return !failed_;
        failed_ = true;
        if (shouldStop() || written_->bytes.error()) return false;
        // For PostScript, cairo first writes all pages to a temporary file, which is always in /tmp.
        const bool isTemporaryFile = status == CAIRO_STATUS_WRITE_ERROR || status == CAIRO_STATUS_TEMP_FILE_ERROR;
        reportPlotFileError(isTemporaryFile ? u"A temporary file cannot be written to /tmp, which may be full"
                                            : QVXCore::toUtf16(cairo_status_to_string(status)));
        return false;
    }

    PlotFile file_;  // the file that the user gets
    PlotFile draft_; // the output of cairo, if it is changed afterwards

private:
    static cairo_status_t write(void* sink, const unsigned char* data, unsigned count)
    {
        auto& self = *static_cast<CairoSink*>(sink);
        const bool isWritten = !self.shouldStop() && self.written_->write(data, count);
        return isWritten ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_WRITE_ERROR;
    }

    PlotFile* written_ = nullptr;
    CairoPtr<cairo_surface_t> surface_; // writes to that file until it is destroyed
    std::pair<double, double> size_;    // of the last page, in millimetres
    double bottom_ = 0;                 // of the last page, in points from the top
    bool failed_ = false;
};

class PostScriptSink : public CairoSink {
public:
    bool addPage(const DisplayList& page) override
    {
        if (!surface()) begin(cairo_ps_surface_create_for_stream, file_, page);
        resize(cairo_ps_surface_set_size, page);
        width_ = std::max(width_, page.width);
        height_ = std::max(height_, page.height);
        const double dots = dotsPerInch(page.width / 25.4, page.height / 25.4);
        cairo_surface_set_fallback_resolution(surface(), dots, dots);
        const CairoPtr<cairo_t> cairo = newPage();
        drawItems(cairo.get(), page, withOpaqueLines(page.items), false);
        return show(cairo);
    }

    bool finish() override
    {
        // If the pages have different sizes, cairo would write the smallest width and height.
        const auto points = [](double length) { return std::to_string(int(std::ceil(length / point))); };
        const std::string box = "%%BoundingBox: 0 0 " + points(width_) + ' ' + points(height_);
        cairo_ps_surface_dsc_comment(surface(), box.c_str());

        // The end of cairo's temporary file may still be in memory. If it cannot be written, cairo leaves out the pages
        // and reports success. So this writes it first, together with all other open files.
        std::fflush(stdout); // separately, because its errors do not matter here
        const bool isWritten = std::fflush(nullptr) == 0;
        return check(isWritten ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_WRITE_ERROR) && CairoSink::finish();
    }

private:
    double width_ = 0, height_ = 0; // of all pages together, in millimetres

    // PostScript has no transparency, so cairo turns everything around a transparent item into an image. For a line
    // across the sheet that is too much. So lines and letters get an opaque, lighter colour instead.
    static ZqArray<DisplayList::Item> withOpaqueLines(ZqArray<DisplayList::Item> items)
    {
        constexpr float broadest = 2; // millimetres; broader lines would hide letters, so they stay transparent
        for (DisplayList::Item& item : items) {
            const bool isLine = item.kind <= DisplayList::closedStroke && item.pen.width <= broadest;
            if (!isLine && item.kind != DisplayList::text) continue;
            uint32_t color = 0;
            for (int shift = 0; shift < 24; shift += 8) {
                const uint32_t part = item.pen.color >> shift & 0xFF;
                color |= uint32_t(std::lround(255 - float(255 - part) * item.pen.opacity)) << shift;
            }
            item.pen.color = color;
            item.pen.opacity = 1;
        }
        return items;
    }

    // The resolution of the images that cairo makes of transparent areas. Such an image may cover the whole page.
    static double dotsPerInch(double width, double height)
    {
        constexpr double maxDotsPerInch = 300, maxPixels = 100'000'000, maxPixelsPerSide = 30'000;
        return std::min(
            {maxDotsPerInch, std::sqrt(maxPixels / (width * height)), maxPixelsPerSide / std::max(width, height)});
    }
};

class PdfSink : public CairoSink {
public:
    bool addPage(const DisplayList& page) override
    {
        if (!surface() && !begin(page)) return false;
        resize(cairo_pdf_surface_set_size, page);
        const CairoPtr<cairo_t> cairo = newPage();
        finisher_.beginPage(page);
        if (page.includesLayers)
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
        return finisher_.write(draftFile_.path, file_.bytes) ? file_.close() : file_.fail();
    }

private:
    bool begin(const DisplayList& page)
    {
        if (!draft_.open(draftFile_.path)) return false;
        draft_.name = file_.name + ", drawn in " + draft_.name;
        CairoSink::begin(cairo_pdf_surface_create_for_stream, draft_, page);
        return true;
    }

    void drawLayers(cairo_t* cairo, const DisplayList& page)
    {
        // Without a clip, cairo drops everything below an area that covers the page, and the marks of layers with it.
        constexpr double beside = 10; // larger than the page, so that nothing on it is cut off
        cairo_rectangle(cairo, -beside, -beside, page.width + 2 * beside, page.height + 2 * beside);
        cairo_clip(cairo);
        drawItems(cairo, page, groupedByLayer(page), true,
            [&](int layer) { finisher_.enter(cairo, page.layers[size_t(layer)]); });
    }

    int pages_ = 0;
    PdfFinisher finisher_;
    const TemporaryFile draftFile_{u"pdf"}; // holds the output of cairo, which finisher_ changes
};

template<class Sink> std::unique_ptr<PageSink> opened(const std::string& path)
{
    auto sink = std::make_unique<Sink>();
    if (!sink->open(path)) return nullptr;
    return sink;
}

}

std::unique_ptr<PageSink> newPdfSink(const std::string& path) { return opened<PdfSink>(path); }
std::unique_ptr<PageSink> newPostScriptSink(const std::string& path) { return opened<PostScriptSink>(path); }

}
