// Lower folders reach higher ones through these: the objects in the system registry, and a few services.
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

// The modules that are part of the host do this when they are loaded.
void offerMetadataService();
void offerPlotPrompt();

void renewFonts(); // when some were installed or removed

}
