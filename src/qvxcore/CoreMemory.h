#pragma once

namespace QVXCore {

// The common base of the toolkit's classes: empty.
class QVXCoreMemory {};

}
