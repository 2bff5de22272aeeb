// The keys in the file of a publish list, in the order in which they are written. Both the reader and the writer use
// these functions. docs/publish-list.md describes the format. The password and the temporary files of a running job are
// never saved.
#pragma once

#include "host/api/PublishList.h"

namespace host {

// The path of a file that must exist.
struct Source {
    ZqString& path;
};
// The path of a file or folder that will be created.
struct Target {
    ZqString& path;
    bool needsFolder = false; // true: a name without a folder is kept, so that publishing can report what is missing
};

enum class Section { version, list, sheet, reserved, foreign }; // reserved: ignored; foreign: of other modules
Section sectionNamed(ZqText name);

inline constexpr int listVersion = 1;
inline constexpr ZqText precisionKey = u"precision"; // followed by a number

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
    io(u"setupType", sheet.setupType); // only written for forExport; the other types follow from NPS and NPSSourceKRT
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
    int ignoredStatus = 0; // read but not used: a sheet that has failed in an earlier job can be published again
    io(u"plotStatus", ignoredStatus);
    io(u"multipleCopies", sheet.multipleCopies);
    io(u"finalFilePath", sheet.finalFilePath);
}

}
