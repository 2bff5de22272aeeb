// What lower folders need of higher ones: what stands in the system registry, and a few services.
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

// What the modules that are part of the host do when they are loaded.
void offerMetadataService();
void offerPlotPrompt();

void renewFonts(); // when some were installed or removed

}
