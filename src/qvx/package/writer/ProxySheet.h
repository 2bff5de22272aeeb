// A sheet that shows the pages of an XPS file, one over the other. Its fonts and images are read from that file when the
// sheet is written, also if the file has lost its name by then.
#pragma once

#include "qvx/package/SectionKinds.h"
#include "qvxcore/FileDescriptor.h"

namespace QVXToolkit {

std::unique_ptr<QVXSection> proxySheetOf(const QVXCore::QVXFile& xps, QVXCore::QVXUUID& ids);

}
