// Defines Class::desc() for a class of the host. The class is registered as soon as the host's library is loaded, so
// that modules can derive classes from it.
#pragma once

#include "host/api/Runtime.h"

#define ZQRX_CLASS(Class, Parent)                                                      \
    ZqRxClass* Class::desc()                                                           \
    {                                                                                  \
        static ZqRxClass* const type = newZqRxClass(u"" #Class, Parent::desc()->name); \
        return type;                                                                   \
    }                                                                                  \
    [[maybe_unused]] static const ZqRxClass* const registered##Class = Class::desc()
