// The archive of a package, which begins with a line that names its version.
#pragma once

#include "qvxcore/ZipFileDescriptor.h"

namespace QVXToolkit {

// Packages are read through a plain QVXZipFileDescriptor: in the mode for unzipping, open does nothing.
class QVXPackageFileDescriptor : public QVXCore::QVXZipFileDescriptor {
public:
    QVXPackageFileDescriptor(const QVXCore::QVXFile& file, int mode, std::uint16_t major, std::uint16_t minor);

    void open() override;

private:
    std::uint16_t major_;
    std::uint16_t minor_;
};

}
