// The output formats, each with all that sets it apart from the others. A new one also needs
// - its names in ZqPlDSDData,
// - its model and its number in host/api/PlotConfig.h, the device with them in host/plot/Configurations.cpp, and in
//   host/plot/PlotEngine.cpp what writes its files,
// - its ending among those of zqIsPlotFile,
// - its texts in host/runtime/PlotTexts.cpp, where -EXPORT lists all keywords and noPlotFile all endings,
// - for an EXPORT command of its own, a function in publish/commands/Exports.cpp and a row in Commands.cpp,
// - docs/publish-list.md, which tells its sheet types and its ending, and docs/zqhost.md.
#pragma once

#include "host/api/PlotConfig.h"
#include "host/api/PlotTexts.h"
#include "host/api/PublishList.h"

#include <algorithm>
#include <optional>

namespace publish {

struct OutputFormat {
    ZqPlDSDData::FolioFormat id;
    ZqText name;      // as people read it
    ZqText extension; // ".pdf"
    ZqText keyword;   // as people type it
    unsigned keywordText;
    unsigned question; // whether to publish now
    int eachSheet;     // the sheet type of lists that make a file for each sheet,
    int oneFile;       // and of those that put all into one
    int device;        // by its standard number
    ZqText model;      // of that device, and of others that make such files
    int exportValue;   // in the variable EXPORTFOLIOFORMAT
    bool isPackage;
};

// In the order of their ids.
inline constexpr OutputFormat outputFormats[] = {
    {
        .id = ZqPlDSDData::QVX6,
        .name = u"QVX6",
        .extension = u".qvx",
        .keyword = u"Qvx",
        .keywordText = zqMsg::qvx,
        .question = zqMsg::publishQvxNow,
        .eachSheet = ZqPlDSDData::qvxFiles,
        .oneFile = ZqPlDSDData::oneQvx,
        .device = ZqPlPlotConfigManager::qvx6Packages,
        .model = zqPlModel::qvx6,
        .exportValue = 1,
        .isPackage = true,
    },
    {
        .id = ZqPlDSDData::QVXx,
        .name = u"QVXx",
        .extension = u".qvxx",
        .keyword = u"qvxX",
        .keywordText = zqMsg::qvxx,
        .question = zqMsg::publishQvxxNow,
        .eachSheet = ZqPlDSDData::qvxxFiles,
        .oneFile = ZqPlDSDData::oneQvxx,
        .device = ZqPlPlotConfigManager::qvxxPackages,
        .model = zqPlModel::qvxx,
        .exportValue = 2,
        .isPackage = true,
    },
    {
        .id = ZqPlDSDData::PDF,
        .name = u"PDF",
        .extension = u".pdf",
        .keyword = u"Pdf",
        .keywordText = zqMsg::pdf,
        .question = zqMsg::publishPdfNow,
        .eachSheet = ZqPlDSDData::pdfFiles,
        .oneFile = ZqPlDSDData::onePdf,
        .device = ZqPlPlotConfigManager::pdfFiles,
        .model = zqPlModel::pdf,
        .exportValue = 0,
        .isPackage = false,
    },
};

// Null when none has that value.
template<class Value>
constexpr const OutputFormat* formatWith(Value OutputFormat::*field, const std::type_identity_t<Value>& value)
{
    const auto* const found = std::ranges::find(outputFormats, value, field);
    return found == std::end(outputFormats) ? nullptr : found;
}

static_assert(
    [] {
        for (size_t i = 0; i < std::size(outputFormats); ++i)
            if (outputFormats[i].id != int(i) ||
                std::ranges::count(outputFormats, int(i), &OutputFormat::exportValue) != 1)
                return false;
        return true;
    }(),
    "The rows stand in the order of their ids, and their export values count from 0");
static_assert(std::rbegin(outputFormats)->id == ZqPlDSDData::lastFormat, "lastFormat must be that of the last row");

// Options count the formats from 1, and may hold anything.
inline int optionOf(ZqPlDSDData::FolioFormat format) { return format + 1; }
inline std::optional<ZqPlDSDData::FolioFormat> formatOfOption(int option)
{
    if (option < 1 || size_t(option) > std::size(outputFormats)) return {};
    return outputFormats[option - 1].id;
}

}
