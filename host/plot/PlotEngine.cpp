#include "host/api/PlotEngine.h"
#include "host/editor/Commands.h"
#include "host/editor/Documents.h"
#include "host/editor/Questions.h"
#include "host/plot/Configurations.h"
#include "host/plot/ErrorHandler.h"
#include "host/plot/FolioPackages.h"
#include "host/plot/Image.h"
#include "host/plot/PageSink.h"
#include "host/plot/Sheet.h"
#include "host/plot/TemporaryFile.h"
#include "host/runtime/FailPoint.h"
#include "host/runtime/Terminal.h"
#include "qvxcore/Utf.h"

#include <fstream>
#include <optional>
#include <stdexcept>

namespace host {
namespace {

class PlotObject : public ZqPlPlotObject {
public:
    void addReactor(ZqApPlotLayoutReactor* reactor) override { reactors.add(reactor); }
    void removeReactor(ZqApPlotLayoutReactor* reactor) override { reactors.remove(reactor); }

    ReactorList reactors;
};

std::unique_ptr<PageSink> newSink(const ZqPlPlotConfig& config, const std::string& path, bool publishing)
{
    if (config.modelName == zqPlModel::postScript) return newPostScriptSink(path);
    if (config.options.contains(ZqFolioPackages::option)) return newPackageSink(config, path, publishing);
    return newPdfSink(path);
}

// A plot for a device is first written to a file, so that the device gets only complete jobs, and equal copies.
struct Device {
    std::unique_ptr<SV_Plotter_IO> channel;
    std::unique_ptr<TemporaryFile> file;
    ZqString document, layout;
    int copies;

    bool send() const
    {
        for (int copy = 0; copy < copies; ++copy) {
            channel->beginJob(document, layout, copy);
            std::ifstream in(file->path, std::ios::binary);
            char bytes[64 * 1024];
            while (in.read(bytes, sizeof bytes), in.gcount() > 0 && channel->ready())
                channel->write(bytes, size_t(in.gcount()));
            if (!in.eof() || !channel->ready()) return false;
            channel->endJob();
            if (!channel->ready()) return false;
        }
        return true;
    }
};

// Returns null if the device does not exist.
std::unique_ptr<Device> newDevice(const ZqPlPlotInfo& info, ZqText document, int copies)
{
    const ZqPlPlotConfig& config = *info.validatedConfig;
    const auto layout = zqdbOpen<ZqDbLayout>(info.layout);
    auto device = std::make_unique<Device>(
        Device{zqplNewPlotterChannel(), std::make_unique<TemporaryFile>(config.defaultExtension), ZqString(document),
            layout ? layout->layoutName : ZqString(), copies});
    try {
        device->channel->attach(config);
    } catch (const std::runtime_error&) {
        return nullptr;
    }
    return device;
}

struct Document {
    std::shared_ptr<const ZqPlPlotConfig> config;
    std::unique_ptr<Device> device; // null when plotting to a file
    std::unique_ptr<PageSink> sink; // null in a preview
    int pages = 0;
};

// The caller may delete the plot info and the drawing before the next stage begins. So everything that is needed from
// them is shared or copied.
struct Page {
    ZqDbObjectId layout;
    std::shared_ptr<const ZqDbPlotSettings> settings;
    std::shared_ptr<ZqPlPlotConfig> config;
    DisplayList items;
    bool isDrawn = false;
    bool isClosed = false;
};

class Engine : public ZqPlPlotEngine {
public:
    explicit Engine(std::optional<int> previewFlags) : previewFlags_(previewFlags) {}
    ~Engine() override { endPlot(); }

    ZqStatus beginPlot(ZqPlPlotProgress* progress) override;
    ZqStatus endPlot() override;
    ZqStatus beginDocument(ZqPlPlotInfo& info, ZqText name, int copies, bool toFile, ZqText file) override;
    ZqStatus endDocument() override;
    ZqStatus beginPage(ZqPlPlotPageInfo& page, ZqPlPlotInfo& info, bool last) override;
    ZqStatus endPage(int* pageStatus) override;
    ZqStatus beginGenerateGraphics() override;
    ZqStatus endGenerateGraphics() override;

    void destroy() override { endPlot(); }
    bool isPreview() const override { return previewFlags_.has_value(); }

private:
    // If the user cancels before the first page is complete, no file is written. After that, the file is finished with
    // the pages that it has.
    bool isCancelled() const { return document_ && document_->pages == 0 && progress_ && progress_->isPlotCancelled(); }
    int preview(const DisplayList& page);

