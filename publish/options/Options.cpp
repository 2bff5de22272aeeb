#include "publish/options/Options.h"
#include "host/api/Document.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "publish/base/Lifetime.h"
#include "publish/base/RegistryPaths.h"
#include "publish/list/FolioNames.h"
#include "publish/neighbours/Dialogs.h"
#include "publish/options/PageSetupOverrideManager.h"
#include "publish/options/Precisions.h"
#include "publish/options/QvxFormat.h"
#include "qvxcore/Utf.h"

namespace {

struct QuickPublishPassword {
    ZqString text;
};

void read(ZqText key, ZqText name, bool& value)
{
    uint32_t number = 0;
    if (ReadDlgRegKey(key, name, number)) value = number != 0;
}

void read(ZqText key, ZqText name, int& value)
{
    uint32_t number = 0;
    if (ReadDlgRegKey(key, name, number)) value = int(number);
}

void read(ZqText key, ZqText name, ZqString& value) { ReadZqPublishDlgRegKey(ZqCurrentUser, key, name, value); }

void write(ZqText key, ZqText name, int value) { WriteDlgRegKey(key, name, uint32_t(value)); }
void write(ZqText key, ZqText name, const ZqString& value) { WriteZqPublishDlgRegKey(ZqCurrentUser, key, name, value); }

// Lists keep the password mode as two flags.
bool isProtected(int mode)
{
    return mode == ZqPublishOptionsBase::askWhenPublishing || mode == ZqPublishOptionsBase::passwordInOptions;
}
bool asks(int mode) { return mode == ZqPublishOptionsBase::askWhenPublishing; }
int passwordMode(bool isProtected, bool asks)
{
    if (!isProtected) return ZqPublishOptionsBase::noPassword;
    return asks ? ZqPublishOptionsBase::askWhenPublishing : ZqPublishOptionsBase::passwordInOptions;
}

ZqString nameWithoutEnding(ZqText path)
{
    CKqUiPathname name;
    return name.Parse(path) ? name.GetFilename() : ZqString();
}

// Empty without a name: the output is then named after the first sheet.
ZqString outputPath(ZqString folder, ZqText name, std::optional<ZqPlDSDData::FolioFormat> format)
{
    if (name.empty()) return {};
    PathAddAndFixSlash(folder);
    folder += name;
    return format ? publish::withExtensionOf(*format, folder) : folder; // the name may have been typed with its ending
}

template<class Options> void apply(const ZqString& key, ZqPlDSDData& list)
{
    Options options;
    options.InitializeFromRegistry(key);
    options.UpdateDSD(list, false);
}

}

ZqPublishOptionsBase::~ZqPublishOptionsBase() = default;

void ZqPublishOptionsBase::InitializeFromRegistry(ZqText key)
{
    read(key, u"MultiSheetFile", isMultiSheetFolio);
    read(key, u"MergeControl", isLineMerge);
    bool protects = false, prompts = false;
    read(key, u"QvxPwdProtected", protects);
    read(key, u"PromptForPwd", prompts);
    passwordProtection = passwordMode(protects, prompts);
    read(key, u"IncludeLayerInfo", includeLayerInfo);
    read(key, u"IncludeBlockInfo", includeBlockInfo);
    read(key, u"BlockTmplFilePath", blockTemplateFile);
    if (blockTemplateFile.empty()) includeBlockInfo = false;
    publishFormat = publish::qvxxIsDefault() ? toQVXx : toQVX6; // for those who have chosen none
    read(key, u"FolioFormat", publishFormat);
    read(key, u"Name", fileName);
    read(key, u"Location", location);
    InitializeUnrecognizedDataFromRegistry(key);
}

void ZqPublishOptionsBase::InitializeUnrecognizedDataFromRegistry(ZqText key)
{
    constexpr size_t longestName = 1024, longestText = 511; // what does not fit ends its enumeration

    privateSections.clear();
    privateLines.clear();
    for (const ZqString& section : zqRegSubkeys(ZqCurrentUser, key)) {
        if (section.size() > longestName) break;
        const ZqString subkey = ZqString(key) + u'\\' + section;
        if (zqRegRead(ZqCurrentUser, subkey, u"MRU")) continue; // recent files, which are nobody else's business
        for (const ZqString& name : zqRegValues(ZqCurrentUser, subkey)) {
            const auto value = zqRegRead(ZqCurrentUser, subkey, name);
            if (!value || name.size() > longestName) break;
            const auto* const number = std::get_if<uint32_t>(&*value);
            const ZqString text =
                number ? QVXCore::toUtf16(std::to_string(int32_t(*number))) : std::get<ZqString>(*value);
            if (text.size() > longestText) break;
            privateSections.push_back(section);
            privateLines.push_back(name + u'=' + text);
        }
    }
}

