#include "host/plot/InternalServices.h"
#include "host/api/Paths.h"
#include "host/drawing/Paper.h"
#include "host/editor/Questions.h"
#include "qvxcore/Utf.h"

#include <algorithm>

namespace host {

void InternalServices::initSettings(ZqDbPlotSettings& settings)
{
    if (settings.paperWidth != 0 || settings.paperHeight != 0) return;
    const Paper& a4 = *findPaper(u"A4");
    settings.canonicalMediaName = a4.name;
    settings.paperWidth = a4.width;
    settings.paperHeight = a4.height;
}

ZqStatus InternalServices::initLayout(ZqDbObjectId id)
{
    ZqStatus status;
    const auto layout = zqdbOpen<ZqDbLayout>(id, zqForWrite, &status);
    if (layout) initSettings(*layout);
    return status;
}

ZqString InternalServices::getPlotFileName(const ZqPlPlotConfig* config, ZqText name, ZqText layout)
{
    ZqString part(layout);
    std::replace_if(part.begin(), part.end(), zqIsForbiddenInFileNames, u'_');
    return ZqString(name) + u"-" + part + (config ? config->defaultExtension : u".pdf");
}

bool InternalServices::promptPlotFileName(ZqString& name)
{
    const auto answer = askText(u"Plot file <" + name + u">: ");
    if (!answer || answer->empty()) return answer.has_value();
    const std::filesystem::path offered = zqNativePath(name);
    std::filesystem::path file = zqNativePath(*answer);
    std::error_code ignored;
    if (is_directory(file, ignored)) file /= offered.filename();
    name = QVXCore::toUtf16(file.native());
    const ZqString extension = QVXCore::toUtf16(offered.extension().native());
    // Add the extension if there is none. The end of "plan 12.05" doesn't count as one.
    if (zqMayHoldPlots(name) && !zqIsPlotFile(name, extension)) name += extension;
    return true;
}

int InternalServices::getWindow(bool hasDefault, double& x0, double& y0, double& x1, double& y1)
{
    return askWindow(hasDefault, x0, y0, x1, y1) ? 0 : -4;
}

}
