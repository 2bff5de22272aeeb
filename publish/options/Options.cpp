#include "publish/options/Options.h"
#include "host/api/Document.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "publish/base/Lifetime.h"
#include "publish/base/RegistryPaths.h"
#include "publish/base/Texts.h"
#include "publish/list/FolioNames.h"
#include "publish/options/Fields.h"
#include "publish/options/PageSetupOverrideManager.h"
#include "publish/options/Precisions.h"
#include "publish/options/QvxFormat.h"
#include "publish/services/Dialogs.h"

#include <map>

namespace {

struct QuickPublishPassword {
    ZqString text;
};

// FromSettings, ToSettings, FromList, ToList, Comparison and ToValues are meant to be passed as `io` to the functions
// in Fields.h. "Settings" stands for the registry.
struct FromSettings {
    ZqText key;

    void operator()(ZqText name, ZqString& option, const auto&...) const
    {
        ReadZqPublishDlgRegKey(ZqCurrentUser, key, name, option);
    }
    void operator()(ZqText name, int& option) const
    {
        uint32_t number = 0;
        if (ReadDlgRegKey(key, name, number)) option = int(number);
    }
    void operator()(ZqText name, auto&& flag, const auto&...) const
    {
        uint32_t number = 0;
        if (ReadDlgRegKey(key, name, number)) flag = number != 0;
    }
};

struct ToSettings {
    ZqText key;

    void operator()(ZqText name, const ZqString& option, const auto&...) const
    {
        WriteZqPublishDlgRegKey(ZqCurrentUser, key, name, option);
    }
    void operator()(ZqText name, const auto& option, const auto&...) const
    {
        WriteDlgRegKey(key, name, uint32_t(option));
    }
};

struct FromList {
    void operator()(ZqText, const auto&) const {}
    void operator()(ZqText, auto&& option, const auto& member) const { option = member; }
};

struct ToList {
    void operator()(ZqText, const auto&) const {}
    void operator()(ZqText, const auto& option, auto& member) const { member = option; }
};

struct Comparison {
    bool& isDifferent;

    void operator()(ZqText, const auto&) const {}
    void operator()(ZqText, const auto& option, const auto& member) const { isDifferent |= option != member; }
};

const ZqPlDSDData noList; // to pass when only the registry is read or written

using Values = std::map<ZqText, ZqRegValue>; // by their names in the registry

struct ToValues {
    Values& values;

