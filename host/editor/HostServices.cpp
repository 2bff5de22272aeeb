#include "host/api/Document.h"
#include "host/drawing/LayoutManager.h"
#include "host/editor/Documents.h"
#include "host/runtime/FailPoint.h"
#include "host/runtime/Folders.h"
#include "host/runtime/RxClass.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/SystemRegistry.h"
#include "qvxcore/Utf.h"

#include <set>

ZQRX_CLASS(ZqRxEvent, ZqRxObject);

namespace {

class HostServices : public ZqHostServices {
public:
    ZqDbDatabase* workingDatabase() const override
    {
        const ZqApDocument* document = host::documents().currentDocument();
        return document ? document->database() : nullptr;
    }
    ZqLayoutManager* layoutManager() override { return &host::layoutManager(); }
    ZqPlotSettingsValidator* plotSettingsValidator() override { return &host::plotSettingsValidator(); }

    ZqHostProduct product() const override { return {u"example.org", u"zqhost", u"1.0"}; }
    ZqString userRegistryProductRootKey() const override { return u"Software\\zqhost"; }
    ZqString tempFolder() const override { return QVXCore::toUtf16((host::tempFolder() / "").native()); }
    ZqString supportFolder() const override
    {
        return QVXCore::toUtf16((host::libraryFolder().parent_path() / "share/zqhost/").native());
    }
    bool isURL(ZqText text) const override
    {
        const size_t scheme = text.find(u"://");
        return scheme != text.npos && scheme > 0 && text.find(u'/') == scheme + 1;
    }
};

// Prevents a drawing from being saved again while it is being saved.
class SaveEvents : public ZqRxEvent {
public:
    ZqStatus beginSave(ZqDbDatabase* database, ZqText) override
    {
        if (host::shouldFail("beginSave")) return zqNotWritable;
        return beingSaved_.insert(database).second ? zqOk : zqNotApplicable;
    }
    void abortSave(ZqDbDatabase* database) override { beingSaved_.erase(database); }
    void saveComplete(ZqDbDatabase* database, ZqText) override { beingSaved_.erase(database); }

private:
    std::set<ZqDbDatabase*> beingSaved_;
};

}

ZqHostServices* zqdbHostApplicationServices() { return &host::singleton<HostServices>(); }

ZqStatus zqedPspace()
{
    ZqDbDatabase* const drawing = zqdbHostApplicationServices()->workingDatabase();
    if (!drawing) return zqNoDocument;
    if (host::layoutManager().activeLayoutBlock() == drawing->modelSpace)
        return zqNotApplicable; // the current layout is no sheet
    drawing->cvport = 1;
    return zqOk;
}

ZqRxEvent& host::saveEvents() { return singleton<SaveEvents>(); }
