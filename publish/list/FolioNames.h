// Output formats, the names of what is written, and questions about files.
#pragma once

#include "host/api/PlotConfig.h"
#include "host/api/PublishList.h"

bool IsMultiSheetDSD(const ZqPlDSDData& list); // all sheets in one file

// The format decides about endings. A list for devices counts as QVXx here, but as QVX6 in zqplGetQvxConfigName: what
// other modules have stored relies on both.
ZqPlDSDData::FolioFormat FolioFormatOfList(const ZqPlDSDData& list);
ZqString zqplGetQvxConfigName(ZqPlPlotConfigManager* manager, ZqPlDSDData::FolioFormat format);
ZqString zqplGetQvxConfigName(ZqPlPlotConfigManager* manager, const ZqPlDSDData& list);
ZqString zqplGetQvxConfigName(const ZqPlDSDData& list);

void PathAddAndFixSlash(ZqString& folder); // an empty one stays empty
void PathRenameExtensionFolio(const ZqPlDSDData& list, ZqString& path);
void FixDestinationExtension(ZqPlDSDData& list);

// Names the file of a sheet after its title; no title leads out of the list's folder.
void SetEntryFinalFilePath(const ZqPlDSDData& list, ZqPlDSDEntry& entry);

// Names the one file of a list that has no name for it after the first sheet's drawing.
void UseFirstSheetKrtForQvx(ZqPlDSDData& list);

bool IsUrl(ZqText text);
bool IsFtpUrl(ZqText text);
bool IsFileReadOnly(ZqText path);
bool IsValidPath(ZqText path); // its folder exists

namespace publish {

bool plotsToDevices(const ZqPlDSDData& list); // else it makes files: packages or PDF
bool makesPackages(const ZqPlDSDData& list);

bool isThere(ZqText path);
bool isFolder(ZqText path);
bool isSameFile(ZqText a, ZqText b); // also when only letter case differs, unless that tells two files apart

ZqText extensionOf(ZqPlDSDData::FolioFormat format); // ".pdf"

// The title, with "_" in the place of what file names cannot hold, so that it leads to no other folder. Package files
// take no dots either.
ZqString fileNameOf(const ZqPlDSDEntry& sheet, bool keepDots);

}
