#include "host/api/Editor.h"
#include "host/runtime/RxClass.h"

ZQRX_CLASS(ZqEditorReactor, ZqRxObject);
