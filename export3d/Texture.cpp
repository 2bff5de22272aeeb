#include "export3d/Texture.h"
#include "host/api/Images.h"
#include "qvxcore/SharedFile.h"
#include "qvxcore/TempFile.h"

#include <algorithm>
#include <iterator>

using namespace QVXCore;

namespace publish {
namespace {

// The MIME type for each file extension. If there is a format, images are first converted to it.
struct Kind {
    ZqText extension;
    const char16_t* mimeType;
    std::optional<ZqImageFormat> format;
};
constexpr Kind kinds[] = {
    {u"bmp", u"image/bmp", {}},
    {u"gif", u"image/gif", {}},
    {u"pcx", u"image/pcx", {}},
    {u"png", u"image/png", {}},
    {u"pict", u"image/pict", {}},
    {u"jpg", u"image/jpeg", zqJpeg},
    {u"tif", u"tif", {}},
    {u"tga", u"tga", {}},
};
constexpr Kind anyOther{u"", u"png", zqPng};

}

bool publishTexture(QVXToolkit::QVXModel& model, const ZqString& file, const std::string& name)
try {
    if (name.empty()) return false;

    const ZqText extension = ZqText(file).substr(file.rfind(u'.') + 1);
    const auto* kind =
        std::ranges::find_if(kinds, [&](const Kind& known) { return zqStricmp(known.extension, extension) == 0; });
    if (kind == std::end(kinds)) kind = &anyOther;

    std::optional<ZqImageInfo> info;
    std::unique_ptr<QVXInputStream> data;
    if (kind->format) {
        std::unique_ptr<QVXTempFile> copy(QVXTempFile::Create(u"QVX"));
        info = zqConvertImage(file, copy->file().name().view(), *kind->format);
        data = QVXTempFile::lazyStream(std::move(copy));
    } else {
        info = zqReadImage(file);
        data = std::make_unique<LazyFileStream>(QVXFile(file.c_str()));
    }
    if (!info) return false;

    auto texture = std::make_unique<QVXToolkit::QVXTexture>(kind->mimeType, data.release(), true);
    texture->kind = QVXToolkit::QVXImage::texture;
    texture->colorDepth = uint8_t(info->bitsPerPixel);
    texture->width = info->width;
    texture->height = info->height;
    texture->name = name.c_str();
    model.addResource(texture.release());
    return true;
} catch (const QVXException&) {
    return false; // the surface is exported without a texture
}

}
