#include "host/runtime/SystemRegistry.h"

namespace {

// Finds objects that other folders of the host create. They cannot be removed.
struct SystemRegistry : ZqRxDictionary {
    ZqRxObject* at(ZqText name) const override
    {
        if (name == u"ClassDictionary") return &host::classDictionary();
        if (name == u"ServiceDictionary") return &host::serviceDictionary();
        if (name == u"DynamicLinker") return &host::dynamicLinker();
        if (name == u"BRIX_REGISTERED_COMMANDS") return &host::commandStack();
        if (name == u"ZqEditor") return &host::editor();
        if (name == u"ZqRxEvent") return &host::saveEvents();
        return nullptr;
    }
    std::unique_ptr<ZqRxObject> remove(ZqText) override { return nullptr; }
};

}

ZqRxDictionary* zqrxSysRegistry()
{
    static SystemRegistry registry;
    return &registry;
}
