// A module of somebody else: it follows publish jobs, adds to what they say, and publishes by itself. Of the publishing
// module it knows the public headers, and what that exports.
#include "host/api/host.h"
#include "publish/publish.h"

#include <optional>

namespace {

void tell(ZqText what, ZqText more = {}) { zqutPrintf(u"> " + ZqString(what) + ZqString(more) + u'\n'); }

ZqString nameOf(ZqText path) { return ZqString(path.substr(path.rfind(u'/') + 1)); }

class Follower : public ZqPublishReactor {
public:
    Follower() { ZqGlobAddPublishReactor(this); }
    ~Follower() override { ZqGlobRemovePublishReactor(this); }

    void OnAboutToBeginPublishing(ZqPublishBeginJobInfo& info) override
    {
        for (const auto& [name, value] : info.GetPrivateData(u"Tags"))
            tell(u"begins, ", name + u' ' + value);
    }
    void OnBeginSheet(ZqPublishSheetInfo& info) override { tell(u"sheet ", info.dsdEntry->title); }
    void OnBeginAggregation(ZqPublishAggregationInfo& info) override
    {
        info.AddGlobalProperties({{u"Author", u"Follower"}});
        info.AddGlobalResources({{u"notes", u"text/plain", u"/notes.txt"}});
        tell(u"gathers ", nameOf(info.destinationName));
    }
    void OnAboutToMoveFile(ZqPublishReactorInfo& info) override { tell(u"moves ", nameOf(info.destinationName)); }
    void OnAboutToEndPublishing(ZqPublishReactorInfo& info) override
    {
        ZqString all = nameOf(info.destinationName);
        if (info.globalMetadata) {
            for (const ZqQXRProperty& property : info.globalMetadata->properties)
                all += u' ' + property.value;
            if (const ZqQXRBookmark* const tree = info.globalMetadata->bookmarks) all += u' ' + tree->name;
        }
        tell(u"is about to end: ", all);
    }
    void OnEndPublishing(ZqPublishReactorInfo&) override { tell(u"ends"); }
    void OnCancelledOrFailedPublishing(ZqPublishReactorInfo&) override { tell(u"fails"); }
};

class Contents : public ZqBookmarkReactor {
public:
    Contents() { ZqGlobAddBookmarkReactor(this); }
    ~Contents() override { ZqGlobRemoveBookmarkReactor(this); }

    void OnCollectBookmarks(ZqBookmarkReactorInfo& info) override
    {
        tell(u"wants contents");
        info.SetBookmarks(&tree_);
    }

private:
    const ZqQXRBookmark tree_{u"Contents", {}, {}};
};

struct Reactors {
    Follower follower;
    Contents contents;
};
std::optional<Reactors> reactors;

// Publishes a list, found by its plain name like any other service.
void publishList()
{
    ZqString path;
    if (zqedGetString(true, u"List: ", path) != zqNormal) return;
    const auto* const linker = zqrxCast<ZqRxDynamicLinker>(zqrxSysRegistry()->at(u"DynamicLinker"));
    const auto publish = reinterpret_cast<decltype(&publishDSD)>(linker->symbol(u"CvanPublish", u"publishDSD"));
    constexpr ZqText results[] = {u"published", u"warnings", u"errors", u"both", u"nothing"};
    tell(u"result: ", results[publish(path, nullptr)]);
}

}

extern "C" int zqrxGetApiVersion() { return ZQHOST_API; }

extern "C" int zqrxEntryPoint(int message, void* packet)
{
    auto* const commands = zqrxCast<ZqCommandStack>(zqrxSysRegistry()->at(u"BRIX_REGISTERED_COMMANDS"));
    if (message == 1) {
        zqrxRegisterAppMDIAware(packet);
        commands->addCommand(u"FOLLOWER", u"PUBLISHLIST", u"PUBLISHLIST", 0, publishList);
        reactors.emplace();
    } else if (message == 2) {
        reactors.reset();
        commands->removeGroup(u"FOLLOWER");
    }
    return 0;
}