void ZqPublishOptionsBase::SaveToRegistry(ZqText key) const
{
    write(key, u"Name", fileName);
    write(key, u"Location", location);
    write(key, u"FolioFormat", publishFormat);
    write(key, u"MultiSheetFile", isMultiSheetFolio);
    write(key, u"MergeControl", isLineMerge);
    write(key, u"QvxPwdProtected", isProtected(passwordProtection));
    write(key, u"PromptForPwd", asks(passwordProtection));
    write(key, u"IncludeLayerInfo", includeLayerInfo);
    write(key, u"IncludeBlockInfo", includeBlockInfo);
    write(key, u"BlockTmplFilePath", blockTemplateFile);
}

void ZqPublishOptionsBase::InitializeFromDSD(const ZqPlDSDData& list, bool partial)
{
    const bool isToFile = !publish::plotsToDevices(list);
    if (!partial) {
        if (isToFile) isMultiSheetFolio = IsMultiSheetDSD(list);
        passwordProtection = passwordMode(list.pwdProtectPublishedQVX, list.promptForPassword);
        includeLayerInfo = list.includeLayerInfo;
        isLineMerge = list.lineMerge;
    }
    password = list.password;
    blockTemplateFile = list.blockTemplatePath;
    includeBlockInfo = list.includeBlockInfo && !blockTemplateFile.empty();
    if (!partial && isToFile) publishFormat = publish::optionOf(FolioFormatOfList(list));
}

void ZqPublishOptionsBase::UpdateDSD(ZqPlDSDData& list, bool partial) const
{
    if (!publish::plotsToDevices(list)) publish::setOutput(list, FolioFormatOfList(list), isMultiSheetFolio);
    list.projectPath = location;
    list.pwdProtectPublishedQVX = isProtected(passwordProtection);
    list.promptForPassword = asks(passwordProtection);
    list.includeLayerInfo = includeLayerInfo;
    list.lineMerge = isLineMerge;
    list.includeBlockInfo = includeBlockInfo;
    list.blockTemplatePath = blockTemplateFile;
    if (!partial) list.password = password;
    const auto format = publish::formatOfOption(publishFormat);
    if (!publishOptions && format && !publish::plotsToDevices(list))
        publish::setOutput(list, *format, isMultiSheetFolio);
    if (useRegistrySettings) {
        list.unrecognizedSections = privateSections;
        list.unrecognizedLines = privateLines;
    }
}

bool ZqPublishOptionsBase::IsDifferentFromDSD(const ZqPlDSDData& list) const
{
    return (!publish::plotsToDevices(list) && isMultiSheetFolio != IsMultiSheetDSD(list)) ||
        isProtected(passwordProtection) != list.pwdProtectPublishedQVX ||
        asks(passwordProtection) != list.promptForPassword || includeBlockInfo != list.includeBlockInfo ||
        blockTemplateFile != list.blockTemplatePath || includeLayerInfo != list.includeLayerInfo;
}

void ZqPublishOptions::InitializeFromRegistry(ZqText key)
{
    ZqPublishOptionsBase::InitializeFromRegistry(key);
    read(key, u"PromptForFileName", promptForFileName);
    read(key, u"IncludeSheetInfo", includeSheetInfo);
    read(key, u"IncludeSheetSetInfo", includeSheetSetInfo);
    read(key, u"GroupByXrefHierarchy", groupByXrefHierarchy);
    read(key, u"IncludeMaterials", publishWithMaterials);
}

void ZqPublishOptions::SaveToRegistry(ZqText key) const
{
    ZqPublishOptionsBase::SaveToRegistry(key);
    write(key, u"PromptForFileName", promptForFileName);
    write(key, u"IncludeSheetInfo", includeSheetInfo);
    write(key, u"IncludeSheetSetInfo", includeSheetSetInfo);
    write(key, u"GroupByXrefHierarchy", groupByXrefHierarchy);
    write(key, u"IncludeMaterials", publishWithMaterials);
}

void ZqPublishOptions::InitializeFromDSD(const ZqPlDSDData& list, bool partial)
{
    ZqPublishOptionsBase::InitializeFromDSD(list, partial);
    if (!partial) {
        promptForFileName = list.promptForQvxName;
        includeSheetSetInfo = list.includeSheetSetInfo;
        includeSheetInfo = list.includeSheetInfo;
        groupByXrefHierarchy = list.options3d.groupByXrefHierarchy;
        publishWithMaterials = list.options3d.includeMaterials;
    }
    location = list.projectPath;
    fileName = nameWithoutEnding(list.destinationName);
    useRegistrySettings = partial;
}

