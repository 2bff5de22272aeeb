#include "export3d/App.h"
#include "publish/base/Lifetime.h"
#include "publish/base/RegistryPaths.h"
#include "publish/base/Texts.h"
#include "publish/services/Dialogs.h"

namespace {

constexpr ZqText formatValue = u"DefaultQvxFormat";
constexpr ZqText materialsValue = u"PublishWithMaterials";

struct OptionsHandler {
    Zq3dQvxOptionsHandler* handler = nullptr;
};

}

CZq3dPublishApp& CZq3dPublishApp::instance() { return publish::singleton<CZq3dPublishApp>(); }

CZq3dPublishApp::CZq3dPublishApp()
{
    uint32_t withMaterials = 1;
    ReadDlgRegKey(Get3dQvxOptionsRegPath(), materialsValue, withMaterials);
    config_.dsdData.options3d.includeMaterials = withMaterials != 0;
}

bool CZq3dPublishApp::Set3dQvxPublishOptions(const Zq3dQvxConfig& config)
{
    config_.dsdData = config.dsdData;
    config_.allObjects = config.allObjects;
    return true;
}

int CZq3dPublishApp::GetDefaultQvxFormat()
{
    uint32_t format = 0;
    ReadDlgRegKey(Get3dQvxRegPath(), formatValue, format);
    return format < 2 ? int(format) : 0;
}

void CZq3dPublishApp::SetDefaultQvxFormat(int format)
{
    WriteDlgRegKey(Get3dQvxRegPath(), formatValue, uint32_t(format));
}

void ZqRegister3dQvxOptsDlgHdlr(Zq3dQvxOptionsHandler* handler)
{
    publish::singleton<OptionsHandler>().handler = handler;
}

// The dialog fills a new list, so the destination of an earlier export is not kept.
bool ZqPl3DQvxOptionsDialog(CWnd* parent)
{
    Zq3dQvxConfig& config = CZq3dPublishApp::instance().get3dQvxPublishOptions();
    ZqPlDSDData list;
    list.options3d = config.dsdData.options3d;
    bool allObjects = true;
    if (Zq3dQvxOptionsHandler* const handler = publish::singleton<OptionsHandler>().handler) {
        ZqArray<ZqPicked> picked;
        if (!handler->ask(list, picked, allObjects)) return false;
        if (!allObjects) publish::selectPicked(config, picked);
    } else {
        ZqApHostDialog3dQvxPublishOptsParams params;
        params.parentWnd = parent;
        params.options3d = &list.options3d;
        if (!publish::showDialog(publish::modelOptionsDialog, params)) return false;
        allObjects = params.isAllObject;
        const bool mustPick = !allObjects && config.entityRefs.empty(); // the dialog can't pick entities itself
        if (mustPick && publish::selectNestedEntity(config) == 0) return publish::refuse(zqMsg::nothingSelected);
        WriteDlgRegKey(Get3dQvxOptionsRegPath(), materialsValue, list.options3d.includeMaterials);
    }
    config.dsdData = std::move(list);
    config.allObjects = allObjects;
    return true;
}

void ZqPlSet3DQvxDefault(int format) { CZq3dPublishApp::SetDefaultQvxFormat(format); }
