#include "host/api/Document.h"
#include "host/api/PlotEngine.h"
#include "host/runtime/RxClass.h"

ZQRX_CLASS(ZqApPlotLayoutReactor, ZqRxObject);
ZQRX_CLASS(ZqApPlotReactor, ZqRxObject);
ZQRX_CLASS(ZqApSmartPlotReactor, ZqApPlotReactor);

ZqApSmartPlotReactor::ZqApSmartPlotReactor() { zqDocManagerPtr()->addPlotReactor(this); }
ZqApSmartPlotReactor::~ZqApSmartPlotReactor() { zqDocManagerPtr()->removePlotReactor(this); }
