#include "export3d/PublishReactor.h"
#include "export3d/App.h"
#include "export3d/Publisher.h"
#include "publish/base/Lifetime.h"
#include "publish/list/FolioNames.h"
#include "publish/reactors/Metadata.h"
#include "publish/reactors/ReactorManager.h"
#include "publish/services/Linker.h"

#include <utility>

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
        // A copy, because dsdData may point to the list that end() restores.
        ZqPlDSDData list = info.dsdData ? *info.dsdData : ZqPlDSDData();
        end(); // a job that failed early sends no notification
        if (!info.dsdData || plotsToDevices(list)) return;
        savedList_ = std::exchange(CZq3dPublishApp::instance().get3dQvxPublishOptions().dsdData, std::move(list));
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
        if (!publisher_) return;
        announce(nullptr);
        publisher_.reset();
        CZq3dPublishApp::instance().get3dQvxPublishOptions().dsdData = std::move(savedList_);
    }

    static void announce(Zq3dQvxPublisher* publisher)
    {
        CZq3dPublishApp::instance().SetCurrentPublisher(publisher);
        const auto set = findFunction<void(Zq3dQvxPublisher*)>(u"ZqFolioExtService", u"Set3dQvxPublisher");
        if (set) set(publisher);
    }

    std::unique_ptr<Zq3dQvxPublisher> publisher_;
    ZqPlDSDData savedList_; // the user's list, while the options hold that of the job
};

}

void register3dPublishReactor() { singleton<Zq3dPublishReactor>(); }

}
