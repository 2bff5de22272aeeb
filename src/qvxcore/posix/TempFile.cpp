#include "qvxcore/TempFile.h"

#include "qvxcore/SharedFile.h"
#include "qvxcore/StandardFileDescriptor.h"
#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"
#include "qvxcore/posix/Io.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>
#include <utility>

namespace QVXCore {
namespace {

// In UTF-16 units. Each one takes up to three bytes in a file name, whose length is limited to 255 bytes.
constexpr std::size_t maxTemplateLength = 60;

// Removes slashes, because templates may come from names inside packages, which must not choose the folder.
std::string safeFileName(std::u16string_view name)
{
    std::u16string plain;
    for (const char16_t c : name.substr(0, maxTemplateLength))
        if (c >= 0x20 && c != 0x7F && c != u'/' && c != u'\\') plain += c;
    return toUtf8(plain);
}

}

// Skips folders whose name is not valid UTF-8, because file names are handled as text everywhere.
std::string temporaryFolder()
{
    std::error_code ignored;
    for (const char* name : {"TMP", "TMPDIR"}) {
        const char* const given = std::getenv(name);
        if (!given || !std::filesystem::is_directory(given, ignored)) continue;
        const std::string folder = std::filesystem::absolute(given, ignored);
        if (!folder.empty() && toUtf8(toUtf16(folder)) == folder) return folder;
    }
    return "/tmp";
}

QVXTempFile* QVXTempFile::Create(const QVXString& nameTemplate)
{
    std::unique_ptr<QVXTempFile> file;
    std::unique_ptr<QVXStandardFileDescriptor> descriptor;
    try {
        file.reset(new QVXTempFile);
        file->output_ = std::make_unique<QVXFileOutputStream>();
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate new temporary file object")

    std::string path = temporaryFolder() + '/' + safeFileName(nameTemplate.view()) + "XXXXXX";
    const int created = mkostemp(path.data(), O_CLOEXEC);
    if (created < 0) QVX_THROW(QVXIOException, u"Failed to open file", {errno, path});
    ::close(created);
    file->path_ = std::move(path);
    file->file_ = QVXFile(file->path_.c_str());
    try {
        descriptor = std::make_unique<QVXStandardFileDescriptor>(file->file_, readAccess | writeAccess, openExisting);
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate standard file descriptor")
    descriptor->open();
    file->output_->attach(descriptor.release(), true);
    return file.release();
}

QVXTempFile::~QVXTempFile()
{
    if (!path_.empty()) unlink(path_.c_str());
}

QVXFileOutputStream* QVXTempFile::getOutputStream()
{
    if (!output_) QVX_THROW(QVXIOException, u"No valid output stream is available");
    return output_.get();
}

std::unique_ptr<QVXInputStream> QVXTempFile::lazyStream(std::unique_ptr<QVXTempFile> file)
{
    file->endOutput();
    const std::shared_ptr<const QVXTempFile> kept = std::move(file);
    return std::make_unique<LazyFileStream>(kept->file(), kept);
}

QVXFileInputStream* QVXTempFile::getInputStream()
{
    output_.reset();
    std::unique_ptr<QVXFileInputStream> stream;
    std::unique_ptr<QVXStandardFileDescriptor> descriptor;
    try {
        stream = std::make_unique<QVXFileInputStream>();
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate input stream")
    try {
        descriptor = std::make_unique<QVXStandardFileDescriptor>(file_, readAccess, openExisting);
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate new standard file descriptor")
    descriptor->open();
    stream->attach(descriptor.get());
    descriptor.release();
    return stream.release();
}

}
