// The zip archive of a package, which starts with a header that names the format version.
#pragma once

#include "qvxcore/ZipFileDescriptor.h"

namespace QVXToolkit {

// Only for writing packages: in unzipMode, open does nothing. Use a plain QVXZipFileDescriptor to read them.
class QVXPackageFileDescriptor : public QVXCore::QVXZipFileDescriptor {
public:
    QVXPackageFileDescriptor(const QVXCore::QVXFile& file, int mode, std::uint16_t major, std::uint16_t minor);

    void open() override;

private:
    std::uint16_t major_;
    std::uint16_t minor_;
};

}