void ZqPublishOptions::UpdateDSD(ZqPlDSDData& list, bool partial) const
{
    ZqPublishOptionsBase::UpdateDSD(list, partial);
    list.promptForQvxName = promptForFileName;
    list.includeSheetSetInfo = includeSheetSetInfo;
    list.includeSheetInfo = includeSheetInfo;
    list.options3d = {groupByXrefHierarchy, publishWithMaterials};
    if (partial) return;
    list.destinationName = outputPath(location, fileName, publish::formatOfOption(publishFormat));
}

bool ZqPublishOptions::IsDifferentFromDSD(const ZqPlDSDData& list) const
{
    return ZqPublishOptionsBase::IsDifferentFromDSD(list) || promptForFileName != list.promptForQvxName ||
        includeSheetSetInfo != list.includeSheetSetInfo || includeSheetInfo != list.includeSheetInfo ||
        groupByXrefHierarchy != list.options3d.groupByXrefHierarchy ||
        publishWithMaterials != list.options3d.includeMaterials;
}

void ZqAutoPublishOptions::InitializeFromRegistry(ZqText key)
{
    ZqPublishOptionsBase::InitializeFromRegistry(key);
    read(key, u"PublishOn", publishOnOption);
    read(key, u"IncludeOption", includeOption);
    read(key, u"PublishTo", publishToOption);
}

void ZqAutoPublishOptions::SaveToRegistry(ZqText key) const
{
    ZqPublishOptionsBase::SaveToRegistry(key);
    write(key, u"PublishOn", publishOnOption);
    write(key, u"IncludeOption", includeOption);
    write(key, u"PublishTo", publishToOption);
}

void ZqAutoPublishOptions::UpdateDSD(ZqPlDSDData& list, bool partial) const
{
    list.sheetType = list.qvxFiles;
    const ZqString folder = list.projectPath;
    ZqPublishOptionsBase::UpdateDSD(list, partial);
    if (publishToOption != 0) list.projectPath = folder;
}

void ZqQuickPublishOptions::InitializeFromRegistry(ZqText key)
{
    ZqPublishOptionsBase::InitializeFromRegistry(key);
    password = publish::the<QuickPublishPassword>().text;
    read(key, u"PromptForFileName", promptForFileName);
    uint32_t index = 0;
    if (!ReadDlgRegKey(key, u"Precision", index)) return;
    precision = int(index);
    SetCurrentPrecision();
}

void ZqQuickPublishOptions::SaveToRegistry(ZqText key) const
{
    ZqPublishOptionsBase::SaveToRegistry(key);
    publish::the<QuickPublishPassword>().text = password;
    write(key, u"PromptForFileName", promptForFileName);
    write(key, u"Precision", precision);
}

void ZqQuickPublishOptions::UpdateDSD(ZqPlDSDData& list, bool partial) const
{
    ZqPublishOptionsBase::UpdateDSD(list, partial);
    list.promptForQvxName = promptForFileName;
    if (const ZqPlDSDData* const shown = ZqApHostDialogQuickPublishOpts::instance().dialogDSDData()) {
        list.precisionEntries = shown->precisionEntries;
        list.currentPrecision = shown->currentPrecision;
    }
    if (partial) return;
    const ZqApDocument* const document = zqDocManagerPtr()->currentDocument();
    const bool namedAfterDrawing = promptForFileName || !isMultiSheetFolio;
    const ZqString name = namedAfterDrawing ? nameWithoutEnding(document ? document->fileName : ZqString()) : fileName;
    list.destinationName = outputPath(location, name, zqplPageSetupOverrideManagerPtr()->getExportFormat());
}

void ZqQuickPublishOptions::SetCurrentPrecision()
{
    ZqPlDSDData* const list = ZqApHostDialogQuickPublishOpts::instance().dialogDSDData();
    if (!list) return;
    const ZqArray<ZqString> titles = publish::precisionTitles(*list);
    if (precision < 0 || size_t(precision) >= titles.size()) precision = 0;
    list->currentPrecision = titles[size_t(precision)];
}

void zqplUpdatePublishDSD(ZqPlDSDData* list)
{
    if (list) apply<ZqPublishOptions>(GetZqPublishRegPath(), *list);
}

void zqplUpdateQuickPublishDSD(ZqPlDSDData* list)
{
    if (list) apply<ZqQuickPublishOptions>(GetZqQuickPublishRegPath(), *list);
}

void publish::setOutput(ZqPlDSDData& list, ZqPlDSDData::FolioFormat format, bool multiSheet)
{
    list.sheetType = multiSheet ? outputFormats[format].oneFile : outputFormats[format].eachSheet;
}

void publish::updateAutoPublishList(ZqPlDSDData& list) { apply<ZqAutoPublishOptions>(GetZqAutoPublishRegPath(), list); }
