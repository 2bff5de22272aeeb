// What stands in the system registry, by the folder that makes it.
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

}