    const std::optional<int> previewFlags_;
    std::optional<TemporaryFile> previewed_;
    ZqPlPlotProgress* progress_ = nullptr;
    std::unique_ptr<PlotObject> plot_;
    std::optional<Document> document_;
    std::optional<Page> page_;
};

ZqStatus validated(ZqPlPlotInfo& info)
{
    const bool isValid = info.validatedSettings && info.validatedConfig && info.validatedLayout == info.layout;
    return isValid ? zqOk : ZqPlPlotInfoValidator().validate(info);
}

ZqStatus Engine::beginPlot(ZqPlPlotProgress* progress)
{
    if (plot_ || shouldFail("beginPlot")) return zqFailed;
    progress_ = progress;
    beginWarnings(true);
    plot_ = std::make_unique<PlotObject>();
    documents().plotReactors.notify<ZqApPlotReactor>([this](auto& reactor) { reactor.plotBegins(*plot_); });
    return zqOk;
}

ZqStatus Engine::endPlot()
{
    if (!plot_) return zqOk;
    page_.reset();
    document_.reset();
    previewed_.reset();
    forgetImages();
    configurations().current.reset();
    const auto plot = std::move(plot_);
    // The destructor calls this, too, so exceptions from reactors must not get out.
    documents().plotReactors.notify<ZqApPlotReactor>([&plot](auto& reactor) {
        commands().guard(u"A reactor to the end of a plot", [&] { reactor.plotEnded(*plot); });
    });
    return shouldFail("endPlot") ? zqFailed : zqOk;
}

ZqStatus Engine::beginDocument(ZqPlPlotInfo& info, ZqText name, int copies, bool toFile, ZqText file)
{
    if (!plot_ || document_ || shouldFail("beginDocument")) return zqFailed;
    if (const ZqStatus status = validated(info); status != zqOk) return status;

    Document document{info.validatedConfig, nullptr, nullptr};
    if (!isPreview() && !toFile) {
        document.device = newDevice(info, name, copies);
        if (!document.device) return zqDeviceNotReady;
    }
    if (!isPreview()) {
        const std::string path = document.device ? document.device->file->path : std::string(zqNativePath(file));
        document.sink = newSink(*document.config, path, info.publishing);
        if (!document.sink) return zqPlotFileError;
        document.sink->isCancelled = [this] { return isCancelled(); };
    }
    stopDrawingWhen([this] { return isCancelled(); });
    configurations().current = document.config;
    document_ = std::move(document);
    return zqOk;
}

ZqStatus Engine::endDocument()
{
    if (!document_) return zqOk;
    const Document document = std::move(*document_);
    document_.reset();
    page_.reset();
    configurations().current.reset();
    if (shouldFail("endDocument")) return zqPlotFileError;
    if (document.pages == 0 || !document.sink) return zqOk;
    if (!document.sink->finish()) return zqPlotFileError;
    return !document.device || document.device->send() ? zqOk : zqDeviceNotReady;
}

ZqStatus Engine::beginPage(ZqPlPlotPageInfo&, ZqPlPlotInfo& info, bool)
{
    if (!document_ || page_ || shouldFail("beginPage")) return zqFailed;
    beginWarnings(false);
    if (const ZqStatus status = validated(info); status != zqOk) return status;
    page_ = {info.layout, info.validatedSettings, info.validatedConfig, {}};
    plot_->reactors.notify<ZqApPlotLayoutReactor>([this](auto& reactor) { reactor.plotterReady(*page_->config); });
    return zqOk;
}

ZqStatus Engine::beginGenerateGraphics()
{
    if (!page_ || shouldFail("beginGenerateGraphics")) return zqFailed;
    if (ZqDbDatabase* const drawing = page_->layout.database())
        drawing->evaluateFields(ZqDbDatabase::whenPublishing, page_->layout);
    const ZqStatus status = drawSheet(page_->layout, *page_->settings, *page_->config, progress_, page_->items);
    page_->isDrawn = status == zqOk;
    return status;
}

ZqStatus Engine::endGenerateGraphics()
{
    if (!page_) return zqOk;
    if (shouldFail("endGenerateGraphics")) return zqFailed;
    page_->isClosed = page_->isDrawn;
    return zqOk;
}

ZqStatus Engine::endPage(int* pageStatus)
{
    if (pageStatus) *pageStatus = zqPageDone;
    if (!page_) return zqOk;
    const Page page = std::move(*page_);
    page_.reset();
    if (shouldFail("endPage")) return zqFailed;
    if (!page.isClosed) return zqOk;

    if (isPreview()) {
        const int answer = preview(page.items);
        if (pageStatus) *pageStatus = std::max<int>(answer, zqPageDone);
        return answer < 0 ? zqPlotFileError : zqOk;
    }
    if (!document_->sink->addPage(page.items)) return zqPlotFileError;
    ++document_->pages;
    return zqOk;
}

// Shows a page and asks the user what to do next. Returns the answer as a page status, or -1 if the page cannot be
// shown.
int Engine::preview(const DisplayList& page)
{
    previewed_.emplace(u"pdf");
    const auto sink = newPdfSink(previewed_->path);
    if (!sink) return -1;
    sink->isCancelled = [this] { return isCancelled(); };
    if (!sink->addPage(page) || !sink->finish()) return -1;
    terminal().print(u"Preview: " + QVXCore::toUtf16(previewed_->path) + u"\n");

    ZqString keywords;
    if (*previewFlags_ & zqPreviewHasNext) keywords += u"Next ";
    if (*previewFlags_ & zqPreviewHasPrevious) keywords += u"Previous ";
    keywords += u"Export Close";
    ZqString prompt = keywords;
    std::replace(prompt.begin(), prompt.end(), u' ', u'/');
    const auto answer = askKeyword(prompt + u" <Close>: ", keywords);
    if (answer == u"Export") return zqPageExport;
    if (answer == u"Next") return zqPageNext;
    return answer == u"Previous" ? zqPagePrevious : zqPageDone;
}

}
}

ZqStatus ZqPlPlotFactory::createPublishEngine(std::unique_ptr<ZqPlPlotEngine>& engine)
{
    if (host::shouldFail("createPlotEngine")) return zqFailed;
    engine = std::make_unique<host::Engine>(std::nullopt);
    return zqOk;
}

ZqStatus ZqPlPlotFactory::createPreviewEngine(std::unique_ptr<ZqPlPlotEngine>& engine, int flags)
{
    if (host::shouldFail("createPlotEngine")) return zqFailed;
    engine = std::make_unique<host::Engine>(flags);
    return zqOk;
}
