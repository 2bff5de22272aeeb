#include "qvxcore/ZipFileDescriptor.h"

#include "qvxcore/PackageFileDescriptor.h"
#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"
#include "qvxcore/ZipStreams.h"
#include "qvxcore/zip/Format.h"
#include "qvxcore/zip/ZipArchive.h"

#include <utility>

namespace QVXCore {

QVXZipFileDescriptor::QVXZipFileDescriptor(const QVXFile& file, int mode) : QVXFileDescriptor(file), mode_(mode) {}

QVXZipFileDescriptor::QVXZipFileDescriptor(QVXInputStream* source, const QVXFile& file)
    : QVXFileDescriptor(file),
      mode_(unzipMode),
      source_(source)
{
}

QVXZipFileDescriptor::~QVXZipFileDescriptor()
{
    _notifyDelete();
    // Close the open entry, because its stream may outlive this object and must stop working.
    unzCloseCurrentFile(reader_.get());
    if (writer_) writer_->entry.reset();
}

void QVXZipFileDescriptor::openIndexed(ZipNameIndex& index)
{
    if (mode_ == unzipMode) {
        if (reader_) QVX_THROW(QVXIOException, u"Zip archive already open for unzipping");
        reader_ = source_ ? unzLocal_OpenStream(QVX_OPERATION, source_, file(), index)
                          : unzLocal_OpenFile(QVX_OPERATION, file(), index);
        if (!reader_)
            QVX_THROW(QVXIOException, u"Failed to open zip archive for unzipping", {0, toUtf8(file().name().view())});
    } else {
        if (writer_) QVX_THROW(QVXIOException, u"Zip archive already open for zipping");
        writer_ = zipOpen(file(), {});
        if (!writer_) QVX_THROW(QVXIOException, u"Failed to open zip archive for zipping");
    }
}

void QVXZipFileDescriptor::close()
{
    if (const auto reader = std::exchange(reader_, nullptr)) unzCloseCurrentFile(reader.get());
    if (const auto writer = std::exchange(writer_, nullptr))
        if (const int result = zipCloseArchive(writer.get()); result != zipOk)
            QVX_THROW(QVXIOException, zipErrorMessage(*writer, result, u"Failed to write zip archive"),
                {0, toUtf8(file().name().view())});
}

std::uint64_t QVXZipFileDescriptor::size() { QVX_THROW(QVXNotImplementedException, u"Not implemented for all cases"); }

std::uint64_t QVXZipFileDescriptor::read(void* buffer, std::uint64_t bytes)
{
    if (!reader_) QVX_THROW(QVXIOException, u"No archive open for unzipping");
    return reader_->stream->read(buffer, bytes);
}

std::int64_t QVXZipFileDescriptor::seek(int origin, std::int64_t offset)
{
    if (!reader_) QVX_THROW(QVXIOException, u"No archive open for unzipping");
    reader_->stream->seek(origin, offset);
    return reader_->entry ? static_cast<std::int64_t>(reader_->entry->bytesRead()) : zipBadParameter;
}

bool QVXZipFileDescriptor::locate(const QVXString& name)
{
    if (!reader_) QVX_THROW(QVXIOException, u"No archive open for unzipping");
    if (unzLocateFile(reader_.get(), name) != zipOk) return false;
    encryption_ = reader_->current->flags & zip::encryptedFlag ? entriesEncrypted : entriesPlain;
    return true;
}

QVXString QVXZipFileDescriptor::nameInAnyCase(const QVXString& name) const
{
    if (!reader_) QVX_THROW(QVXIOException, u"No archive open for unzipping");
    return unzNameInAnyCase(*reader_, name);
}

QVXUnzippingInputStream* QVXZipFileDescriptor::unzip(const QVXString& name, const QVXString& password)
{
    if (!reader_) QVX_THROW(QVXIOException, u"No archive open for unzipping");
    try {
        auto stream = std::make_unique<QVXUnzippingInputStream>(reader_);
        stream->open(name, password);
        return stream.release();
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate unzipping reader stream")
}

QVXZippingOutputStream* QVXZipFileDescriptor::zip(
    const QVXString& name, int level, const QVXString& password, bool plain)
{
    if (!writer_) QVX_THROW(QVXIOException, u"No archive open for zipping");
    auto stream = std::make_unique<QVXZippingOutputStream>(writer_, level);
    stream->open(name, password, plain);
    return stream.release();
}

}

namespace QVXToolkit {

QVXPackageFileDescriptor::QVXPackageFileDescriptor(
    const QVXCore::QVXFile& file, int mode, std::uint16_t major, std::uint16_t minor)
    : QVXZipFileDescriptor(file, mode),
      major_(major),
      minor_(minor)
{
}

void QVXPackageFileDescriptor::open()
{
    if (mode() == QVXCore::unzipMode) return;
    if (writer_) QVX_THROW(QVXCore::QVXIOException, u"Zip archive already open for zipping");
    writer_ = QVXCore::zipOpenPackage(file(), major_, minor_);
    if (!writer_) QVX_THROW(QVXCore::QVXIOException, u"Failed to open QVX package for writing");
}

}
