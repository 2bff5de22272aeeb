#include "qvx/opc/PhysicalLayer.h"

#include "qvxcore/Throw.h"
#include "qvxcore/ZipStreams.h"

#include <algorithm>

using namespace QVXCore;

namespace QVXToolkit {
namespace {

struct ArchiveSource {
    SharedFileStream stream;
};

class SharedArchive : private ArchiveSource, public QVXZipFileDescriptor {
public:
    explicit SharedArchive(const std::shared_ptr<const SharedFile>& file)
        : ArchiveSource{SharedFileStream(file)},
          QVXZipFileDescriptor(&stream, file->file())
    {
    }
};

}

bool hasParentSegment(const QVXString& entry)
{
    std::u16string path = u'/' + std::u16string(entry.view()) + u'/';
    std::ranges::replace(path, u'\\', u'/');
    return path.find(u"/../") != path.npos;
}

std::unique_ptr<QVXZipFileDescriptor> openArchive(std::shared_ptr<const SharedFile> file, ZipNameIndex& index)
{
    auto archive = std::make_unique<SharedArchive>(file);
    archive->openIndexed(index);
    return archive;
}

void OPCZipWriter::open()
{
    if (!archive_) return;
    if (archive_->mode() == unzipMode) QVX_THROW(QVXIOException, u"This archive open for reading, not writing");
    archive_->open();
}

void OPCZipWriter::close()
{
    if (archive_) archive_->close();
}

void OPCZipWriter::write(const QVXString& part, QVXInputStream& stream)
{
    write(part, stream, archive_ ? archive_->mode() : 0);
}

void OPCZipWriter::write(const QVXString& part, QVXInputStream& stream, int level)
{
    write(part, level, [&](QVXOutputStream& out) { copyBytes(stream, out); });
}

void OPCZipWriter::writeBytes(const QVXString& part, const ByteSource& bytes)
{
    write(part, archive_ ? archive_->mode() : 0, bytes);
}

void OPCZipWriter::write(const QVXString& part, int level, const ByteSource& bytes)
{
    if (!archive_) QVX_THROW(QVXIOException, u"No archive open for writing");
    if (hasParentSegment(part))
        QVX_THROW(QVXInvalidArgumentException, u"The name of a part must not lead out of the package");
    const QVXString name = part.view().starts_with(u'/') ? part.substring(1) : part;
    const std::unique_ptr<QVXZippingOutputStream> entry(archive_->zip(name, level, {}, true));
    bytes(*entry);
}

void OPCZipFileReader::open()
{
    if (!archive_) return;
    if (archive_->mode() != unzipMode) QVX_THROW(QVXIOException, u"This archive not open for reading.");
    archive_->open();
}

void OPCZipFileReader::close()
{
    if (archive_) archive_->close();
}

QVXInputStream* OPCZipFileReader::read(const QVXString& part, bool handOver)
{
    if (!archive_) QVX_THROW(QVXIOException, u"No archive open for reading");
    const QVXString stored = archive_->nameInAnyCase(part);
    if (stored.empty()) return nullptr;
    std::unique_ptr<QVXUnzippingInputStream> stream(archive_->unzip(stored, {}));
    stream->attachArchive(archive_.get(), handOver);
    if (handOver) archive_.release();
    return stream.release();
}

}
