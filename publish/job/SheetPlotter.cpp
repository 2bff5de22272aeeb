#include "publish/job/SheetPlotter.h"
#include "export3d/App.h"
#include "export3d/Publisher.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "publish/base/Texts.h"
#include "publish/job/DeviceNotes.h"
#include "publish/job/FinishJob.h"
#include "publish/job/JobStatus.h"
#include "publish/list/DirtyKrtHelper.h"
#include "publish/options/PageSetupOverrideManager.h"
#include "publish/services/BackgroundPlot.h"
#include "publish/services/Linker.h"
#include "publish/services/PlotStamp.h"
#include "qvxcore/Exception.h"
#include "qvxcore/UUID.h"

#include <algorithm>
#include <unistd.h>

namespace publish {
namespace {

// Values of ZqPlPlotInfoValidator::mediaMatchingPolicy: what to use if the device does not have the requested paper.
constexpr int nearestPaper = 2, customPaper = 3;

// Restores a layout's paper size when the scope ends.
class PaperSizeRestorer {
public:
    explicit PaperSizeRestorer(ZqDbObjectId id) : id_(id)
    {
        const auto layout = zqdbOpen<ZqDbLayout>(id);
        if (!layout) return;
        isKnown_ = true;
        media_ = layout->canonicalMediaName;
        width_ = layout->paperWidth;
        height_ = layout->paperHeight;
    }
    ~PaperSizeRestorer()
    {
        if (!isKnown_) return;
        const auto layout = zqdbOpen<ZqDbLayout>(id_, zqForWrite);
        if (!layout) return;
        layout->canonicalMediaName = media_;
        layout->paperWidth = width_;
        layout->paperHeight = height_;
    }
    PaperSizeRestorer(const PaperSizeRestorer&) = delete;
    PaperSizeRestorer& operator=(const PaperSizeRestorer&) = delete;

private:
    const ZqDbObjectId id_;
    bool isKnown_ = false;
    ZqString media_;
    double width_ = 0, height_ = 0;
};

bool canWriteTo(ZqText folder)
{
    return !IsUrl(folder) && isFolder(folder) && access(zqNativePath(folder).c_str(), W_OK | X_OK) == 0;
}

std::shared_ptr<CRepublishData> originOf(const ZqPlDSDEntry& sheet, const std::optional<EmbeddedList>& list)
{
    auto origin = std::make_shared<CRepublishData>();
    origin->parentPackagePath = sheet.parentQvxFilePath;
    origin->markupPropertiesPath = sheet.markupPropertiesFilePath;
    origin->originalPackageName = sheet.orginalQvxName;
    origin->sheetIdentifier = sheet.sheetIdentifier;
    if (list) origin->listPath = list->path;
    return origin;
}

ZqString configurationOf(const ZqPlPlotInfo& info)
{
    const auto layout = zqdbOpen<ZqDbLayout>(info.layout);
    return (info.overrideSettings ? info.overrideSettings : layout.get())->plotCfgName;
}

// Returns whether a device makes packages and has no password set. Only such devices have a password option.
bool makesUnprotectedPackages(const ZqPlPlotConfig& device)
{
    const auto password = device.options.find(u"Password");
    return password != device.options.end() && password->second == ZqPlOption(ZqString());
}

}

SheetPlotter::SheetPlotter(JobRun& job, std::unique_ptr<ZqPlPlotEngine> engine)
    : job_(job),
      progress_(job.data.parent, job.isPreview, job.isPreview ? 1 : int(job.entries.size()), job.dialog, !job.isPreview,
          !job.stopsAtFailure),
      documents_(job.log),
      count_(job.isPreview ? 1 : int(std::ranges::count_if(job.entries, job.isPlottable)))
{
    engine_.engine = std::move(engine);
}

template<class Reason> bool SheetPlotter::fail(Reason reason, ZqText detail)
{
    job_.log.error(reason, detail);
    return false;
}

bool SheetPlotter::recordCancellation()
{
    ZqPlPlotProgressDialog* const dialog = progress_.get_progdlg();
    if (dialog->isPlotCancelled())
        outcome_ = jobCancelled;
    else if (dialog->isSheetCancelled())
        outcome_ = sheetCancelled;
    else
        return false;
    return true;
}

SheetPlotter::Outcome SheetPlotter::plot(ZqPlDSDEntry& entry)
{
    outcome_ = failed;
    return plotSheet(entry) ? plotted : outcome_;
}

bool SheetPlotter::plotSheet(ZqPlDSDEntry& entry)
{
    if (job_.log.isCancelled) return false;
    const ZqString drawing = drawingOf(entry);
    PlotStampHelper::setPlotStampDrawingName(&drawing);
    const ScopeExit forgetDrawing([] { callAtEnd([] { PlotStampHelper::setPlotStampDrawingName(nullptr); }); });
    job_.log.sheet(job_.list, entry);
    job_.log.startSheet();
    if (!job_.isPlottable(entry)) {
        job_.logProblems(entry);
        return false;
    }

    ++number_;
    if (recordCancellation()) return false;
    setCurrentPublishedSheet(entry, number_, count_, job_.isPreview);
    progress_.SetProgressInfo(entry.krtName, entry.title, number_ - 1, count_, 2);
    job_.plotter.sheetName = entry.title;
    // The job has removed such sheets before, but then a reactor may have changed the format.
    if (entry.has3dQvxSetup && !makesPackages(job_.list)) return fail(zqMsg::modelInPdf);

    ZqApDocument* const document = documents_.open(entry.krtName);
    if (!document) return fail(zqMsg::unreadableDrawing);
    if (recordCancellation()) return false;
    document->pushDbmod();
    const ScopeExit restoreDbmod([document] { document->popDbmod(); });
    const ZqAxDocLock lock(document);
    if (lock.lockStatus != zqOk) return fail(zqMsg::drawingIsLocked);
    return plotDrawing(entry, drawing);
}

bool SheetPlotter::plotDrawing(ZqPlDSDEntry& entry, ZqText drawing)
{
    ZqDbDatabase& database = *zqdbHostApplicationServices()->workingDatabase();
    const ValueOverride layoutRestorer(database.currentLayout, database.currentLayout);
    const ValueOverride viewportRestorer(database.cvport, database.cvport);
    const PaperSizeRestorer paper(zqdbHostApplicationServices()->layoutManager()->findLayoutNamed(entry.layout));
    Layout layout;
    if (!showLayout(entry, layout)) return false;
    if (entry.has3dQvxSetup) return exportModel(entry);

    Settings settings;
    Device device;
    if (!chooseSettings(entry, *layout, settings) || !chooseDevice(device)) return false;
    PlotOptionOverrides options(device);
    if (!job_.toDevices) setDeviceOptions(options, *layout);
    ZqPlPlotInfo info{layout->objectId(), settings.get(), device, !job_.toDevices, nullptr, nullptr};
    if (!validate(info) || !chooseFile(entry, info.validatedConfig)) return false;
    if (!job_.toDevices) beginSheet(entry);
    if (job_.plotter.isRepublishing) job_.plotter.origin = originOf(entry, job_.republishList);
    return !recordCancellation() && plotPage(entry, info, drawing);
}

// Exports the 3D model to a temporary package, and adds it to the job's package from there.
bool SheetPlotter::exportModel(ZqPlDSDEntry& entry)
{
    CZq3dPublishApp& app = CZq3dPublishApp::instance();
    const Zq3dQvxPublisher* const publisher = app.CurrentPublisher(); // null in a preview
    if (!publisher) return fail(zqMsg::modelNotWritten);
    if (!chooseSheetFile(entry, true)) return false;
    ZqDbDatabase& drawing = *zqdbHostApplicationServices()->workingDatabase();
    // The model gets the view of model space.
    drawing.currentLayout = zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace)->layoutId;
    const ZqString model = job_.temporaryFiles.add(u"QVX", u".qvx");
    bool isExported = false;
    {
        const ValueOverride target(entry.tempQvxPath, model);
        beginSheet(entry);
        isExported = app.Plot3dQvx(job_.log.reactors->sheetInfo, false, progress_.get_progdlg());
    }
    for (const auto& [warning, detail] : publisher->warnings())
        job_.log.warning(warning, detail);
    if (recordCancellation()) return false;
    ZqString reason = publisher->failure;
    try {
        if (isExported) job_.package.addSheetPackage(entry, model, file_);
    } catch (const QVXCore::QVXException& error) {
        isExported = false;
        reason = error.explanation();
    }
    if (!isExported) return fail(zqMsg::modelNotWritten, reason);
    job_.embedsList = false;
    ++job_.pages;
    return true;
}

