#include "qvx/opc/Part.h"

#include "qvx/xml/ByteSource.h"
#include "qvxcore/BufferInputStream.h"
#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"

using namespace QVXCore;

namespace QVXToolkit {

void OPCPart::setName(const QVXString& name)
{
    if (name.view().starts_with(u'/') || name.view().starts_with(u".."))
        QVX_THROW(QVXUnexpectedException, u"A part name cannot start with '/' or '..'");
    name_ = name;
}

QVXString OPCPart::uri() const
{
    if (name_.empty()) QVX_THROW(QVXUnexpectedException, u"No name was provided for the part. Cannot compute the uri.");
    QVXString uri = path_;
    if (!uri.empty() && !uri.view().ends_with(u'/')) uri.append(u"/");
    uri.append(name_);
    return uri;
}

QVXString OPCPart::relationshipUri() const { return relationshipsOf(uri()); }

QVXInputStream* OPCPart::getInputStream()
{
    if (!stream_) return nullptr;
    if (left_) stream_->seek(fromEnd, -static_cast<std::int64_t>(*left_));
    const std::uint64_t now = stream_->available();
    if (left_.value_or(now) != now) QVX_THROW(QVXUnexpectedException, u"The stream of this part can be read only once");
    left_ = now;
    return new QVXBufferInputStream(stream_.get());
}

void OPCPart::setInputStream(QVXInputStream* stream, std::uint64_t size, bool own)
{
    if (stream != stream_.get()) stream_ = {stream, own};
    size_ = size || !stream ? size : stream->available();
    left_.reset();
}

void OPCPart::write(QVXOutputStream& out)
{
    const std::unique_ptr<QVXInputStream> stream(getInputStream());
    if (!stream) QVX_THROW(QVXUnexpectedException, u"Error acquiring streams", {0, {}, toUtf8(uri().view())});
    copyBytes(*stream, out);
}

QVXInputStream* OPCXMLPart::getInputStream()
{
    return streamOf([this](QVXOutputStream& out) { write(out); }, useTempFile_).release();
}

void OPCXMLPart::write(QVXOutputStream& out)
{
    QVXUUID ids;
    documentOf(ids, [this](QVXXMLSerializer& xml) { serializeXML(xml); })(out);
}

}
