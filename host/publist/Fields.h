// The keys of a list's file, as docs/publish-list.md describes them, in the order in which they are written. One list
// for the reader and the writer. Not for files are the password, and what a running job notes about its temporary
// files.
#pragma once

#include "host/api/PublishList.h"

namespace host {

// A file that has to be there, and a file or folder that will be made.
struct Source {
    ZqString& path;
};
struct Target {
    ZqString& path;
    bool needsFolder = false; // a bare name stays one, for it does not say where the file is to go
};

enum class Section { version, list, sheet, reserved, foreign }; // reserved ones are passed over
Section sectionNamed(ZqText name);

inline constexpr int listVersion = 1;
inline constexpr ZqText precisionKey = u"precision"; // with a number behind it

template<class Io> void fields(Io& io, ZqPlDSDData& list)
{
    io(u"sheetType", list.sheetType);
    io(u"destinationName", Target{list.destinationName, true});
    io(u"projectPath", Target{list.projectPath});
    io(u"promptForQvxName", list.promptForQvxName);
    io(u"viewFile", list.viewFile);
    io(u"noOfCopies", list.noOfCopies);
    io(u"pwdProtectPublishedQVX", list.pwdProtectPublishedQVX);
    io(u"promptForPassword", list.promptForPassword);
    io(u"includeLayerInfo", list.includeLayerInfo);
    io(u"lineMerge", list.lineMerge);
    io(u"plotStampOn", list.plotStampOn);
    io(u"includeBlockInfo", list.includeBlockInfo);
    io(u"blockTemplatePath", Source{list.blockTemplatePath});
    io(u"includeSheetInfo", list.includeSheetInfo);
    io(u"includeSheetSetInfo", list.includeSheetSetInfo);
    io(u"groupByXrefHierarchy", list.options3d.groupByXrefHierarchy);
    io(u"includeMaterials", list.options3d.includeMaterials);
    io(u"currentPrecision", list.currentPrecision);
    io(u"isHomogeneous", list.isHomogeneous);
    io(u"isSheetSet", list.isSheetSet);
    io(u"sheetSetName", list.sheetSetName);
    io(u"selectionSetName", list.selectionSetName);
    io(u"categoryName", list.categoryName);
    io(u"acceptUninitialized", list.acceptUninitialized);
    io(u"republish", list.republish);
    io(u"autoPublish", list.autoPublish);
    io(u"jobID", list.jobID);
    io(u"logFilePath", Target{list.logFilePath});
    io(u"brixProfile", list.brixProfile);
    io(u"tempQVXKPCPath", Source{list.tempQVXKPCPath});
}

template<class Io> void fields(Io& io, ZqPlDSDEntry& sheet)
{
    io(u"krtName", Source{sheet.krtName});
    io(u"layout", sheet.layout);
    io(u"title", sheet.title);
    io(u"setupType", sheet.setupType); // only forExport counts; all others follow from the names
    io(u"NPS", sheet.NPS);
    io(u"NPSSourceKRT", Source{sheet.NPSSourceKRT});
    io(u"has3dQvxSetup", sheet.has3dQvxSetup);
    io(u"documentName", sheet.documentName);
    io(u"plotToFileName", Target{sheet.plotToFileName});
    io(u"sheetIdentifier", sheet.sheetIdentifier);
    io(u"useLogNPS", sheet.useLogNPS);
    io(u"logNPS", sheet.logNPS);
    io(u"logNPSSourceKRT", sheet.logNPSSourceKRT);
    io(u"hasPlotPort", sheet.hasPlotPort);
    io(u"llx", sheet.llx);
    io(u"lly", sheet.lly);
    io(u"urx", sheet.urx);
    io(u"ury", sheet.ury);
    io(u"parentQvxFilePath", Source{sheet.parentQvxFilePath});
    io(u"markupPropertiesFilePath", Source{sheet.markupPropertiesFilePath});
    io(u"orginalQvxName", sheet.orginalQvxName);
    int noteOfAnOldJob = 0; // lists may hold it, but it would keep the sheet from being published again
    io(u"plotStatus", noteOfAnOldJob);
    io(u"multipleCopies", sheet.multipleCopies);
    io(u"finalFilePath", sheet.finalFilePath);
}

}
