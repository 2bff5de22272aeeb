#include "publish/services/Dialogs.h"
#include "publish/base/Lifetime.h"

bool publish::showDialog(ZqText dialog, ZqApHostDialogParams& params)
{
    return ZqApHostDialog(dialogModule, dialog).showDialog(&params) == zqOk && params.returnCode == 1;
}

ZqApHostDialogQuickPublishOpts& ZqApHostDialogQuickPublishOpts::instance()
{
    return publish::singleton<ZqApHostDialogQuickPublishOpts>();
}

IZqApHostDialogQuickPublishOpts* ZqApHostDialogQuickPublishOpts::host()
{
    if (!host_ && !zqrxAppIsLoaded(publish::dialogModule)) zqapLoadDialogs(publish::dialogModule);
    return host_;
}

ZqStatus ZqApHostDialogQuickPublishOpts::showDialog(ZqApHostDialogParams* params)
{
    return host() ? host()->showDialog(params) : zqFailed;
}

ZqPlDSDData* ZqApHostDialogQuickPublishOpts::dialogDSDData() { return host() ? host()->dialogDSDData() : nullptr; }
