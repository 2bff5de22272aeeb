#include "publish/services/DialogParams.h"
#include "publish/base/Lifetime.h"

// Looks up the class in the host on every call. The host deletes it when the module is unloaded, so a static pointer
// could dangle.
#define DIALOG_PARAMS(Class) \
    ZqRxClass* Class::desc() { return newZqRxClass(u"" #Class, u"ZqApHostDialogParams"); }

DIALOG_PARAMS(ZqApPublishDialogParams)
DIALOG_PARAMS(ZqApHostDialogPublishOptsParams)
DIALOG_PARAMS(ZqApHostDialogQVXPasswordParams)
DIALOG_PARAMS(ZqApHostDialogNavFileParams)
DIALOG_PARAMS(ZqApHostDialogPublishSaveParams)
DIALOG_PARAMS(ZqApHostDialog3dQvxPublishOptsParams)
DIALOG_PARAMS(ZqApHostDialogPageSetupParams)

namespace {

constexpr ZqRxClass* (*classes[])() = {
    ZqApPublishDialogParams::desc,
    ZqApHostDialogPublishOptsParams::desc,
    ZqApHostDialogQVXPasswordParams::desc,
    ZqApHostDialogNavFileParams::desc,
    ZqApHostDialogPublishSaveParams::desc,
    ZqApHostDialog3dQvxPublishOptsParams::desc,
    ZqApHostDialogPageSetupParams::desc,
};

}

void publish::registerDialogParams()
{
    for (const auto desc : classes)
        if (desc()->parent != ZqApHostDialogParams::desc()) zqrx_abort(u"Class mismatch: " + desc()->name);
    atUnload([] {
        for (const auto desc : classes)
            deleteZqRxClass(desc());
    });
}
