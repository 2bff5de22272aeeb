#include "qvx/opc/ZipFileReader.h"

#include "qvxcore/ZipStreams.h"

using namespace QVXCore;

namespace QVXToolkit {
namespace {

struct ArchiveSource {
    SharedFileStream stream;
};

class SharedArchive : private ArchiveSource, public QVXZipFileDescriptor {
public:
    explicit SharedArchive(std::shared_ptr<const SharedFile> file)
        : ArchiveSource{SharedFileStream(std::move(file))},
          QVXZipFileDescriptor(&stream)
    {
    }
};

}

std::unique_ptr<QVXZipFileDescriptor> openArchive(std::shared_ptr<const SharedFile> file, ZipNameIndex& index)
{
    auto archive = std::make_unique<SharedArchive>(std::move(file));
    archive->openIndexed(index);
    return archive;
}

QVXInputStream* OPCZipFileReader::read(const QVXString& part)
{
    std::unique_ptr<QVXZipFileDescriptor> archive = openArchive(file_, index_);
    if (!archive->locate(part)) return nullptr;
    std::unique_ptr<QVXUnzippingInputStream> stream(archive->unzip(part, {}));
    stream->attachArchive(archive.get(), true);
    archive.release();
    return stream.release();
}

}
