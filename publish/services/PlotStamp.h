// The module that stamps plots, if there is one.
#pragma once

#include "host/api/PublishList.h"

class PlotStampHelper {
public:
    static bool LoadPlotStampZqm();

    // The module's functions; null without the module.
    static bool (*getGetPlotStampOnFuncPtr())();
    static void (*getSetPlotStampOnFuncPtr())(bool);
    static void (*getGetPSSFileFuncPtr())(ZqString&);
    static void (*getRunPltStampDlgFuncPtr())();

    static void setPlotStampDrawingName(const ZqString* drawing); // null: none
};

// Switches plot stamps on or off, as the list says, until the end of the scope.
class PlotStampOverride {
public:
    explicit PlotStampOverride(const ZqPlDSDData& list);
    ~PlotStampOverride();
    PlotStampOverride(const PlotStampOverride&) = delete;
    PlotStampOverride& operator=(const PlotStampOverride&) = delete;

private:
    bool before_ = false;
    bool changed_ = false;
};
