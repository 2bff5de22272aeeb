// Gives all folders of the host access to objects and services that are implemented in higher ones.
#pragma once

#include "host/api/Document.h"
#include "host/api/Editor.h"

namespace host {

ZqRxDictionary& classDictionary();
ZqRxDictionary& serviceDictionary();
ZqRxDynamicLinker& dynamicLinker();
ZqCommandStack& commandStack();
ZqEditor& editor();
ZqRxEvent& saveEvents();

// Register the services of the modules that are built into the host. Called when such a module is loaded.
void registerMetadataService();
void registerPlotPromptService();

void renewFonts(); // lets the next text that is drawn check for fonts that were installed or removed

}
