#include "host/runtime/Linker.h"
#include "host/api/Editor.h"
#include "host/api/Paths.h"
#include "host/api/Registry.h"
#include "host/runtime/FailPoint.h"
#include "host/runtime/Folders.h"
#include "host/runtime/ReactorList.h"
#include "host/runtime/RxClass.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/SystemRegistry.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"
#include "qvxcore/Scope.h"
#include "qvxcore/Utf.h"

#include <dlfcn.h>

#include <algorithm>
#include <utility>

namespace host {
namespace {

struct Service : ZqRxObject {
    ZqModule module = nullptr;
    std::map<ZqString, void*, std::less<>> functions; // added by zqrxRegisterFunction
};

struct Kernel : ZqRxImpKernel {
    std::unique_ptr<ZqRxReactorList> newReactorList() override { return std::make_unique<ReactorList>(); }
};

struct Services : Dictionary {
    Services() { add(u"KernelServices", std::make_unique<Kernel>()); }

    Service& service(ZqText name)
    {
        auto* known = dynamic_cast<Service*>(at(name));
        return known ? *known : *add(name, std::make_unique<Service>());
    }

    void forget(ZqModule module)
    {
        std::erase_if(objects_, [module](const auto& entry) {
            const auto* service = dynamic_cast<const Service*>(entry.second.get());
            return service && service->module == module;
        });
    }
};

ZqString nameOf(ZqText file)
{
    CKqUiPathname path;
    path.Parse(file);
    return path.GetBasename();
}

}

// The modules that are part of the host's library. Loading one of them only registers its functions.
constexpr struct {
    ZqText name, service;
    void (*registerFunctions)();
} builtIn[] = {
    {u"ZqFolioExt", u"ZqFolioExtService", registerMetadataService},
    {u"ZqPlotPrompt", u"BrixPlotCmdLn", registerPlotPromptService},
};

std::filesystem::path moduleFile(ZqText name)
{
    const std::filesystem::path file = zqNativePath(name);
    return file.has_parent_path() ? file : libraryFolder() / file;
}

void* Linker::symbol(ZqText service, ZqText function) const
{
    const auto* found = dynamic_cast<const Service*>(singleton<Services>().at(service));
    if (!found) return nullptr;
    const auto registered = found->functions.find(function);
    if (registered != found->functions.end()) return registered->second;
    return found->module ? dlsym(found->module, QVXCore::toUtf8(function).c_str()) : nullptr;
}

int Linker::loadModule(ZqText file)
{
    if (shouldFail("loadModule")) {
        loadError_ = "it is made to fail";
        return 0;
    }
    for (const auto& module : builtIn)
        if (module.name == file) {
            if (!zqrxServiceIsRegistered(module.service)) module.registerFunctions();
            return 1;
        }
    if (find(file)) return 1;
    auto module = std::make_unique<Module>();
    module->name = nameOf(file);
    module->handle = dlopen(moduleFile(file).c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!module->handle) {
        loadError_ = dlerror();
        return 0;
    }
    if (const auto failed = failed_.find(module->handle); failed != failed_.end()) {
        loadError_ = failed->second;
        return 0;
    }
    Module& loaded = *modules_.emplace_back(std::move(module));
    if (start(loaded)) return 1;

    // The library remains loaded, because the module may have registered something before it failed. It is not started
    // again either, or it would register that twice.
    failed_[loaded.handle] = loadError_;
    std::erase_if(modules_, [&loaded](const auto& other) { return other.get() == &loaded; });
    return 0;
}

bool Linker::start(Module& module)
{
    const std::string name = QVXCore::toUtf8(module.name);
    const auto version = reinterpret_cast<decltype(&zqrxGetApiVersion)>(dlsym(module.handle, "zqrxGetApiVersion"));
    const auto entry = reinterpret_cast<decltype(&zqrxEntryPoint)>(dlsym(module.handle, "zqrxEntryPoint"));
    if (!version || !entry) {
        loadError_ = name + " is no module for this host";
        return false;
    }
    if (version() != ZQHOST_API) {
        loadError_ = name + " was built for another version of the host";
        return false;
    }
    const QVXCore::ValueOverride attached(attached_, module.handle); // restored, because modules can load each other
    try {
        entry(1, &module);
        return true;
    } catch (...) {
        loadError_ = name + " failed: " + QVXCore::toUtf8(currentExceptionMessage());
        return false;
    }
}

void Linker::attach(void* packet)
{
    if (packet) attached_ = static_cast<Module*>(packet)->handle;
}

void Linker::unload(const Module& module)
{
    try {
        reinterpret_cast<decltype(&zqrxEntryPoint)>(dlsym(module.handle, "zqrxEntryPoint"))(2, nullptr);
    } catch (...) {
        terminal().printError(module.name + u" failed: " + currentExceptionMessage());
    }
    singleton<Services>().forget(module.handle);
}

std::vector<std::shared_ptr<void>> Linker::unloadAll()
{
    std::vector<std::shared_ptr<void>> libraries;
    while (!modules_.empty()) {
        unload(*modules_.back());
        libraries.emplace_back(modules_.back()->handle, dlclose);
        modules_.pop_back();
    }
    return libraries;
}

ZqModule Linker::find(ZqText file) const
{
    const ZqString name = nameOf(file);
    for (const auto& module : modules_)
        if (module->name == name) return module->handle;
    return nullptr;
}

void Linker::registerService(ZqText service) { singleton<Services>().service(service).module = attached_; }

void Linker::allowSeveralDrawings(void* packet)
{
    if (packet) static_cast<Module*>(packet)->severalDrawings = true;
}

ZqString Linker::singleDrawingModule() const
{
    for (const auto& module : modules_)
        if (!module->severalDrawings) return module->name;
    return {};
}

ZqRxDictionary& serviceDictionary() { return singleton<Services>(); }
ZqRxDynamicLinker& dynamicLinker() { return singleton<Linker>(); }

}

