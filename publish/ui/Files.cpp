#include "publish/base/Files.h"
#include "export3d/App.h"
#include "host/api/Document.h"
#include "host/api/Paths.h"
#include "host/api/Registry.h"
#include "publish/commands/Inputs.h"
#include "publish/list/FolioNames.h"
#include "publish/options/MRUList.h"
#include "publish/options/Options.h"
#include "publish/ui/Dialogs.h"
#include "publish/ui/Form.h"
#include "qvxcore/Utf.h"

#include <algorithm>

namespace publishui {
namespace {

struct RecentLists : CZqMRUList {
    RecentLists() : CZqMRUList(u"RecentLists", 9) { Init(); }
};

// Adds the folder to a name that has none.
ZqString inFolder(ZqString folder, const ZqString& name)
{
    if (!folderOf(name).empty()) return name;
    PathAddAndFixSlash(folder);
    return folder + name;
}

// Asks until the user gives a file that may be written. Only the first question has a default, which is `path`.
// Otherwise, a user who does not want to replace that file could press Enter and get the same questions forever.
template<class Complete> void askForFile(Form& form, ZqString& path, const Complete& complete)
{
    for (bool isOffered = true;; isOffered = false) {
        form.file(isOffered ? u"File" : u"Another file", path, isOffered);
        complete();
        if (!form || publish::mayReplace(path)) return;
    }
}

}

ZqString absolutePath(ZqText path)
{
    std::error_code ignored;
    return QVXCore::toUtf16(absolute(zqNativePath(path), ignored).native());
}

ZqString folderOf(ZqText path) { return QVXCore::toUtf16(zqNativePath(path).parent_path().native()); }

ZqString listName(ZqText path)
{
    CKqUiPathname name;
    const bool isComplete = !name.Parse(path) || !zqStricmp(name.GetExtension(), u"dsd");
    return ZqString(path) + (isComplete ? u"" : u".dsd");
}

void rememberList(ZqText path)
{
    zqRegRefresh(); // otherwise, lists that were used in other running hosts would be forgotten
    RecentLists recent;
    recent.AddItem(absolutePath(path));
    recent.Release(true);
}

bool pickList(ZqApHostDialogNavFileParams& params)
{
    const RecentLists recent;
    for (int i = 0; i < recent.GetMRUCount(); ++i)
        printNumbered(size_t(i) + 1, recent.GetAt(i));

    Form form;
    for (;;) {
        ZqString path = recent.GetCurrent();
        form.text(u"Publish list, or its number", path);
        if (!form || path.empty()) return false;
        const bool isNumber = path.size() == 1 && path[0] >= u'1' && path[0] < u'1' + recent.GetMRUCount();
        if (isNumber) path = recent.GetAt(path[0] - u'1');
        if (zqedFindFile(listName(path), params.fileName) == zqNormal) break;
        form.askAgain(u"Not found: " + path);
    }
    rememberList(params.fileName);
    return true;
}

bool outputFile(ZqApHostDialogNavFileParams& params)
{
    ZqPlDSDData list;
    publish::setOutput(list, params.folioFormat, true);
    list.destinationName = inFolder(params.initFilePath, params.initFileName);
    Form form;
    askForFile(form, list.destinationName, [&] { FixDestinationExtension(list); });
    params.fileName = list.destinationName;
    return form && !params.fileName.empty();
}

// Asks for the file of a 3D model. The default is next to the drawing, unless the caller suggests another file. The
// file extension determines the package format.
bool modelFile(ZqApHostDialogNavFileParams& params)
{
    ZqPlDSDData list;
    const bool isQvxx = CZq3dPublishApp::GetDefaultQvxFormat() == 1;
    publish::setOutput(list, isQvxx ? ZqPlDSDData::QVXx : ZqPlDSDData::QVX6, true);
    const ZqApDocument* const document = zqDocManagerPtr()->currentDocument();
    ZqString path = inFolder(params.initFilePath, params.initFileName);
    if (path.empty() && document) path = document->fileName;
    const auto complete = [&] {
        const bool isNamed = std::ranges::any_of(publish::outputFormats,
            [&path](const auto& format) { return format.isPackage && zqLower(path).ends_with(format.extension); });
        if (!isNamed) PathRenameExtensionFolio(list, path);
    };
    complete();
    Form form;
    askForFile(form, path, complete);
    bool choosesMore = false;
    form.decide(u"Choose objects and materials", choosesMore);
    if (!form || path.empty() || (choosesMore && !ZqPl3DQvxOptionsDialog(nullptr))) return false;
    params.fileName = path;
    return true;
}

// The default is the path in the list, not the file that was exported last.
bool saveExport(ZqApHostDialogPublishSaveParams& params)
{
    Form form;
    form.file(u"Export to", params.dsdData->destinationName);
    FixDestinationExtension(*params.dsdData);
    return form && !params.dsdData->destinationName.empty();
}

}
