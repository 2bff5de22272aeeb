#include "export3d/App.h"
#include "export3d/PublishReactor.h"
#include "host/api/Editor.h"
#include "host/api/Paths.h"
#include "host/api/Resources.h"
#include "publish/base/Lifetime.h"
#include "publish/base/Scope.h"
#include "publish/commands/AutoPublish.h"
#include "publish/commands/Commands.h"
#include "publish/reactors/Metadata.h"
#include "publish/reactors/ReactorManager.h"
#include "publish/services/DialogParams.h"
#include "publish/services/Linker.h"

namespace publish {
namespace {

constexpr ZqText serviceName = u"CvanPublish";

// Other modules look up the exported functions in the service with this name.
void registerService()
{
    if (zqrxServiceIsRegistered(serviceName)) return;
    zqrxRegisterService(serviceName);
    atUnload([] { zqrxCast<ZqRxDictionary>(zqrxSysRegistry()->at(u"ServiceDictionary"))->remove(serviceName); });
}

// Loads the modules that are registered to be loaded together with this one.
void loadCompanions()
{
    if (intVariable(u"DEMANDLOAD") == 0) return;
    for (const ZqString& path : zqrxReadRegisteredSpecialModules(u"ZQPUBLISHDEMANDLOADINGMODULE")) {
        CKqUiPathname name;
        if (name.Parse(path) && !zqrxAppIsLoaded(name.GetBasename())) zqrxLoadModule(path, true, true);
    }
}

void load(void* packet)
{
    setLoaded();
    linker().attach(packet);
    zqrxRegisterAppMDIAware(packet);
    registerService();
    registerCommands();
    watchSaves();
    CZq3dPublishApp::instance().initialize();
    registerDialogParams();
    singleton<ZqBookmarkReactorManager>();
    singleton<ZqPublishUIReactorManager>();
    singleton<ZqPublishReactorManager>();
    registerMetadataReactors();
    register3dPublishReactor();
    loadCompanions();
}

}
}

extern "C" int zqrxGetApiVersion() { return ZQHOST_API; }

extern "C" int zqrxEntryPoint(int message, void* packet)
{
    if (message == 1 && !publish::isLoaded()) publish::load(packet);
    if (message == 2 && publish::isLoaded()) publish::unload();
    return 0;
}
