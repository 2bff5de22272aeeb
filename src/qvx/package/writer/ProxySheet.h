// Creates a sheet that shows all pages of an XPS file on top of each other. The fonts and images are read when the
// sheet is written, even if the file was deleted or replaced in the meantime.
#pragma once

#include "qvx/package/SectionKinds.h"
#include "qvxcore/FileDescriptor.h"

namespace QVXToolkit {

std::unique_ptr<QVXSection> createProxySheet(const QVXCore::QVXFile& xps, QVXCore::QVXUUID& ids);

}
