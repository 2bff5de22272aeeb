// The input and output parameters of the publish dialogs. The caller owns all objects that they point to.
#pragma once

#include "host/api/Dialogs.h"
#include "host/api/PublishList.h"

class DirtyKrtHelper;
class ZqDbPlotSettings;
struct ZqPlPlotConfig;

// PUBLISH sets dirtyKrtHelper, PUBLISHLAYOUTS sets dsdData as well, and +PUBLISH sets only dsdPath. Other modules set
// dsdData and the fields after dsdPath.
class ZqApPublishDialogParams : public ZqApHostDialogParams {
public:
    ZQRX(ZqApPublishDialogParams);

    const DirtyKrtHelper* dirtyKrtHelper = nullptr;
    ZqPlDSDData* dsdData = nullptr;
    ZqString dsdPath;
    ZqPlPlotConfig* plotConfig = nullptr;
    ZqArray<ZqString> npsArray;     // page setups to choose from
    ZqArray<ZqString> npsKrtsArray; // the drawing of each page setup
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
    ZqString optDlgTiltle; // misspelled, but other modules use this name
};

class ZqApHostDialogQVXPasswordParams : public ZqApHostDialogParams {
public:
    ZQRX(ZqApHostDialogQVXPasswordParams);

    ZqString qvxPwd;
};

class ZqApHostDialogNavFileParams : public ZqApHostDialogParams {
public:
    ZQRX(ZqApHostDialogNavFileParams);

    ZqString fileName; // result: the file that the user chose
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

// Registers the classes above with the host until the module is unloaded.
void registerDialogParams();

}
