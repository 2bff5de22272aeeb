// The table of output formats. Besides a row in this table, a new format needs:
// - its constants in ZqPlDSDData,
// - its driver and device number in host/api/PlotConfig.h, its device in host/plot/Configurations.cpp, and code in
//   host/plot/PlotEngine.cpp that writes its files,
// - its file extension in zqIsPlotFile,
// - its texts in host/runtime/PlotTexts.cpp, where those of -EXPORT list all keywords, and notAPlotFile all extensions,
// - if it gets its own EXPORT command, a function in publish/commands/Exports.cpp and a row in Commands.cpp,
// - its sheet types and file extension in docs/publish-list.md, and a mention in docs/zqhost.md.
#pragma once

#include "host/api/PlotConfig.h"
#include "host/api/PlotTexts.h"
#include "host/api/PublishList.h"

#include <algorithm>
#include <optional>

namespace publish {

struct OutputFormat {
    ZqPlDSDData::FolioFormat id;
    ZqText name;      // shown to the user
    ZqText extension; // ".pdf"
    ZqText keyword;   // typed by the user
    unsigned keywordText;
    unsigned question; // the message that asks whether to publish now
    int eachSheet;     // ZqPlDSDData::SheetType: a file for each sheet
    int oneFile;       // ZqPlDSDData::SheetType: all sheets in one file
    int device;        // ZqPlPlotConfigManager::StandardDevice
    ZqText model;      // the driver of this device, and of any other that makes such files
    int exportValue;   // the value of the variable EXPORTFOLIOFORMAT
    bool isPackage;
};

// Sorted by id, so that an id is also an index.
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

// Returns the format that has this value in the given field, or null.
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

// The stored options number the formats from 1. A stored number may be invalid.
inline int optionOf(ZqPlDSDData::FolioFormat format) { return format + 1; }
inline std::optional<ZqPlDSDData::FolioFormat> formatOfOption(int option)
{
    if (option < 1 || size_t(option) > std::size(outputFormats)) return {};
    return outputFormats[option - 1].id;
}

}