bool SheetPlotter::showLayout(const ZqPlDSDEntry& entry, Layout& layout)
{
    ZqLayoutManager& layouts = *zqdbHostApplicationServices()->layoutManager();
    const ZqDbObjectId id = layouts.findLayoutNamed(entry.layout);
    const auto status = job_.data.publishSheetValidator->validateEntry(&entry, false);
    if (status == ZqPublishSheetValidator::uninitializedLayout)
        ZqPlGetHostAppServices()->internalServices()->initLayout(id);
    if (layouts.setCurrentLayout(entry.layout) != zqOk) return fail(zqMsg::noSuchLayout);
    layout = zqdbOpen<ZqDbLayout>(id);
    if (!layout) return fail(zqMsg::noCurrentLayout);
    if (!layout->modelType) zqedPspace();
    return true;
}

bool SheetPlotter::chooseSettings(const ZqPlDSDEntry& entry, const ZqDbLayout& layout, Settings& settings)
{
    const ZqPlPageSetupOverrideManager& setups = *zqplPageSetupOverrideManagerPtr();
    if (entry.setupType == entry.ofDrawing) {
        settings = setups.importNamedPageSetup(entry.NPS);
        if (!settings || settings->modelType != layout.modelType) return fail(zqMsg::noPageSetup);
    } else if (entry.setupType == entry.ofOtherDrawing) {
        settings = setups.importNamedPageSetup(entry.NPS, entry.NPSSourceKRT);
        if (!settings) return fail(zqMsg::noForeignPageSetup);
    } else if (entry.setupType == entry.forExport) {
        settings = setups.getExportPlotSettings();
    } else if (entry.setupType != entry.ofLayout && entry.setupType != entry.alsoOfLayout) {
        return fail(zqMsg::noPageSetup);
    }
    if (settings && settings->paperWidth == 0) { // without a paper size, use the paper of the layout
        auto own = std::make_unique<ZqDbPlotSettings>(settings->modelType);
        own->copyFrom(settings.get());
        own->canonicalMediaName = layout.canonicalMediaName;
        own->paperWidth = layout.paperWidth;
        own->paperHeight = layout.paperHeight;
        settings = std::move(own);
    }
    return !job_.plotter.isRepublishing || !layout.modelType || chooseMarkedArea(entry, layout, settings);
}

