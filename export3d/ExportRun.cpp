// The course of an export: the commands, the publish job around it, and the loop over the entities.
#include "export3d/App.h"
#include "export3d/ClassNames.h"
#include "export3d/NavTree.h"
#include "export3d/Publisher.h"
#include "host/api/Dialogs.h"
#include "host/api/Document.h"
#include "host/api/Editor.h"
#include "host/api/Paths.h"
#include "host/api/PlotServices.h"
#include "publish/base/Files.h"
#include "publish/base/Scope.h"
#include "publish/base/Texts.h"
#include "publish/reactors/Metadata.h"
#include "publish/reactors/ReactorManager.h"
#include "publish/services/Dialogs.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/UUID.h"
#include "qvxcore/Utf.h"

using namespace publish;

namespace {

bool canExport() // if not, tells the user why
{
    ZqApDocument* const document = zqDocManagerPtr()->currentDocument();
    if (!document) return refuseInMessageBox(zqMsg::noOpenDrawing);
    const ZqPublishReactorManager* const reactors = ZqPublishGetReactorMgr();
    if (reactors && reactors->isPublishing) return refuse(zqMsg::alreadyPublishing); // called by a reactor
    if (document->refresh() != zqOk) { // the host has already reported why
        zqedFailCommand();
        return false;
    }
    return (intVariable(u"TILEMODE") == 1 && intVariable(u"BLOCKEDITOR").value_or(0) == 0) ||
        refuse(zqMsg::modelSpaceOnly);
}

void clearSelection(Zq3dQvxConfig& config)
{
    config.CleanupRefPathArray();
    config.allObjects = true;
}

bool canWrite(ZqText file)
{
    if (isDeviceOrPipe(file)) return true; // devices and pipes can't be tested without writing to them
    return !IsFileReadOnly(file) && QVXCore::SavedFile().open(zqNativePath(file));
}

void printDetail(unsigned id, const ZqString& detail) { zqutPrintf(text(id) + u": " + detail + u'\n'); }

void open(const ZqString& file)
{
    constexpr int opened = 32; // higher values mean success
    constexpr struct {
        int answer;
        unsigned text;
    } reasons[] = {{0, zqMsg::openedNoMemory}, {2, zqMsg::openedNoFile}, {3, zqMsg::openedNoFolder},
        {8, zqMsg::openedNoMemory}, {26, zqMsg::openedFileInUse}, {31, zqMsg::openedNoProgram}};
    const int answer = zqShellOpen(file);
    if (answer > opened) return;
    unsigned reason = zqMsg::notOpened;
    for (const auto& known : reasons)
        if (known.answer == answer) reason = known.text;
    constexpr int exclamationMark = 48;
    zqMessageBox(text(reason), text(zqMsg::publishingCaption), exclamationMark);
}

void offerToOpen(const ZqString& file)
{
    constexpr int yes = 6;
    if (promptsAreAnswered(fromScript | fromProgram)) return ZqPlGetHostAppServices()->jobStatus(zqJobWroteFile, &file);
    KqHostTaskDialog question;
    if (question.loadFromFile(u"ZqPublish.3DQVXCreated", {{u"FileName", u'"' + file + u'"'}}) &&
        question.showDialog() == yes)
        open(file);
}

}

void CZq3dPublishApp::cmd3dQvxOut()
{
    const TemporaryResourceOverride texts;
    if (!canExport()) return;
    CZq3dPublishApp& app = instance();
    const ScopeExit afterwards([&app] { clearSelection(app.config_); });
    ZqApHostDialogNavFileParams params;
    if (!showDialog(modelFileDialog, params)) return;
    CKqUiPathname name;
    name.Parse(params.fileName);
    const int format = zqLower(name.GetExtension()) == u"qvxx";
    if (format != GetDefaultQvxFormat()) SetDefaultQvxFormat(format);
    app.exportTo(params.fileName);
}

void export3dQVX(bool reset, ZqText file, bool prompt)
{
    const TemporaryResourceOverride texts;
    CZq3dPublishApp& app = CZq3dPublishApp::instance();
    if (reset) return clearSelection(app.get3dQvxPublishOptions());
    if (!canExport()) return;
    const ScopeExit afterwards([&app] { clearSelection(app.get3dQvxPublishOptions()); });
    if (!IsValidPath(file)) {
        refuse(zqMsg::notAModelPath, file);
    } else if (!canWrite(file)) {
        refuse(zqMsg::unwritableFile, file);
    } else if (!prompt) {
        app.exportTo(ZqString(file));
    } else {
        app.cmd3dQvxOutCli(ZqString(file));
    }
}

bool CZq3dPublishApp::cmd3dQvxOutCli(ZqString file)
{
    const TemporaryResourceOverride texts;
    if (!canExport()) return false;
    const auto objects = askKeyword(text(zqMsg::whichObjects), zqMsg::objectKeywords);
    if (!objects) return false;
    config_.allObjects = *objects != u"Select";
    if (!config_.allObjects) {
        config_.CleanupRefPathArray();
        if (selectNestedEntity(config_) == 0) return refuse(zqMsg::nothingSelected);
    }
    const ZqApDocument& document = *zqDocManagerPtr()->currentDocument();
    ZqPl3dQvxOptions options;
    options.groupByXrefHierarchy = hasXref(*document.database());
    if (options.groupByXrefHierarchy) {
        const auto answer = askKeyword(text(zqMsg::groupByXrefs), zqMsg::xrefKeywords);
        if (!answer) return false;
        options.groupByXrefHierarchy = *answer != u"No";
    }
    const auto materials = askKeyword(text(zqMsg::includeMaterials), zqMsg::materialKeywords);
    if (!materials) return false;
    options.includeMaterials = *materials == u"Yes";
    config_.dsdData.options3d = options;
    if (file.empty()) file = QVXCore::toUtf16(zqNativePath(document.fileName).replace_extension(".qvx").native());
    return exportTo(file);
}