using host::singleton;

ZQRX_CLASS(ZqRxDynamicLinker, ZqRxObject);
ZQRX_CLASS(ZqRxImpKernel, ZqRxObject);

void zqrxRegisterAppMDIAware(void* packet) { singleton<host::Linker>().allowSeveralDrawings(packet); }

bool zqrxServiceIsRegistered(ZqText service) { return host::serviceDictionary().at(service); }
void zqrxRegisterService(ZqText service) { singleton<host::Linker>().registerService(service); }
void zqrxRegisterFunction(ZqText service, ZqText function, void* address)
{
    singleton<host::Services>().service(service).functions[ZqString(function)] = address;
}

bool zqrxAppIsLoaded(ZqText file)
{
    const auto isIt = [file](const auto& module) { return module.name == file; };
    return std::any_of(std::begin(host::builtIn), std::end(host::builtIn), isIt) ||
        singleton<host::Linker>().find(file);
}
ZqModule zqModuleHandle(ZqText file) { return singleton<host::Linker>().find(file); }

bool zqrxLoadModule(ZqText path, bool print, bool)
{
    auto& linker = singleton<host::Linker>();
    if (linker.loadModule(path)) return true;
    if (print) zqutPrintf(u"Module not loaded: " + QVXCore::toUtf16(linker.loadError()) + u"\n");
    return false;
}

ZqArray<ZqString> zqrxReadRegisteredSpecialModules(ZqText section)
{
    const ZqString key = zqdbHostApplicationServices()->userRegistryProductRootKey() + u'\\' + ZqString(section);
    ZqArray<ZqString> paths;
    for (const ZqString& name : zqRegValues(ZqCurrentUser, key)) {
        const auto value = zqRegRead(ZqCurrentUser, key, name);
        if (const auto* path = value ? std::get_if<ZqString>(&*value) : nullptr) paths.push_back(*path);
    }
    return paths;
}
