#include "bench/Bench.h"
#include "bench/host/Town.h"
#include "host/plot/Cairo.h"
#include "host/plot/Sheet.h"
#include "host/plot/TextLine.h"
#include "tests/TempFolder.h"

#include <cairo-pdf.h>
#include <malloc.h>

#define POINTERHOLDER_TRANSITION 4
#include <qpdf/Buffer.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>

namespace {

// `plotted` is called after each page.
void plot(
    ZqPlPlotInfo info, const std::string& file, int pages, const std::function<void(int)>& plotted = [](int) {})
{
    std::unique_ptr<ZqPlPlotEngine> engine;
    ZqPlPlotFactory::createPublishEngine(engine);
    ZqPlPlotPageInfo page;
    engine->beginPlot(nullptr);
    engine->beginDocument(info, u"", 1, true, QVXCore::toUtf16(file));
    for (int i = 1; i <= pages; ++i) {
        engine->beginPage(page, info, i == pages);
        engine->beginGenerateGraphics();
        engine->endGenerateGraphics();
        engine->endPage(nullptr);
        plotted(i);
    }
    engine->endDocument();
    engine->endPlot();
}

class PlottedTown {
public:
    PlottedTown() : drawing_(town().read())
    {
        info.layout = drawing_->currentLayout;
        zqdbOpen<ZqDbLayout>(info.layout, zqForWrite)->canonicalMediaName = u"A0";
        info.deviceOverride = zqplPlotConfigManagerPtr()->config(u"KRT To PDF.kpc");
        ZqPlPlotInfoValidator().validate(info);
        host::drawSheet(info.layout, *info.validatedSettings, *info.validatedConfig, nullptr, page_);
    }

    // Draws the same strokes and texts with direct calls to cairo.
    void drawWithCairo() const
    {
        constexpr double point = 25.4 / 72;
        const host::CairoPtr<cairo_surface_t> surface(
            cairo_pdf_surface_create(file.c_str(), page_.width / point, page_.height / point));
        const host::CairoPtr<cairo_t> cairo(cairo_create(surface.get()));
        cairo_translate(cairo.get(), 0, page_.height / point);
        cairo_scale(cairo.get(), 1 / point, -1 / point);
        cairo_set_line_cap(cairo.get(), CAIRO_LINE_CAP_ROUND);
        cairo_set_line_join(cairo.get(), CAIRO_LINE_JOIN_ROUND);
        for (const double beside : {-10.0, 2000.0}) // without these marks, cairo would take five times as long
            cairo_rectangle(cairo.get(), beside, beside, 1, 1);
        cairo_fill(cairo.get());
        for (const auto& item : page_.items) {
            cairo_set_source_rgb(cairo.get(), 0, 0, 0);
            if (item.kind == host::DisplayList::text) {
                const auto& [text, font, m] = page_.texts[item.first];
                const cairo_matrix_t matrix{m.xx, m.yx, m.xy, m.yy, m.x0, m.y0};
                cairo_save(cairo.get());
                cairo_transform(cairo.get(), &matrix);
                host::drawText(cairo.get(), text, font);
                cairo_restore(cairo.get());
                continue;
            }
            cairo_set_line_width(cairo.get(), item.pen.width);
            cairo_new_path(cairo.get());
            for (uint32_t i = item.first; i < item.first + item.count; ++i)
                cairo_line_to(cairo.get(), page_.points[i].x, page_.points[i].y);
            if (item.kind == host::DisplayList::closedStroke) cairo_close_path(cairo.get());
            cairo_stroke(cairo.get());
        }
    }

    const TempFolder folder;
    const std::string file = folder / "town.pdf";
    ZqPlPlotInfo info;

private:
    std::unique_ptr<ZqDbDatabase> drawing_;
    host::DisplayList page_;
};

// Counts the straight lines on the first page.
uint64_t countLines(const std::string& file)
{
    QPDF pdf;
    pdf.processFile(file.c_str());
    QPDFPageObjectHelper page = QPDFPageDocumentHelper(pdf).getAllPages().at(0);
    page.coalesceContentStreams();
    const std::shared_ptr<Buffer> bytes = page.getObjectHandle().getKey("/Contents").getStreamData();
    const std::string_view text(reinterpret_cast<const char*>(bytes->getBuffer()), bytes->getSize());
    const auto isBlank = [text](size_t at) { return text[at] == ' ' || text[at] == '\n'; };
    uint64_t count = 0;
    for (size_t at = 1; (at = text.find('l', at)) != text.npos; ++at)
        count += isBlank(at - 1) && isBlank(at + 1);
    return count;
}

const bench::Row plotting("plot a drawing of 100,000 entities as PDF", "the same strokes in cairo", 1.3, [] {
    const auto town = std::make_shared<PlottedTown>();
    return bench::Pair{[town] { return plot(town->info, town->file, 1), countLines(town->file); },
        [town] { return town->drawWithCairo(), countLines(town->file); }};
});

const bench::ValueRow memory(
    "memory kept for each page of a long PDF with layers", "KB", "the page in the file", 0.2, [] {
        constexpr int first = 100, last = 500;
        ZqDbDatabase drawing;
        drawing.readKrtFile(u"samples/house.krt");
        ZqPlPlotInfo info;
        info.layout = zqdbOpen<ZqDbDictionary>(drawing.layoutDictionary)->at(u"Ground floor");
        ZqPlPlotInfoValidator().validate(info);
        *info.validatedConfig->option(u"Include_Layer") = true;
        const TempFolder folder;
        const std::string file = folder / "house.pdf";
        double kept = 0;
        plot(info, file, last, [&kept](int page) {
            if (page == first) kept = -double(mallinfo2().uordblks);
            if (page == last) kept += double(mallinfo2().uordblks);
        });
        return bench::Values{kept / (last - first) / 1024, double(std::filesystem::file_size(file)) / last / 1024};
    });

}