// If a package is published again with its markup, plots the part of model space that the markup is about.
bool SheetPlotter::chooseMarkedArea(const ZqPlDSDEntry& entry, const ZqDbLayout& layout, Settings& settings)
{
    const auto [left, right] = std::minmax({entry.llx, entry.urx}); // any two corners will do
    const auto [bottom, top] = std::minmax({entry.lly, entry.ury});
    if (!entry.hasPlotPort || left == right || bottom == top) return true;
    auto own = std::make_unique<ZqDbPlotSettings>(true);
    own->copyFrom(settings ? settings.get() : &layout);
    settings = std::move(own);
    ZqPlotSettingsValidator& validator = *zqdbHostApplicationServices()->plotSettingsValidator();
    ZqStatus status = validator.setPlotWindowArea(*settings, left, bottom, right, top);
    if (status == zqOk) status = validator.setPlotType(*settings, settings->windowArea);
    return status == zqOk || fail(status);
}

bool SheetPlotter::chooseDevice(Device& device)
{
    ZqPlPlotConfigManager& devices = *zqplPlotConfigManagerPtr();
    device = job_.device;
    if (device) return true;
    if (!job_.toDevices) {
        ZqStatus why = zqOk;
        const ZqString name = zqplGetQvxConfigName(job_.list);
        device = devices.config(name, &why);
        if (!device) job_.log.error(why, name);
        return device != nullptr;
    }
    if (engine_.isDocumentOpen()) { // all sheets of a document use the device of the first one
        device = devices.currentConfig();
        if (ZqPlOption* const collate = device->option(u"Publish Collate")) *collate = true;
    }
    return true; // without a device, that of the layout is used
}

// If the device lacks one of the options, logs an error and cancels the job after this sheet.
void SheetPlotter::setDeviceOptions(PlotOptionOverrides& device, const ZqDbLayout& layout)
{
    const ZqPlDSDData& list = job_.list;
    const auto check = [this](ZqStatus status) {
        if (status == zqOk) return;
        job_.log.error(status);
        job_.log.isCancelled = true;
    };
    if (!list.currentPrecision.empty()) {
        const Resolutions wanted =
            resolutionsFor(list, &layout, zqdbHostApplicationServices()->workingDatabase()->insunits);
        check(device.setVectorResolution(wanted.vector));
        check(device.setOption(u"Gradient_Limit", wanted.gradient));
        check(device.setOption(u"Raster_Limit", wanted.color));
        check(device.setOption(u"Monochrome_Raster_Limit", wanted.mono));
    }
    device.setLineMerge(list.lineMerge);
    device.setViewNewFile(list.viewFile);
    check(device.setOption(u"Include_Layer", list.includeLayerInfo));
}

