#include "publish/job/PlotEngine.h"

#include <utility>

namespace publish {
namespace {

ZqStatus opened(ZqStatus status, bool& isOpen)
{
    isOpen = status == zqOk;
    return status;
}

}

ZqStatus PlotEngine::beginPlot(ZqPlPlotProgress* progress)
{
    return engine ? opened(engine->beginPlot(progress), plotIsOpen_) : zqMissingPart;
}

ZqStatus PlotEngine::endPlot()
{
    plotIsOpen_ = false;
    return engine ? engine->endPlot() : zqMissingPart;
}

ZqStatus PlotEngine::beginDocument(ZqPlPlotInfo& info, ZqText name, int copies, bool toFile, ZqText file)
{
    return engine ? opened(engine->beginDocument(info, name, copies, toFile, file), documentIsOpen_) : zqMissingPart;
}

ZqStatus PlotEngine::endDocument()
{
    documentIsOpen_ = false;
    return engine ? engine->endDocument() : zqMissingPart;
}

ZqStatus PlotEngine::beginPage(ZqPlPlotPageInfo& page, ZqPlPlotInfo& info, bool last)
{
    return engine ? opened(engine->beginPage(page, info, last), pageIsOpen_) : zqMissingPart;
}

ZqStatus PlotEngine::endPage(int* pageStatus)
{
    pageIsOpen_ = false;
    return engine ? engine->endPage(pageStatus) : zqMissingPart;
}

ZqStatus PlotEngine::beginGenerateGraphics()
{
    return engine ? opened(engine->beginGenerateGraphics(), graphicsAreOpen_) : zqMissingPart;
}

ZqStatus PlotEngine::endGenerateGraphics()
{
    graphicsAreOpen_ = false;
    return engine ? engine->endGenerateGraphics() : zqMissingPart;
}

void PlotEngine::leavePage()
{
    if (graphicsAreOpen_) endGenerateGraphics();
    if (pageIsOpen_) endPage();
}

void PlotEngine::destroy()
{
    if (!engine) return;
    leavePage();
    if (documentIsOpen_) endDocument();
    if (plotIsOpen_) endPlot();
    engine->destroy();
    engine.reset();
}

}
