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

// Register the functions of the modules that are part of the host, when such a module is loaded.
void registerMetadataService();
void offerPlotPrompt();

void renewFonts(); // notices fonts that were installed or removed before the next text is drawn

}
