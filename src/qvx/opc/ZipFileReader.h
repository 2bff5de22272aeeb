// Reads the parts of a package from its file, which is opened once and stays the file that it was, whatever takes its
// name later. Each stream has an archive of its own and belongs to the caller, who may keep it longer than the reader.
#pragma once

#include "qvxcore/SharedFile.h"
#include "qvxcore/ZipFileDescriptor.h"

namespace QVXToolkit {

// The index is filled by the first archive over a file and serves the others.
std::unique_ptr<QVXCore::QVXZipFileDescriptor> openArchive(
    std::shared_ptr<const QVXCore::SharedFile> file, QVXCore::ZipNameIndex& index);

class OPCZipFileReader {
public:
    explicit OPCZipFileReader(const QVXCore::QVXFile& file) : file_(std::make_shared<QVXCore::SharedFile>(file)) {}

    QVXCore::QVXInputStream* read(const QVXCore::QVXString& part); // null when there is no such part

private:
    std::shared_ptr<const QVXCore::SharedFile> file_;
    QVXCore::ZipNameIndex index_;
};

}
