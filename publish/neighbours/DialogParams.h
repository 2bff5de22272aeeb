// Parameters that the publish dialogs get from this module and hand back. Whatever they point to stays the caller's.
#pragma once

#include "host/api/Dialogs.h"
#include "host/api/PublishList.h"

class DirtyKrtHelper;
class ZqDbPlotSettings;
struct ZqPlPlotConfig;

// PUBLISH gives the copies of changed drawings, +PUBLISH the path of a list, other modules a list with all the rest.
class ZqApPublishDialogParams : public ZqApHostDialogParams {
public:
    ZQRX(ZqApPublishDialogParams);

    const DirtyKrtHelper* dirtyKrtHelper = nullptr;
    ZqPlDSDData* dsdData = nullptr;
    ZqString dsdPath;
    ZqPlPlotConfig* plotConfig = nullptr;
    ZqArray<ZqString> npsArray;     // page setups to choose from
    ZqArray<ZqString> npsKrtsArray; // the drawing of each
    ZqString optsDlgTitle;
    ZqString optsBtnText;
};

class ZqApHostDialogPublishOptsParams : public ZqApHostDialogParams {
public:
    ZQRX(ZqApHostDialogPublishOptsParams);

    CWnd* parentWnd = nullptr;
    bool isSaveDlg = false;
    ZqPlPlotConfig* plotConfig = nullptr;
    ZqPlDSDData* dsdData = nullptr;
    ZqString optDlgTiltle; // other modules know it by this spelling
};

class ZqApHostDialogQVXPasswordParams : public ZqApHostDialogParams {
public:
    ZQRX(ZqApHostDialogQVXPasswordParams);

    ZqString qvxPwd;
};

class ZqApHostDialogNavFileParams : public ZqApHostDialogParams {
public:
    ZQRX(ZqApHostDialogNavFileParams);

    ZqString fileName; // the answer
    ZqString initFilePath;
    ZqString initFileName;
    ZqPlDSDData::FolioFormat folioFormat = ZqPlDSDData::PDF;
};

class ZqApHostDialogPublishSaveParams : public ZqApHostDialogParams {
public:
    ZQRX(ZqApHostDialogPublishSaveParams);

    ZqPlDSDData* dsdData = nullptr;
};

class ZqApHostDialog3dQvxPublishOptsParams : public ZqApHostDialogParams {
public:
    ZQRX(ZqApHostDialog3dQvxPublishOptsParams);

    CWnd* parentWnd = nullptr;
    ZqPl3dQvxOptions* options3d = nullptr;
    bool isAllObject = true;
};

class ZqApHostDialogPageSetupParams : public ZqApHostDialogParams {
public:
    ZQRX(ZqApHostDialogPageSetupParams);

    ZqDbPlotSettings* plotSettings = nullptr;
};

namespace publish {

// The classes are there from the module's loading to its unloading.
void registerDialogParams();

}
