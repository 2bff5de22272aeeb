#include "publish/options/Options.h"
#include "host/api/PlotConfig.h"
#include "publish/base/RegistryPaths.h"
#include "publish/base/Texts.h"
#include "publish/list/FolioNames.h"
#include "publish/options/PageSetupOverrideManager.h"
#include "publish/options/Precisions.h"
#include "publish/reactors/ReactorManager.h"
#include "publish/ui/Dialogs.h"
#include "publish/ui/Form.h"

#include <algorithm>
#include <set>

namespace publishui {
namespace {

using Manager = ZqPublishUIReactorManager;

// The notifications that the reactors of other modules get from a dialog.
struct DialogNotifications {
    void (Manager::*persist)(ZqText, bool);
    void (Manager::*begin)(IUnknown**, ZqPublishUIReactorInfo&);
};
constexpr DialogNotifications publishing{
    &Manager::PersistenceRegistryForPublishOptionsDialog, &Manager::SendOnInitPublishOptionsDialog};
constexpr DialogNotifications autoPublishing{
    &Manager::PersistenceRegistryForAutoPublishDialog, &Manager::SendOnInitAutoPublishSettingsDialog};
constexpr DialogNotifications exporting{
    &Manager::PersistenceRegistryForExportOptionsDialog, &Manager::SendOnInitExportOptionsDialog};

// Shows a dialog. First lets other modules load their settings and add private data to the list. Returns false if the
// user cancelled.
template<class Ask>
bool edit(const ZqString& key, const DialogNotifications& notifications, ZqPlDSDData* list, const Ask& ask)
{
    Manager& manager = *GetPublishUIReactorMgr();
    ZqPublishUIReactorInfo info;
    info.dsdData = list;
    IUnknown* none = nullptr;
    (manager.*notifications.persist)(key, false);
    (manager.*notifications.begin)(&none, info);

    Form form;
    ask(form);
    return bool(form);
}

void saveReactorSettings(const DialogNotifications& notifications, const ZqString& key)
{
    (GetPublishUIReactorMgr()->*notifications.persist)(key, true);
}

// Copies the private data that other modules have just saved into the list, so that it also applies to this job.
void copyPrivateData(ZqPlDSDData& list, const ZqString& key)
{
    ZqPublishOptionsBase options;
    options.InitializeUnrecognizedDataFromRegistry(key);
    ZqPlDSDData kept;
    kept.unrecognizedSections = options.privateSections;
    kept.unrecognizedLines = options.privateLines;
    for (const ZqString& section : std::set(options.privateSections.begin(), options.privateSections.end()))
        ZqPublishListInfo{&list}.WritePrivateSection(section, ZqPublishListInfo{&kept}.GetPrivateData(section));
}

void askForFormat(Form& form, ZqPublishOptionsBase& options)
{
    int format = options.publishFormat - 1;
    form.choose(u"Format", formatKeywords(), format);
    options.publishFormat = format + 1;
}

bool makesPackages(const ZqPublishOptionsBase& options)
{
    const auto format = publish::formatOfOption(options.publishFormat);
    return !format || publish::outputFormats[*format].isPackage;
}

// Only the first two questions apply to all formats, the others only to packages. passwordModes must not contain "Type"
// if the options only apply later, because the password itself is never saved.
void askForContents(Form& form, ZqPublishOptionsBase& options, ZqText passwordModes = u"None Ask Type")
{
    form.decide(u"Include the layers", options.includeLayerInfo);
    form.decide(u"Merge lines that cross", options.isLineMerge);
    if (!makesPackages(options)) return;

    form.choose(u"Password", passwordModes, options.passwordProtection);
    if (options.passwordProtection == ZqPublishOptionsBase::passwordInOptions) {
        const ZqString known = options.password;
        form.password(u"Password", options.password);
        if (options.password != known) form.repeatPassword(options.password);
    }
    form.decide(u"Include the properties of blocks", options.includeBlockInfo);
    if (!options.includeBlockInfo) return;
    const ZqString known = options.blockTemplateFile;
    form.text(u"Block template", options.blockTemplateFile);
    // An absolute path, so that the template is found from any folder.
    if (!options.blockTemplateFile.empty() && options.blockTemplateFile != known)
        options.blockTemplateFile = absolutePath(options.blockTemplateFile);
}

// Asks for the number of a precision. Precisions of the user's profile are marked with stars.
void choosePrecision(Form& form, const ZqPlDSDData& list, int& index)
{
    if (!form) return;
    const ZqArray<ZqString> titles = publish::precisionTitles(list);
    const size_t own = titles.size() - list.precisionEntries.size();
    ZqString shown = u"0 none";
    for (size_t i = 1; i < titles.size(); ++i) {
        const bool isProfile = i >= own && list.precisionEntries[i - own].profilePrecision;
        shown += u"  " + publish::numberText(i) + u' ';
        shown += isProfile ? publish::starPrecisionTitle(titles[i]) : titles[i];
    }
    zqutPrintf(shown + u'\n');
    form.number(u"Precision", 0, int(titles.size()) - 1, index);
}

void askForPrecision(Form& form, ZqPlDSDData& list)
{
    ZqPlDSDData offered;
    offered.precisionEntries = publish::offeredPrecisions(list);
    const ZqArray<ZqString> titles = publish::precisionTitles(offered);
    const auto isCurrent = [&](const ZqString& title) { return !zqStricmp(title, list.currentPrecision); };
    const auto current = std::ranges::find_if(titles, isCurrent);
    const int shown = current == titles.end() ? 0 : int(current - titles.begin());
    int index = shown;
    choosePrecision(form, offered, index);
    if (!form || index == shown) return;
    list.currentPrecision = titles[size_t(index)];
    publish::findPrecision(list); // copies it to the list, so that other users of the list have it, too
}

void askForSheets(Form& form, ZqPublishOptions& options)
{
    if (!makesPackages(options)) return;
    form.decide(u"Include the properties of sheets", options.includeSheetInfo);
    form.decide(u"Include the properties of the sheet set", options.includeSheetSetInfo);
    form.decide(u"Group 3D models by linked drawings", options.groupByXrefHierarchy);
    form.decide(u"Publish 3D models with materials", options.publishWithMaterials);
}

void askForResolution(Form& form, ZqPlPlotConfig& device)
{
    ZqPlOption* const option = device.option(u"Hardcopy_Resolution");
    if (auto* const resolution = option ? std::get_if<int32_t>(option) : nullptr)
        form.number(u"Dots per inch", 72, 4800, *resolution);
}

}

ZqString formatKeywords()
{
    ZqString all;
    for (const publish::OutputFormat& format : publish::outputFormats)
        (all += all.empty() ? u"" : u" ") += format.keyword;
    return all;
}

ZqPlDSDData::FolioFormat defaultFormat()
{
    uint32_t format = 0;
    const ZqString key = GetZqPublishRegPath();
    if (!ReadDlgRegKey(key, u"FolioFormat", format)) ReadDlgRegKey(key, u"DefaultFolioFormat", format);
    return publish::formatOfOption(int(format)).value_or(ZqPlDSDData::PDF);
}

bool publishOptions(ZqApHostDialogPublishOptsParams& params) { return publishOptions(params, !params.dsdData); }

bool publishOptions(ZqApHostDialogPublishOptsParams& params, bool saveAsDefaults)
{
    if (!params.optDlgTiltle.empty()) zqutPrintf(params.optDlgTiltle + u'\n');
    const ZqString key = GetZqPublishRegPath();
    ZqPublishOptions options;
    options.InitializeFromRegistry(key);
    options.publishFormat = publish::optionOf(defaultFormat());
    const ZqPublishOptions defaults = options;
    ZqPlDSDData list;
    if (params.dsdData) {
        list = *params.dsdData;
        options.InitializeFromDSD(list, false);
        const ZqString folder = folderOf(list.destinationName);
        if (IsMultiSheetDSD(list) && !folder.empty()) options.location = folder;
    }

    ZqPublishOptions shown = options;
    const bool isConfirmed = edit(key, publishing, &list, [&](Form& form) {
        form.decide(u"All sheets in one file", options.isMultiSheetFolio);
        form.folder(u"Folder", options.location);
        if (options.isMultiSheetFolio) form.decide(u"Ask for the file name when publishing", options.promptForFileName);
        if (options.isMultiSheetFolio && !options.promptForFileName) form.text(u"File name", options.fileName);
        askForPrecision(form, list);
        askForContents(form, options);
        askForSheets(form, options);
        if (params.plotConfig) askForResolution(form, *params.plotConfig);
    });
    if (!isConfirmed) return false;
    if (params.dsdData) {
        options.UpdateChangesInDSD(list, shown);
        *params.dsdData = std::move(list);
    }
    if (!saveAsDefaults) return true;
    // The user has chosen the type before this dialog. Compare it with the defaults, so that a change is saved, too.
    shown.publishFormat = defaults.publishFormat;
    shown.isMultiSheetFolio = defaults.isMultiSheetFolio;
    options.SaveChangesToRegistry(key, shown);
    saveReactorSettings(publishing, key);
    if (params.dsdData) copyPrivateData(*params.dsdData, key);
    return true;
}

bool modelOptions(ZqApHostDialog3dQvxPublishOptsParams& params)
{
    ZqPl3dQvxOptions options = *params.options3d;
    bool isAllObject = params.isAllObject;
    Form form;
    form.decide(u"All objects", isAllObject);
    form.decide(u"Group them by linked drawings", options.groupByXrefHierarchy);
    form.decide(u"Include materials", options.includeMaterials);
    if (!form) return false;
    *params.options3d = options;
    params.isAllObject = isAllObject;
    return true;
}

bool autoPublishOptions(ZqApHostDialogPublishOptsParams&)
{
    zqRegRefresh();
    const ZqString key = GetZqAutoPublishRegPath();
    ZqAutoPublishOptions options;
    options.InitializeFromRegistry(key);
    if (options.passwordProtection == options.passwordInOptions) options.passwordProtection = options.askWhenPublishing;
    constexpr ZqText variable = u"AUTOMATICPUB";
    ZqValue value;
    bool isAutomatic = zqedGetVar(variable, value) == zqNormal && value != ZqValue(int16_t(0));
    const bool isConfirmed = edit(key, autoPublishing, nullptr, [&](Form& form) {
        form.decide(u"Publish drawings automatically when you save or close them", isAutomatic);
        int onClose = options.publishOnOption & 1;
        bool afterAsking = options.publishOnOption & 2;
        form.choose(u"When", u"Save Close", onClose);
        form.decide(u"Ask first", afterAsking);
        options.publishOnOption = onClose | afterAsking << 1;
        form.choose(u"Publish", u"Model Layouts Both", options.includeOption);
        form.choose(u"To a folder, to that of the drawing, or to a subfolder of it", u"Folder Drawing Below",
            options.publishToOption);
        if (options.publishToOption == 0) form.folder(u"Folder", options.location);
        askForFormat(form, options);
        form.decide(u"All sheets in one file", options.isMultiSheetFolio);
        askForContents(form, options, u"None Ask");
    });
    if (!isConfirmed) return false;
    options.SaveToRegistry(key);
    saveReactorSettings(autoPublishing, key);
    zqedSetVar(variable, int32_t(isAutomatic));
    return true;
}

QuickPublishOptions::QuickPublishOptions() { readPrecisions(); }

void QuickPublishOptions::readPrecisions()
{
    list_.precisionEntries.clear();
    publish::appendPrecisionFromProfile(list_, false);
}

ZqStatus QuickPublishOptions::showDialog(ZqApHostDialogParams* params)
{
    auto* const own = zqrxCast<ZqApHostDialogPublishOptsParams>(params);
    if (!own) return zqNotApplicable;
    readPrecisions();
    zqRegRefresh();
    const ZqString key = GetZqQuickPublishRegPath();
    ZqPlPageSetupOverrideManager& exports = *zqplPageSetupOverrideManagerPtr();
    ZqQuickPublishOptions options;
    options.InitializeFromRegistry(key);
    options.publishFormat = publish::optionOf(exports.getExportFormat());
    own->returnCode = edit(key, exporting, &list_, [&](Form& form) {
        askForFormat(form, options);
        if (!own->isSaveDlg) {
            form.folder(u"Folder", options.location);
            form.decide(u"All sheets in one file", options.isMultiSheetFolio);
            if (options.isMultiSheetFolio) form.decide(u"Name files after the drawing", options.promptForFileName);
            if (options.isMultiSheetFolio && !options.promptForFileName) form.text(u"File name", options.fileName);
        }
        choosePrecision(form, list_, options.precision);
        askForContents(form, options);
    });
    if (own->returnCode == 1) {
        options.SaveToRegistry(key);
        saveReactorSettings(exporting, key);
        if (const auto format = publish::formatOfOption(options.publishFormat)) exports.setExportFormat(*format);
        options.SetCurrentPrecision();
    }
    return zqOk;
}

}
