#include "publish/reactors/Metadata.h"
#include "host/api/Entities.h"
#include "host/api/PlotServices.h"
#include "publish/base/Files.h"
#include "publish/base/Lifetime.h"
#include "publish/base/Scope.h"
#include "publish/base/Texts.h"
#include "publish/list/FolioNames.h"
#include "publish/reactors/ReactorManager.h"
#include "publish/services/Dialogs.h"
#include "publish/services/Linker.h"

namespace publish {
namespace {

// Returns a function of the metadata service, or null if it is not available.
template<class Function> Function* serviceFunction(ZqText name)
{
    constexpr ZqText module = u"ZqFolioExt", service = u"ZqFolioExtService";
    if (!zqrxServiceIsRegistered(service)) zqrxLoadModule(module, true, false);
    return findFunction<Function>(service, name);
}

struct BlockReader {
    IPublishMgdServicesHost* host = nullptr;

    bool isOpen() const { return host && host->isTemplateOpen(); }
    void close() const
    {
        if (isOpen()) host->closeTemplate();
    }
};

using Path = ZqQXREntityInfo::Path;

// Returns the node of the innermost block reference on the path that has a node, or 0.
int enclosingNode(const ZqQXREntityInfo& info, Path path)
{
    int node = 0;
    while (!path.empty()) {
        const ZqDbObjectId reference = path.back();
        path.pop_back();
        if (info.findNode(reference, path, node)) return node;
    }
    return 0;
}

// Attaches properties to the entity, which gets a node if it has none.
void describe(ZqQXREntityInfo& info, ZqArray<ZqQXRProperty> properties)
{
    const ZqDbObjectId id = info.entity->objectId();
    const ZqQXRPropertySet set{std::move(properties), u"BRIX-" + info.uniqueId};
    info.addProperties(set);
    int node = 0;
    if (!info.findNode(id, info.path, node)) {
        node = info.nextNodeId();
        info.addToNode(id, info.path, node);
    }
    info.attach({set.id}, node);
}

void linkAttributes(ZqQXREntityInfo& info, const ZqDbBlockReference& reference)
{
    Path path = info.path;
    path.push_back(reference.objectId());
    if (const int node = enclosingNode(info, path))
        for (const ZqDbObjectId attribute : reference.attributes)
            info.addToNode(attribute, path, node);
}

// Adds properties to the sheets and entities of one job.
class SheetReactor : public ZqQXRReactor {
public:
    bool includesBlocks = false;

    SheetReactor()
    {
        if (const auto add = serviceFunction<void(ZqQXRReactor*)>(u"ZqGlobAddQXRReactor")) add(this);
    }
    ~SheetReactor() override
    {
        if (const auto clear = serviceFunction<void()>(u"ZqGlobalClearCache")) clear();
        if (const auto remove = serviceFunction<void(ZqQXRReactor*)>(u"ZqGlobRemoveQXRReactor")) remove(this);
    }
    SheetReactor(const SheetReactor&) = delete;
    SheetReactor& operator=(const SheetReactor&) = delete;

    void OnSheetMetadata(ZqQXRSheetInfo& info) override
    {
        isExcluded_ = info.isExcluded;
        if (!isExcluded_) info.pageProperties.push_back(hidden(u"_Sheet ID", info.sheetIdentifier));
    }

    void OnEntityMetadata(ZqQXREntityInfo& info) override
    {
        if (isExcluded_) return;
        if (includesBlocks) describeBlock(info);
        if (zqrxCast<ZqDbHatch>(info.entity) && intVariable(u"PUBLISHHATCH") == 1)
            describe(info, {hidden(u"Ombrel", u"AssignNodeToHatches")});
    }

private:
    static ZqQXRProperty hidden(ZqText name, ZqText value)
    {
        return {.name = ZqString(name), .value = ZqString(value), .mark = u"hidden"};
    }