    void operator()(ZqText name, const ZqString& option, const auto&...) const { values[name] = option; }
    void operator()(ZqText name, const auto& option, const auto&...) const { values[name] = uint32_t(option); }
};

Values valuesOf(const ZqPublishOptions& options)
{
    Values values;
    publish::fields(ToValues{values}, options, noList);
    publish::publishFields(ToValues{values}, options, noList);
    return values;
}

// Passes only those options on to `io` that differ between `before` and `now`.
template<class Io> class Changes {
public:
    Changes(Io io, const ZqPublishOptions& before, const ZqPublishOptions& now)
        : io_(io),
          before_(valuesOf(before)),
          now_(valuesOf(now))
    {
    }

    void operator()(ZqText name, const auto& option, auto&... member) const
    {
        if (has(name)) io_(name, option, member...);
    }
    bool has(ZqText name) const { return before_.at(name) != now_.at(name); }

private:
    const Io io_;
    const Values before_, now_;
};

ZqString nameWithoutExtension(ZqText path)
{
    return ZqString(publish::withoutExtension(path.substr(path.rfind(u'/') + 1)));
}

// Empty without a name: the output is then named after the first sheet.
ZqString outputPath(ZqString folder, ZqText name, std::optional<ZqPlDSDData::FolioFormat> format)
{
    if (name.empty()) return {};
    PathAddAndFixSlash(folder);
    folder += name;
    return format ? publish::withExtension(folder, publish::extensionOf(*format)) : folder;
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
    passwordProtection = noPassword;
    publishFormat = publish::qvxxIsDefault() ? toQVXx : toQVX6; // if no format is stored
    publish::fields(FromSettings{key}, *this, noList);
    if (blockTemplateFile.empty()) includeBlockInfo = false;
    InitializeUnrecognizedDataFromRegistry(key);
}

void ZqPublishOptionsBase::InitializeUnrecognizedDataFromRegistry(ZqText key)
{
    constexpr size_t maxNameLength = 1024, maxTextLength = 511; // reading stops at a longer one

    privateSections.clear();
    privateLines.clear();
    for (const ZqString& section : zqRegSubkeys(ZqCurrentUser, key)) {
        if (section.size() > maxNameLength) break;
        const ZqString subkey = ZqString(key) + u'\\' + section;
        if (zqRegRead(ZqCurrentUser, subkey, u"MRU")) continue; // a list of recent files
        for (const ZqString& name : zqRegValues(ZqCurrentUser, subkey)) {
            const auto value = zqRegRead(ZqCurrentUser, subkey, name);
            if (!value || name.size() > maxNameLength) break;
            const auto* const number = std::get_if<uint32_t>(&*value);
            const ZqString text = number ? publish::numberText(int32_t(*number)) : std::get<ZqString>(*value);
            if (text.size() > maxTextLength) break;
            privateSections.push_back(section);
            privateLines.push_back(name + u'=' + text);
        }
    }
}

void ZqPublishOptionsBase::SaveToRegistry(ZqText key) const { publish::fields(ToSettings{key}, *this, noList); }

void ZqPublishOptionsBase::InitializeFromDSD(const ZqPlDSDData& list, bool partial)
{
    const bool isToFile = !publish::plotsToDevices(list);
    if (!partial) {
        if (isToFile) isMultiSheetFolio = IsMultiSheetDSD(list);
        publish::fields(FromList(), *this, list);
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
    list.lineMerge = isLineMerge;
    publish::fields(ToList(), *this, list);
    if (!partial) list.password = passwordProtection == passwordInOptions ? password : ZqString();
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
    bool isDifferent = !publish::plotsToDevices(list) && isMultiSheetFolio != IsMultiSheetDSD(list);
    publish::fields(Comparison{isDifferent}, *this, list);
    return isDifferent;
}

void ZqPublishOptions::InitializeFromRegistry(ZqText key)
{
    ZqPublishOptionsBase::InitializeFromRegistry(key);
    publish::publishFields(FromSettings{key}, *this, noList);
}

void ZqPublishOptions::SaveToRegistry(ZqText key) const
{
    ZqPublishOptionsBase::SaveToRegistry(key);
    publish::publishFields(ToSettings{key}, *this, noList);
}

void ZqPublishOptions::InitializeFromDSD(const ZqPlDSDData& list, bool partial)
{
    ZqPublishOptionsBase::InitializeFromDSD(list, partial);
    if (!partial) publish::publishFields(FromList(), *this, list);
    location = list.projectPath;
    fileName = nameWithoutExtension(list.destinationName);
    useRegistrySettings = partial;
}

void ZqPublishOptions::UpdateDSD(ZqPlDSDData& list, bool partial) const
{
    ZqPublishOptionsBase::UpdateDSD(list, partial);
    publish::publishFields(ToList(), *this, list);
    if (partial) return;
    list.destinationName = outputPath(location, fileName, publish::formatOfOption(publishFormat));
}

bool ZqPublishOptions::IsDifferentFromDSD(const ZqPlDSDData& list) const
{
    bool isDifferent = ZqPublishOptionsBase::IsDifferentFromDSD(list);
    publish::publishFields(Comparison{isDifferent}, *this, list);
    return isDifferent;
}

void ZqPublishOptions::SaveChangesToRegistry(ZqText key, const ZqPublishOptions& shown) const
{
    const Changes changes(ToSettings{key}, shown, *this);
    publish::fields(changes, *this, noList);
    publish::publishFields(changes, *this, noList);
}

void ZqPublishOptions::UpdateChangesInDSD(ZqPlDSDData& list, const ZqPublishOptions& shown) const
{
    const Changes changes(ToList(), shown, *this);
    publish::fields(changes, *this, list);
    publish::publishFields(changes, *this, list);
    if (changes.has(u"MergeControl")) list.lineMerge = isLineMerge;
    list.password = passwordProtection == passwordInOptions ? password : ZqString();

    const bool toFiles = !publish::plotsToDevices(list), isOneFile = toFiles && isMultiSheetFolio;
    const bool changesFileCount = toFiles && isMultiSheetFolio != IsMultiSheetDSD(list);
    if (changesFileCount) publish::setOutput(list, FolioFormatOfList(list), isMultiSheetFolio);
    // The destination only changes if the user has changed the folder, the file name or the number of files.
    if (!changesFileCount && !changes.has(u"Location") && !(isOneFile && changes.has(u"Name"))) return;
    ZqString folder = location;
    PathAddAndFixSlash(folder);
    list.projectPath = location;
    // A list for devices needs a folder here, too, because sheets that share a page setup may still become one file. If
    // the destination is only a folder, the file is named after the first sheet.
    if (isOneFile || !toFiles)
        list.destinationName =
            isOneFile && !fileName.empty() ? outputPath(location, fileName, FolioFormatOfList(list)) : folder;
}

void ZqAutoPublishOptions::InitializeFromRegistry(ZqText key)
{
    ZqPublishOptionsBase::InitializeFromRegistry(key);
    publish::autoPublishFields(FromSettings{key}, *this);
}

void ZqAutoPublishOptions::SaveToRegistry(ZqText key) const
{
    ZqPublishOptionsBase::SaveToRegistry(key);
    publish::autoPublishFields(ToSettings{key}, *this);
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
    password = publish::singleton<QuickPublishPassword>().text;
    FromSettings{key}(u"PromptForFileName", promptForFileName);
    uint32_t index = 0;
    if (!ReadDlgRegKey(key, u"Precision", index)) return;
    precision = int(index);
    SetCurrentPrecision();
}

void ZqQuickPublishOptions::SaveToRegistry(ZqText key) const
{
    ZqPublishOptionsBase::SaveToRegistry(key);
    publish::singleton<QuickPublishPassword>().text = password;
    ToSettings{key}(u"PromptForFileName", promptForFileName);
    ToSettings{key}(u"Precision", precision);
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
    const bool namedAfterDrawing = promptForFileName || !isMultiSheetFolio || fileName.empty();
    const ZqString name =
        namedAfterDrawing ? nameWithoutExtension(document ? document->fileName : ZqString()) : fileName;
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
