#include "qvxcore/ZipStreams.h"

#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"
#include "qvxcore/zip/Format.h"
#include "qvxcore/zip/ZipArchive.h"

#include <utility>

namespace QVXCore {

QVXUnzippingInputStream::QVXUnzippingInputStream(std::shared_ptr<ZipReader> reader) : reader_(std::move(reader)) {}

QVXUnzippingInputStream::~QVXUnzippingInputStream()
{
    if (isOpen()) unzCloseCurrentFile(reader_.get());
    detachArchive();
}

void QVXUnzippingInputStream::detachArchive()
{
    if (archive_ && !ownedArchive_) archive_->unobserve(this);
    ownedArchive_.reset();
}

QVXCause QVXUnzippingInputStream::cause() const { return {0, reader_->file, toUtf8(name_.view())}; }

bool QVXUnzippingInputStream::isOpen() const { return reader_ && reader_->entry && reader_->opened == entry_; }

void QVXUnzippingInputStream::open(const QVXString& name, const QVXString& password)
{
    if (!reader_) QVX_THROW(QVXIOException, u"No archive open for unzipping");
    name_ = name;
    if (unzLocateFile(reader_.get(), name) != zipOk) QVX_THROW(QVXIOException, u"File not found in archive", cause());
    if (unzOpenCurrentFile(reader_.get(), password) != zipOk)
        QVX_THROW(QVXIOException, u"Failed to open archived file", cause());
    entry_ = reader_->opened;
    available_ = reader_->current->size;
}

void QVXUnzippingInputStream::attachArchive(QVXZipFileDescriptor* archive, bool owns)
{
    if (archive != archive_) detachArchive();
    archive_ = archive;
    if (!owns) {
        if (!archive->disown(this, false)) archive->observe(this);
    } else if (!ownedArchive_) {
        archive->own(this);
        ownedArchive_.reset(archive);
    }
}

std::uint64_t QVXUnzippingInputStream::available()
{
    if (!isOpen()) QVX_THROW(QVXIOException, u"No file open for unzipping");
    return available_;
}

std::uint64_t QVXUnzippingInputStream::read(void* buffer, std::uint64_t bytes)
{
    if (!isOpen()) QVX_THROW(QVXIOException, u"No file open for unzipping");
    const std::int64_t count = unzReadCurrentFile(reader_.get(), buffer, bytes);
    if (count == zipBadPassword) QVX_THROW(QVXInvalidPasswordException, u"Bad password provided", cause());
    if (count < 0) QVX_THROW(QVXIOException, u"Internal zip library error occured", cause());
    available_ -= static_cast<std::uint64_t>(count);
    return static_cast<std::uint64_t>(count);
}

std::int64_t QVXUnzippingInputStream::seek(int, std::int64_t)
{
    QVX_THROW(QVXNotImplementedException, u"Seeking not permitted on this stream");
}

QVXZippingOutputStream::QVXZippingOutputStream(std::shared_ptr<ZipWriter> writer, int level)
    : writer_(std::move(writer)),
      level_(level)
{
}

QVXZippingOutputStream::~QVXZippingOutputStream()
{
    if (isOpen()) zipCloseFileInZip(writer_.get()); // the archive keeps the error
}

QVXCause QVXZippingOutputStream::cause() const
{
    return {0, writer_->file ? toUtf8(writer_->file->file().name().view()) : std::string()};
}

bool QVXZippingOutputStream::isOpen() const { return writer_ && writer_->entry && writer_->opened == entry_; }

void QVXZippingOutputStream::open(const QVXString& name, const QVXString& password, bool plain)
{
    if (!writer_) QVX_THROW(QVXIOException, u"No archive open for zipping");
    const std::string_view marker = plain ? std::string_view() : zip::ownKeyMarker;
    const int result = zipOpenNewFileInZip(writer_.get(), name, marker, QVXString(), level_, password);
    if (result != zipOk)
        QVX_THROW(QVXIOException, zipErrorMessage(*writer_, result, u"Failed to open new file in archive"), cause());
    entry_ = writer_->opened;
}

std::uint64_t QVXZippingOutputStream::write(const void* data, std::uint64_t bytes)
{
    if (!isOpen()) QVX_THROW(QVXIOException, u"No file open for zipping");
    if (const int result = zipWriteInFileInZip(writer_.get(), data, bytes); result != zipOk)
        QVX_THROW(QVXIOException, zipErrorMessage(*writer_, result, u"Failed to deflate bytes"), cause());
    return bytes;
}

}
