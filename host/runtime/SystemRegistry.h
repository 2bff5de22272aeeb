// What stands in the system registry, by the folder that makes it.
#pragma once

#include "host/api/Runtime.h"

namespace host {

ZqRxDictionary& classDictionary();
ZqRxDictionary& serviceDictionary();
ZqRxDynamicLinker& dynamicLinker();

}
