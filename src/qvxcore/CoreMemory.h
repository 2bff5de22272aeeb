// The common base of the toolkit's classes. It is empty.
#pragma once

namespace QVXCore {

class QVXCoreMemory {};

}
