#include "host/api/Layouts.h"
#include "host/drawing/Paper.h"
#include "host/runtime/RxClass.h"

ZQRX_CLASS(ZqDbPlotSettings, ZqDbObject);
ZQRX_CLASS(ZqDbLayout, ZqDbPlotSettings);

ZqStatus ZqDbPlotSettings::copyFrom(const ZqRxObject* source)
{
    const auto settings = zqrxCast<ZqDbPlotSettings>(source);
    if (!settings) return zqNotApplicable;
    const bool model = zqrxCast<ZqDbLayout>(this) ? modelType : settings->modelType; // a layout stays what it is
    *this = *settings;
    modelType = model;
    return zqOk;
}

double ZqDbPlotSettings::plotScale() const
{
    if (!useStandardScale) return scaleDenominator == 0 ? 0 : scaleNumerator / scaleDenominator;
    const auto scales = host::standardScales();
    if (stdScaleType < 0 || size_t(stdScaleType) >= scales.size()) return 0;
    return scales[stdScaleType].paper / scales[stdScaleType].drawing;
}
