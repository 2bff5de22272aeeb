// The common base of the toolkit's classes: empty.
#pragma once

namespace QVXCore {

class QVXCoreMemory {};

}
