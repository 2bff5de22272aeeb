// The modules that are loaded, and the services through which their functions are found.
#pragma once

#include "host/runtime/Dictionary.h"

#include <filesystem>
#include <map>
#include <string>
#include <vector>

namespace host {

// Without a folder it lies beside the host's own library.
std::filesystem::path moduleFile(ZqText name);

class Linker : public ZqRxDynamicLinker {
public:
    void* symbol(ZqText service, ZqText function) const override;
    int loadModule(ZqText file) override;
    void attach(void* packet) override; // the services that it registers from now on are its own

    ZqModule find(ZqText file) const;                     // by its name without a folder
    const std::string& whyNot() const { return whyNot_; } // the last one could not be loaded
    std::vector<std::shared_ptr<void>> unloadAll(); // their libraries, for those who may still hold objects of theirs

    void registerService(ZqText service);

    // A module that has not said that it works with several drawings keeps the host at one.
    void allowSeveralDrawings(void* packet);
    ZqString keepsOneDrawing() const;

private:
    struct Module {
        ZqString name;
        ZqModule handle = nullptr;
        bool severalDrawings = false;
    };

    bool start(Module& module);
    void unload(const Module& module);

    std::vector<std::unique_ptr<Module>> modules_; // the packet of each is its record here
    std::map<ZqModule, std::string> failed_;       // while they started, and why
    ZqModule attached_ = nullptr;                  // while its entry point runs
    std::string whyNot_;
};

}
