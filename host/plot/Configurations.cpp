#include "host/plot/Configurations.h"
#include "host/api/Paths.h"
#include "host/editor/Commands.h"
#include "host/plot/FolioPackages.h"
#include "host/runtime/FailPoint.h"
#include "host/runtime/Folders.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Text.h"
#include "host/runtime/TextFiles.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <fstream>

namespace host {
namespace {

constexpr uintmax_t maxFileSize = 1 << 20;

template<PackageFormat format> const std::shared_ptr<ZqPlSharedObject>& packages()
{
    struct Kept {
        std::shared_ptr<ZqPlSharedObject> object = std::make_shared<FolioPackages>(format);
    };
    return singleton<Kept>().object;
}

void addFolder(ZqPlPlotConfig& config)
{
    config.options.emplace(u"folder", ZqString()); // where a device picks up its jobs; empty: there is no device
}

template<PackageFormat format> void addPackages(ZqPlPlotConfig& config)
{
    config.options.emplace(ZqFolioPackages::option, packages<format>());
    config.options.emplace(u"Republish Data", std::shared_ptr<ZqPlSharedObject>());
    config.options.emplace(u"Password", ZqString());
}

constexpr struct BuiltIn {
    ZqText name, deviceName, model, extension;
    int standardNumber; // 0: none
    void (*addOptions)(ZqPlPlotConfig&);
} builtIns[] = {
    {u"KRT To PDF.kpc", u"PDF file", zqPlModel::pdf, u".pdf", ZqPlPlotConfigManager::pdfFiles, [](auto&) {}},
    {u"PostScript.kpc", u"PostScript", zqPlModel::postScript, u".ps", 0, addFolder},
    {u"QVX6 Folio.kpc", u"QVX6 package", zqPlModel::qvx6, u".qvx", ZqPlPlotConfigManager::qvx6Packages,
        addPackages<PackageFormat::qvx6>},
    {u"QVXx Folio (XPS Compatible).kpc", u"QVXx package", zqPlModel::qvxx, u".qvxx",
        ZqPlPlotConfigManager::qvxxPackages, addPackages<PackageFormat::qvxx>},
};

ZqPlPlotConfig make(const BuiltIn& device)
{
    ZqPlPlotConfig config;
    config.name = device.name;
    config.deviceName = device.deviceName;
    config.modelName = device.model;
    config.defaultExtension = device.extension;
    config.options = {
        {u"Hardcopy_Resolution", 600},
        {u"Gradient_Limit", 400},
        {u"Raster_Limit", 400},
        {u"Monochrome_Raster_Limit", 400},
        {u"View_New_File", false},
        {u"Include_Layer", false},
        {u"Publish Collate", false},
        {u"Sheet Name", ZqString()},
        {u"CurrentKrt", ZqString()},
        {u"Republishing", false},
        {u"Publishing To Qvx", false},
    };
    device.addOptions(config);
    return config;
}

std::unique_ptr<ZqPlPlotConfig> builtIn(ZqText name)
{
    for (const BuiltIn& device : builtIns)
        if (zqStricmp(device.name, name) == 0) return std::make_unique<ZqPlPlotConfig>(make(device));
    return nullptr;
}

// The names of the configurations in the user's folder.
ZqArray<ZqString> userNames()
{
    ZqArray<ZqString> names;
    std::error_code ignored;
    for (const auto& file : std::filesystem::directory_iterator(folder(), ignored))
        if (zqLower(QVXCore::toUtf16(file.path().extension().native())) == u".kpc")
            names.push_back(QVXCore::toUtf16(file.path().filename().native()));
    return names;
}

bool read(ZqText text, bool& value)
{
    value = text == u"yes";
    return value || text == u"no";
}

constexpr int32_t maxDotsPerInch = 10'000;

bool read(ZqText text, int32_t& value)
{
    return readNumber(QVXCore::toUtf8(text), value) && value >= 0 && value <= maxDotsPerInch;
}

bool read(ZqText text, ZqString& value)
{
    value = text;
    return true;
}

bool read(ZqText, const std::shared_ptr<ZqPlSharedObject>&) { return false; }

ZqText toText(bool value) { return value ? u"yes" : u"no"; }
ZqString toText(int32_t value) { return numberText(value); }
ZqText toText(const std::shared_ptr<ZqPlSharedObject>&) { return {}; }
ZqString toText(ZqString value)
{
    std::replace(value.begin(), value.end(), u'\n', u' ');
    return value;
}

// Applies a line of a configuration file. Returns what is wrong with the line, or an empty text.
ZqText applyLine(ZqText line, std::unique_ptr<ZqPlPlotConfig>& config)
{
    const size_t equals = line.find(u'=');
    if (equals == line.npos) return u"a line must be name=value";
    const ZqText name = zqTrim(line.substr(0, equals)), value = zqTrim(line.substr(equals + 1));
    if (name == u"base") {
        config = builtIn(value);
        return config ? ZqText() : u"unknown base";
    }
    if (!config) return u"base=... must come first";
    if (name == u"lineMerge") return read(value, config->lineMerge) ? ZqText() : u"yes or no is expected";
    ZqPlOption* const option = config->option(name);
    if (!option) return u"unknown option";
    const bool mustNotBeZero = name == u"Hardcopy_Resolution"; // for the other resolutions, 0 means no limit
    const bool isRead = std::visit([value](auto& old) { return read(value, old); }, *option);
    if (isRead && !(mustNotBeZero && *option == ZqPlOption(0))) return {};
    if (std::holds_alternative<bool>(*option)) return u"yes or no is expected";
    if (!std::holds_alternative<int32_t>(*option)) return u"this option cannot be set in a file";
    return mustNotBeZero ? u"a whole number from 1 to 10000 is expected"
                         : u"a whole number from 0 to 10000 is expected";
}

}

std::unique_ptr<ZqPlPlotConfig> Configurations::config(ZqText name, ZqStatus* why)
{
    std::unique_ptr<ZqPlPlotConfig> found;
    if (!shouldFail("plotConfig")) {
        const auto names = userNames();
        auto own = std::ranges::find(names, name);
        if (own == names.end())
            own = std::ranges::find_if(names, [name](const ZqString& other) { return zqStricmp(other, name) == 0; });
        found = own == names.end() ? builtIn(name) : load(QVXCore::toUtf16((folder() / zqNativePath(*own)).native()));
    }
    if (why) *why = found ? zqOk : zqNoPlotConfig;
    return found;
}

ZqArray<ZqString> Configurations::names() const
{
    ZqArray<ZqString> names = userNames();
    for (const BuiltIn& known : builtIns)
        names.emplace_back(known.name);
    std::ranges::sort(names);
    names.erase(std::ranges::unique(names).begin(), names.end());
    return names;
}

std::unique_ptr<ZqPlPlotConfig> Configurations::currentConfig()
{
    return current ? std::make_unique<ZqPlPlotConfig>(*current) : nullptr;
}

std::unique_ptr<ZqPlPlotConfig> Configurations::load(ZqText path)
{
    std::unique_ptr<ZqPlPlotConfig> config;
    const std::filesystem::path file = zqNativePath(path);
    std::error_code ignored;
    if (!exists(file, ignored)) return nullptr; // reported by the callers
    std::ifstream in;
    if (std::filesystem::is_regular_file(file, ignored) && std::filesystem::file_size(file, ignored) <= maxFileSize)
        in.open(file);

    const ZqString name = QVXCore::toUtf16(file.filename().native());
    const std::unique_ptr<ZqPlPlotConfig> standard = builtIn(name); // null unless this file replaces one of them
    ZqText wrong;
    int number = 0;
    for (std::string line; wrong.empty() && nextLine(in, line); ++number) {
        if (!line.empty() && line.front() != ';') wrong = applyLine(QVXCore::toUtf16(line), config);
        const bool hasOtherBase = standard && config && config->modelName != standard->modelName;
        if (wrong.empty() && hasOtherBase) wrong = u"the base must have the same name as this file";
    }
    if (wrong.empty() && !config) wrong = u"this is not a plot configuration";
    if (!wrong.empty()) {
        // Many layouts can have the same configuration, and a job needs it several times.
        commands().reportOnce(ZqString(path) + u":" + toText(std::max(number, 1)) + u": " + ZqString(wrong));
        return nullptr;
    }
    // Standard configurations are recognised by their name, so the letter case of the file must not matter.
    config->name = standard ? standard->name : name;
    config->resolution[0] = config->resolution[1] = float(std::get<int32_t>(*config->option(u"Hardcopy_Resolution")));
    config->plotsToFile = deviceFolder(*config).empty();
    if (!config->plotsToFile) config->deviceName = QVXCore::toUtf16(file.stem().native()); // the user's name for it
    return config;
}

ZqStatus Configurations::save(const ZqPlPlotConfig& config, ZqText path)
{
    const auto* const own = std::ranges::find(builtIns, config.modelName, &BuiltIn::model);
    const ZqPlPlotConfig base = make(own == std::end(builtIns) ? builtIns[0] : *own);
    ZqString text = u"base=" + base.name + u"\n";
    if (config.lineMerge) text += u"lineMerge=yes\n";
    for (const auto& [name, option] : config.options) {
        const auto old = base.options.find(name);
        const bool isForOneJob =
            name == u"Password" || std::holds_alternative<std::shared_ptr<ZqPlSharedObject>>(option);
        if (old == base.options.end() || old->second == option || isForOneJob) continue;
        text += name + u"=";
        text += std::visit([](const auto& value) { return ZqString(toText(value)); }, option) + u"\n";
    }
    const std::string bytes = QVXCore::toUtf8(text);
    QVXCore::SavedFile file;
    const bool saved = file.open(zqNativePath(path)) && file.write(bytes.data(), bytes.size()) && file.close();
    return saved ? zqOk : zqNotWritable;
}

ZqString Configurations::standardName(int number)
{
    const auto* const found = std::ranges::find(builtIns, number, &BuiltIn::standardNumber);
    return number == 0 || found == std::end(builtIns) ? ZqString() : ZqString(found->name);
}

Configurations& configurations() { return singleton<Configurations>(); }

ZqString deviceFolder(const ZqPlPlotConfig& config) { return optionOf(config, u"folder", ZqString()); }

}

ZqPlPlotConfigManager* zqplPlotConfigManagerPtr() { return &host::configurations(); }

ZqPlOption* ZqPlPlotConfig::option(ZqText name)
{
    const auto found = options.find(name);
    return found == options.end() ? nullptr : &found->second;
}

// "ANSI_A_(8.50_x_11.00_Inches)" reads better with blanks.
ZqString ZqPlPlotConfig::localMediaName(ZqText canonical) const
{
    ZqString name(canonical);
    std::replace(name.begin(), name.end(), u'_', u' ');
    return name;
}
