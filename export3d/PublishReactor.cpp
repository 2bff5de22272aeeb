#include "export3d/PublishReactor.h"
#include "export3d/App.h"
#include "export3d/Publisher.h"
#include "publish/base/Lifetime.h"
#include "publish/list/FolioNames.h"
#include "publish/neighbours/Linker.h"
#include "publish/reactors/Metadata.h"
#include "publish/reactors/ReactorManager.h"

namespace publish {
namespace {

class Zq3dPublishReactor : public ZqPublishReactor {
public:
    Zq3dPublishReactor() { ZqGlobAddPublishReactor(this); }
    ~Zq3dPublishReactor() override
    {
        end();
        ZqGlobRemovePublishReactor(this);
    }

    void OnAboutToBeginPublishing(ZqPublishBeginJobInfo& info) override
    {
        end(); // a job that failed early does not tell
        if (!info.dsdData || plotsToDevices(*info.dsdData)) return;
        CZq3dPublishApp& app = the<CZq3dPublishApp>();
        app.get3dQvxPublishOptions().dsdData = *info.dsdData;
        publisher_ = std::make_unique<Zq3dQvxPublisher>();
        announce(publisher_.get());
    }

    void OnBeginSheet(ZqPublishSheetInfo& info) override
    {
        ZqQXRReactorMgr* const service = folioReactorMgr();
        if (!service || !publisher_) return;
        service->sheetIdentifier = info.dsdEntry->sheetIdentifier;
        service->logger = info.plotLogger;
    }

    void OnEndPublishing(ZqPublishReactorInfo&) override { end(); }
    void OnCancelledOrFailedPublishing(ZqPublishReactorInfo&) override { end(); }

private:
    void end()
    {
        if (publisher_) announce(nullptr);
        publisher_.reset();
    }

    static void announce(Zq3dQvxPublisher* publisher)
    {
        the<CZq3dPublishApp>().SetCurrentPublisher(publisher);
        const auto tell = findFunction<void(Zq3dQvxPublisher*)>(u"ZqFolioExtService", u"Set3dQvxPublisher");
        if (tell) tell(publisher);
    }

    std::unique_ptr<Zq3dQvxPublisher> publisher_;
};

}

void register3dPublishReactor() { the<Zq3dPublishReactor>(); }

}