bool CZq3dPublishApp::exportTo(const ZqString& file)
{
    if (!zqMayHoldPlots(file)) {
        printDetail(zqMsg::cannotReplaceFile, file);
        zqedFailCommand();
        return false;
    }
    CKqUiPathname name;
    name.Parse(file);
    config_.title = name.GetFilename();
    config_.dsdData.destinationName = file;
    return Publish3dQvx();
}

bool CZq3dPublishApp::Publish3dQvx()
{
    const TemporaryResourceOverride texts;
    const ZqApDocument* const document = zqDocManagerPtr()->currentDocument();
    if (!document) return refuseInMessageBox(zqMsg::noOpenDrawing);
    if (!folioReactorMgr()) return refuseInMessageBox(zqMsg::hostPartMissing);
    ZqPublishReactorManager& reactors = *ZqPublishGetReactorMgr();
    const ValueOverride running(reactors.isPublishing, true);
    ZqPlDSDEntry sheet;
    sheet.title = config_.title;
    sheet.krtName = sheet.orgSheetPath = document->fileName;
    sheet.has3dQvxSetup = true;
    sheet.sheetIdentifier = QVXCore::QVXUUID().next(false).view();
    const ScopeExit noJob([&reactors] {
        reactors.beginJobInfo = {};
        reactors.sheetInfo = {};
    });
    reactors.sheetInfo = {&sheet, nullptr};
    reactors.reactorInfo = {};
    reactors.reactorInfo.destinationName = config_.dsdData.destinationName;
    reactors.beginJobInfo = {};
    reactors.beginJobInfo.dsdData = &config_.dsdData;
    reactors.SendAboutToBeginPublishingNotification();
    reactors.reactorInfo.destinationName = config_.dsdData.destinationName; // a reactor may have changed it
    if (!publisher_) return refuseInMessageBox(zqMsg::modelForDevice); // a reactor has changed the type of the list

    publisher_->inMultiSheetJob = false;
    reactors.SendBeginSheet();
    const bool isExported = Plot3dQvx(reactors.sheetInfo, true);
    for (const auto& [warning, detail] : publisher_->warnings())
        printDetail(warning, detail);
    if (isExported) {
        offerToOpen(config_.dsdData.destinationName);
        reactors.SendEndNotification();
    } else {
        printDetail(zqMsg::modelNotWritten, publisher_->failure);
        zqedFailCommand();
        reactors.SendOnCancelledOrFailedNotification();
    }
    return isExported;
}

bool CZq3dPublishApp::Plot3dQvx(const ZqPublishSheetInfo& sheet, bool isAlone, ZqPlPlotProgressDialog* progress)
{
    if (!sheet.dsdEntry->has3dQvxSetup || !publisher_) return false;
    if (!isAlone) config_.allObjects = true;
    publisher_->inMultiSheetJob = !isAlone;
    config_.title = sheet.dsdEntry->title;
    return cmd3dQvxOutImp(isAlone ? config_.dsdData.destinationName : sheet.dsdEntry->tempQvxPath, progress);
}

bool CZq3dPublishApp::cmd3dQvxOutImp(const ZqString& file, ZqPlPlotProgressDialog* dialog)
{
    ZqDbDatabase& drawing = *zqdbHostApplicationServices()->workingDatabase();
    Zq3dQvxPublisher& publisher = *publisher_;
    drawing.evaluateFields(ZqDbDatabase::whenPublishing);
    const bool isPicked = !config_.allObjects;
    if (isPicked)
        refreshSelection(config_);
    else
        selectAll(config_, drawing);
    publisher.picked = isPicked ? selectionExtents(config_) : std::nullopt;
    const auto entities = std::move(config_.entityRefs);
    const auto paths = std::move(config_.refPaths);
    clearSelection(config_);

    Zq3dQvxPropertiesPublisherImp properties;
    Zq3dQvxPropNav navigator({config_.layerGrouping, config_.dsdData.options3d.groupByXrefHierarchy});
    publisher.setPropertiesPublisher(&properties);
    publisher.setNavigator(&navigator);
    const ScopeExit leave([&publisher] {
        publisher.setPropertiesPublisher(nullptr);
        publisher.setNavigator(nullptr);
        publisher.cancelled = false; // for the next sheet
    });
    publisher.title = config_.title;
    publisher.includeMaterials = config_.dsdData.options3d.includeMaterials;
    publisher.failure = text(zqMsg::cancelled);

    const size_t count = entities.size(), step = count / 100 + 1;
    PlotProgressHelper progress(nullptr, false, int(count), dialog, true, false);
    const ValueOverride<std::function<bool()>> untilStopped(publisher.isStopped,
        [user = progress.get_progdlg()] { return user->isPlotCancelled() || user->isSheetCancelled(); });
    try {
        publisher.begin(&drawing, file);
        for (size_t i = 0; i < count && !publisher.cancelled; ++i) {
            if (i % step == 0)
                progress.SetProgressInfo(drawing.fileName, text(zqMsg::exportingModel), int(i), int(count), 2);
            publisher.publishEntity(entities[i], paths[size_t(entities[i].pathIndex)]);
            if (i % step == 0) publisher.cancelled |= publisher.isStopped();
        }
        if (isPicked && publisher.isEmpty && !publisher.cancelled) {
            publisher.failure = text(zqMsg::nothingToShow);
            publisher.cancelled = true;
        }
        return publisher.end();
    } catch (const std::exception& error) {
        if (!zqedIsInterrupted()) publisher.failure = QVXCore::toUtf16(error.what());
    }
    return false;
}
