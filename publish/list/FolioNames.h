// Output formats, and the names of what is written.
#pragma once

#include "host/api/PlotConfig.h"
#include "host/api/PublishList.h"
#include "publish/list/Formats.h"

bool IsMultiSheetDSD(const ZqPlDSDData& list); // all sheets in one file

// The format decides about endings. A list for devices counts as QVXx here, but as QVX6 in zqplGetQvxConfigName: what
// other modules have stored relies on both.
ZqPlDSDData::FolioFormat FolioFormatOfList(const ZqPlDSDData& list);
ZqString zqplGetQvxConfigName(ZqPlPlotConfigManager* manager, ZqPlDSDData::FolioFormat format);
ZqString zqplGetQvxConfigName(ZqPlPlotConfigManager* manager, const ZqPlDSDData& list);
ZqString zqplGetQvxConfigName(const ZqPlDSDData& list);

void PathRenameExtensionFolio(const ZqPlDSDData& list, ZqString& path);
void FixDestinationExtension(ZqPlDSDData& list);

// Names the file of a sheet after its title; no title leads out of the list's folder.
void SetEntryFinalFilePath(const ZqPlDSDData& list, ZqPlDSDEntry& entry);

// Names the one file of a list that has no name for it after the first sheet's drawing.
void UseFirstSheetKrtForQvx(ZqPlDSDData& list);

namespace publish {

const OutputFormat* formatOfFiles(const ZqPlDSDData& list); // null for devices, and for types that nobody knows
bool plotsToDevices(const ZqPlDSDData& list);               // else it makes files: packages or PDF
bool makesPackages(const ZqPlDSDData& list);

ZqText extensionOf(ZqPlDSDData::FolioFormat format); // ".pdf"

// Devices have no ending, nor has a folder alone.
ZqString withExtension(ZqText path, ZqText ending);

// Without the ending of a drawing or an output. Any other belongs to the name, such as that of "plan 12.05.2024".
ZqText withoutExtension(ZqText path);

// The title, with "_" in the place of what file names cannot hold, so that it leads to no other folder. Package files
// take no dots either.
ZqString fileNameOf(const ZqPlDSDEntry& sheet, bool keepDots);

// Where the list wants the sheet, whoever else is to go there. SheetFiles settles that. What is not named like a plot
// gets this ending.
ZqString wantedFile(const ZqPlDSDData& list, const ZqPlDSDEntry& sheet, ZqText ending);

bool isSheetNameUnique(const ZqArray<ZqString>& names, ZqText name); // case makes no difference

}