bool SheetPlotter::validate(ZqPlPlotInfo& info)
{
    ZqPlPlotInfoValidator validator;
    if (!job_.toDevices) validator.mediaMatchingPolicy = nearestPaper;
    ZqStatus status = validator.validate(info);
    if (status == zqNoMatchingPaper && !job_.toDevices) status = findPaper(validator, info);
    if (status == zqNoPlotConfig) return fail(status, configurationOf(info));
    if (status != zqOk) return fail(status);
    const ZqPlPlotConfig& device = *info.validatedConfig;
    job_.log.field(zqLogPaper, device.localMediaName(info.validatedSettings->canonicalMediaName));
    job_.log.field(zqLogDevice, device.deviceName);
    if (job_.toDevices && job_.lacksPassword() && makesUnprotectedPackages(device)) return fail(zqMsg::noPassword);
    const bool hasRightDriver = job_.toDevices || device.modelName == outputFormats[FolioFormatOfList(job_.list)].model;
    return hasRightDriver || fail(zqMsg::wrongConfiguration, device.name);
}

// For a paper that the device does not have. Files can have any reasonable size, so this tries a custom paper first,
// and then the nearest paper of the device.
ZqStatus SheetPlotter::findPaper(ZqPlPlotInfoValidator& validator, ZqPlPlotInfo& info)
{
    using Validator = ZqPlPlotInfoValidator;
    constexpr struct {
        unsigned bits, text;
    } reasons[] = {{Validator::invalidSize, zqMsg::badPaperSize}, {Validator::tooWide, zqMsg::paperTooWide},
        {Validator::tooHigh, zqMsg::paperTooHigh}, {Validator::tooSmall, zqMsg::paperTooSmall},
        {Validator::noPrintableArea, zqMsg::noRoomOnPaper}, {Validator::notSupported, zqMsg::paperNotSupported}};
    const unsigned problems = validator.customSizeProblems(info);
    for (const auto& [bits, text] : reasons)
        if (problems & bits) job_.log.error(text);
    if (problems) return zqNoCustomPaper;
    validator.mediaMatchingPolicy = customPaper;
    const ZqStatus status = validator.validate(info);
    if (status != zqNoMatchingPaper) return status;
    validator.mediaMatchingPolicy = nearestPaper;
    validator.mediaMatchingThreshold = 500'000;
    return validator.validate(info);
}

bool SheetPlotter::chooseFile(ZqPlDSDEntry& entry, const Device& device)
{
    const bool isFirst = !engine_.isDocumentOpen();
    if (isFirst) first_ = &entry, device_ = device;
    if (!job_.toDevices) return chooseSheetFile(entry, !device->hidesFilePath);
    return !isFirst || choosePlotFile(entry, *device);
}

bool SheetPlotter::chooseSheetFile(ZqPlDSDEntry& entry, bool isLogged)
{
    const ZqText extension = extensionOf(FolioFormatOfList(job_.list));
    const bool isMultiSheet = IsMultiSheetDSD(job_.list);
    if (isMultiSheet) {
        if (job_.package.packagePath.empty()) job_.package.packagePath = job_.temporaryFiles.add(u"QVX", extension);
        file_ = job_.package.packagePath;
    } else {
        entry.finalFilePath = job_.sheetFiles.assign(entry.number, wantedFile(job_.list, entry, extension));
        if (!zqIsPlotFile(entry.finalFilePath, extension)) return fail(zqMsg::notAPlotFile, entry.finalFilePath);
        file_ = entry.tempQvxPath = job_.temporaryFiles.add(u"QVX", u"Temp" + ZqString(extension));
    }
    if (isLogged && !job_.isPreview)
        job_.log.field(zqLogPlotFile, isMultiSheet ? job_.list.destinationName : entry.finalFilePath);
    return true;
}

bool SheetPlotter::choosePlotFile(ZqPlDSDEntry& entry, const ZqPlPlotConfig& device)
{
    const auto temporary = [&] { return job_.temporaryFiles.add(u"plot", device.defaultExtension); };
    makesFile_ = device.plotsToFile || !entry.plotToFileName.empty();
    target_.clear();
    file_.clear();
    if (!makesFile_) {
        job_.sheetFiles.assignNone(entry.number);
        if (job_.list.noOfCopies > 1 || job_.oneDocument) file_ = temporary(); // sent when all sheets are plotted
        return true;
    }
    file_ = job_.sheetFiles.assign(entry.number, wantedFile(job_.list, entry, device.defaultExtension));
    const ZqString folder = file_.substr(0, file_.rfind(u'/') + 1);
    if (entry.plotToFileName.empty() && !canWriteTo(folder)) return fail(zqMsg::unwritableFolder, folder);
    if (!zqIsPlotFile(file_, device.defaultExtension)) return fail(zqMsg::notAPlotFile, file_);
    if (!device.hidesFilePath) job_.log.field(zqLogPlotFile, file_);
    if (job_.oneDocument && !isDeviceOrPipe(file_)) // delivered when it is complete
        target_ = std::exchange(file_, temporary());
    return true;
}

