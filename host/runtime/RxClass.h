// Defines Class::desc() for the classes of the host. They are registered while the library loads, so modules find them
// as parents of their own.
#pragma once

#include "host/api/Runtime.h"

#define ZQRX_CLASS(Class, Parent)                                                      \
    ZqRxClass* Class::desc()                                                           \
    {                                                                                  \
        static ZqRxClass* const type = newZqRxClass(u"" #Class, Parent::desc()->name); \
        return type;                                                                   \
    }                                                                                  \
    [[maybe_unused]] static const ZqRxClass* const registered##Class = Class::desc()