    // Adds the properties that the template defines to a block reference. Other entities are added to the node of the
    // block reference around them, so that they share its properties.
    static void describeBlock(ZqQXREntityInfo& info)
    {
        const ZqDbObjectId id = info.entity->objectId();
        const BlockReader& reader = singleton<BlockReader>();
        const auto* const reference = zqrxCast<ZqDbBlockReference>(info.entity);
        if (reference && reader.isOpen()) {
            auto properties = reader.host->blockProperties(id, info.path);
            if (!properties.empty()) describe(info, std::move(properties));
            linkAttributes(info, *reference);
        } else if (!zqrxCast<ZqDbAttribute>(info.entity)) {
            if (const int node = enclosingNode(info, info.path)) info.addToNode(id, info.path, node);
        }
    }

    bool isExcluded_ = false;
};

// Creates a SheetReactor for each job that makes packages, and deletes it when the job has ended.
class JobReactor : public ZqPublishReactor {
public:
    ~JobReactor() override { end(); }

    void OnAboutToBeginPublishing(ZqPublishBeginJobInfo& info) override
    {
        end();                                                      // there is no notification if a job fails early
        if (!info.dsdData || !makesPackages(*info.dsdData)) return; // only packages can hold metadata
        sheets_ = std::make_unique<SheetReactor>();
        if (info.dsdData->includeBlockInfo && !info.dsdData->blockTemplatePath.empty())
            sheets_->includesBlocks = openTemplate(info.dsdData->blockTemplatePath, info.plotLogger);
    }

    void OnBeginSheet(ZqPublishSheetInfo& info) override
    {
        ZqQXRReactorMgr* const manager = folioReactorMgr();
        if (!manager || info.dsdEntry->has3dQvxSetup) return;
        manager->sheetIdentifier = info.dsdEntry->sheetIdentifier;
        manager->logger = info.plotLogger;
    }

    void OnEndPublishing(ZqPublishReactorInfo&) override { end(); }
    void OnCancelledOrFailedPublishing(ZqPublishReactorInfo&) override { end(); }

private:
    static bool openTemplate(const ZqString& path, ZqPlPlotLogger* logger)
    {
        const auto refuse = [&](unsigned reason) {
            ZqPlPlotLoggingErrorHandler(logger).warning(textLibrary(), reason, path);
            return false;
        };
        if (!pathExists(path)) return refuse(zqMsg::noBlockTemplate);
        const BlockReader& reader = singleton<BlockReader>();
        if (!reader.host) zqapLoadDialogs(dialogModule); // the module may set one
        if (reader.host) reader.host->openTemplate(path);
        return (reader.host && reader.host->lastOpenSucceeded()) || refuse(zqMsg::unreadableBlockTemplate);
    }

    void end()
    {
        sheets_.reset();
        singleton<BlockReader>().close();
    }

    std::unique_ptr<SheetReactor> sheets_;
};

// This module's own reactors. They are registered as long as the module is loaded.
struct OwnReactors {
    OwnReactors()
    {
        ZqGlobAddPublishReactor(&job);
        ZqGlobAddPublishUIReactor(&dialogs);
    }
    ~OwnReactors()
    {
        ZqGlobRemovePublishReactor(&job);
        ZqGlobRemovePublishUIReactor(&dialogs);
    }
    OwnReactors(const OwnReactors&) = delete;
    OwnReactors& operator=(const OwnReactors&) = delete;

    JobReactor job;
    ZqPublishUIReactor dialogs;
};

}

void registerMetadataReactors()
{
    singleton<BlockReader>(); // created first, because the reactors use it until they are destroyed
    singleton<OwnReactors>();
}

ZqQXRReactorMgr* folioReactorMgr()
{
    const auto manager = serviceFunction<ZqQXRReactorMgr*()>(u"GetQXRReactorMgr");
    return manager ? manager() : nullptr;
}

}

void setPublishMgdServicesHost(IPublishMgdServicesHost* host)
{
    publish::singleton<publish::BlockReader>().host = host;
}
