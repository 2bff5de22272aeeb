// The output format of a publish list, and the names of its output files.
#pragma once

#include "host/api/PlotConfig.h"
#include "host/api/PublishList.h"
#include "publish/list/Formats.h"

bool IsMultiSheetDSD(const ZqPlDSDData& list); // all sheets in one file

// The format determines the file extension and the plot configuration. For a list that plots to devices,
// FolioFormatOfList returns QVXx, but zqplGetQvxConfigName uses QVX6. Keep both: data of other modules depends on them.
ZqPlDSDData::FolioFormat FolioFormatOfList(const ZqPlDSDData& list);
ZqString zqplGetQvxConfigName(ZqPlPlotConfigManager* manager, ZqPlDSDData::FolioFormat format);
ZqString zqplGetQvxConfigName(ZqPlPlotConfigManager* manager, const ZqPlDSDData& list);
ZqString zqplGetQvxConfigName(const ZqPlDSDData& list);

void PathRenameExtensionFolio(const ZqPlDSDData& list, ZqString& path);
void FixDestinationExtension(ZqPlDSDData& list);

// Names the file of a sheet after its title. The file is always in the list's folder, whatever the title contains.
void SetEntryFinalFilePath(const ZqPlDSDData& list, ZqPlDSDEntry& entry);

// If the list has no name for the file with all sheets, names it after the drawing of the first sheet.
void UseFirstSheetKrtForQvx(ZqPlDSDData& list);

namespace publish {

const OutputFormat* formatOfFiles(const ZqPlDSDData& list); // null for devices and for unknown sheet types
bool plotsToDevices(const ZqPlDSDData& list);               // false: to packages or PDF files
bool makesPackages(const ZqPlDSDData& list);

ZqText extensionOf(ZqPlDSDData::FolioFormat format); // ".pdf"

// Replaces a known extension, or appends the new one. The paths of folders, devices and pipes are returned unchanged.
ZqString withExtension(ZqText path, ZqText extension);

// Removes the extension of a drawing or an output file. Anything else after a dot is part of the name, as in
// "plan 12.05.2024".
ZqText withoutExtension(ZqText path);

// The sheet's title as a file name. Slashes and other characters that are not allowed in file names become "_", and so
// do dots unless `keepDots` is set.
ZqString fileNameOf(const ZqPlDSDEntry& sheet, bool keepDots);

// The file that the list asks for. Several sheets may ask for the same one; SheetFiles resolves that. The file gets the
// given extension, unless the list gives it a name that is already right for a plot.
ZqString wantedFile(const ZqPlDSDData& list, const ZqPlDSDEntry& sheet, ZqText extension);

bool isSheetNameUnique(const ZqArray<ZqString>& names, ZqText name); // ignores letter case

}
