// The modules that are loaded, and the services through which their functions are found.
#pragma once

#include "host/runtime/Dictionary.h"

#include <filesystem>
#include <map>
#include <string>
#include <vector>

namespace host {

// Returns the path of a module. If the name has no folder, the module is in that of the host's library.
std::filesystem::path moduleFile(ZqText name);

class Linker : public ZqRxDynamicLinker {
public:
    void* symbol(ZqText service, ZqText function) const override;
    int loadModule(ZqText file) override;
    void attach(void* packet) override; // services that are registered from now on belong to this module

    ZqModule find(ZqText file) const;                           // by the file name without its folder
    const std::string& loadError() const { return loadError_; } // why the last module could not be loaded

    // Ends all modules. Keep the returned libraries for as long as objects of the modules may exist.
    std::vector<std::shared_ptr<void>> unloadAll();

    void registerService(ZqText service);

    // Only one drawing can be open while a module is loaded that does not support several. singleDrawingModule returns
    // the name of such a module, or an empty text.
    void allowSeveralDrawings(void* packet);
    ZqString singleDrawingModule() const;

private:
    struct Module {
        ZqString name;
        ZqModule handle = nullptr;
        bool severalDrawings = false;
    };

    bool start(Module& module);
    void unload(const Module& module);

    std::vector<std::unique_ptr<Module>> modules_; // the packet of a module points to its entry here
    std::map<ZqModule, std::string> failed_;       // modules that could not be started, and why
    ZqModule attached_ = nullptr;                  // the module whose entry point is running
    std::string loadError_;
};

}