void SheetPlotter::beginSheet(ZqPlDSDEntry& entry)
{
    if (entry.sheetIdentifier.empty()) entry.sheetIdentifier = QVXCore::QVXUUID().next(false).view();
    job_.log.reactors->sheetInfo = {&entry, job_.log.logger()};
    ZqApDocument* const document = zqDocManagerPtr()->currentDocument();
    const ZqString file = entry.finalFilePath;
    job_.log.reactors->SendBeginSheet();
    zqDocManagerPtr()->setCurrentDocument(document); // a reactor may have opened another one
    if (entry.finalFilePath != file) entry.finalFilePath = job_.sheetFiles.reassign(file, entry.finalFilePath);
}

bool SheetPlotter::checkStage(ZqStatus stage)
{
    if (stage == zqOk) return true;
    if (recordCancellation()) return false;
    const bool isNotReady = stage == zqDeviceNotReady;
    return fail(
        zqMsg::plottingFailed, isNotReady ? text(zqMsg::deviceNotReady) + u": " + nameOf(*device_) : ZqString());
}

bool SheetPlotter::plotPage(const ZqPlDSDEntry& entry, ZqPlPlotInfo& info, ZqText drawing)
{
    const auto endsDocument = [&] { return !job_.oneDocument || &entry == &job_.entries.back(); };
    const auto draw = [this] {
        const ZqStatus status = engine_.beginGenerateGraphics();
        if (status == zqCannotCollate) job_.oneDocument = false;
        return (status == zqCannotCollate || checkStage(status)) && checkStage(engine_.endGenerateGraphics());
    };
    ZqPlPlotPageInfo page;
    int pageStatus = 0;
    setJobOptions(*info.validatedConfig, job_.plotter);
    const bool isPlotted = (engine_.isDocumentOpen() || beginDocument(info, drawing)) &&
        checkStage(engine_.beginPage(page, info, endsDocument())) && draw() && checkStage(engine_.endPage(&pageStatus));
    if (isPlotted) ++pages_;
    engine_.leavePage();
    job_.log.wantsExport |= pageStatus == zqPageExport;
    job_.log.wantsNext |= pageStatus == zqPageNext;
    job_.log.wantsPrevious |= pageStatus == zqPagePrevious;

    // The document stays open for the following sheets, even if this one has failed.
    const bool staysOpen = engine_.isDocumentOpen() && !endsDocument();
    return (staysOpen || finishDocument()) && isPlotted;
}

bool SheetPlotter::beginDocument(ZqPlPlotInfo& info, ZqText drawing)
{
    CKqUiPathname path;
    path.Parse(drawing);
    const ZqString name = intVariable(u"FULLPLOTPATH") == 0 ? path.GetBasename() : path.GetFullPath();
    const bool toFile = !file_.empty() && !job_.isPreview;
    return checkStage(engine_.beginPlot(progress_.get_progdlg())) &&
        checkStage(engine_.beginDocument(info, name, 1, toFile, toFile ? file_ : ZqString()));
}

bool SheetPlotter::finishDocument()
{
    const bool isFinished = checkStage(engine_.endDocument());
    if (isFinished && pages_ > 0) {
        job_.pages += pages_;
        if (job_.toDevices && !job_.isPreview) deliverPlot();
    }
    pages_ = 0;
    return checkStage(engine_.endPlot()) && isFinished;
}

// Takes care of a finished document for a device or a plot file. A temporary file is sent to its device later, with all
// others. A plot that went directly to the device is only recorded.
void SheetPlotter::deliverPlot()
{
    if (!makesFile_ && !file_.empty()) {
        job_.plots.push_back({first_, file_, device_});
    } else if (!makesFile_) {
        job_.plottedDevices.insert(device_->deviceName);
    } else if (target_.empty()) {
        job_.hasFile = true;
        notifyOutputFile(file_, job_.list.viewFile);
    } else if (!zqedIsEnding()) {
        job_.hasFile |= deliverCombinedFile(job_, file_, target_);
    }
}

}
