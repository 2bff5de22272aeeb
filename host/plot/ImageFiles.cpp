#include "host/api/Images.h"
#include "host/api/Paths.h"
#include "host/plot/Image.h"
#include "host/plot/ImageWriter.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/Utf.h"

namespace {

std::optional<ZqImageInfo> infoOf(const host::Picture& picture)
{
    if (!picture.surface) return {};
    cairo_surface_t* const image = picture.surface.get();
    return ZqImageInfo{
        cairo_image_surface_get_width(image), cairo_image_surface_get_height(image), picture.bitsPerPixel};
}

}

std::optional<ZqImageInfo> zqReadImage(ZqText path) { return infoOf(host::readPicture(zqNativePath(path))); }

std::optional<ZqImageInfo> zqConvertImage(ZqText path, ZqText target, ZqImageFormat format)
{
    const host::Picture picture = host::readPicture(zqNativePath(path));
    if (!picture.surface) return {};
    cairo_surface_t* const image = picture.surface.get();
    const std::string bytes = format == zqJpeg ? host::jpegFile(image) : host::pngFile(image);
    QVXCore::SavedFile file;
    if (bytes.empty() || !file.open(QVXCore::toUtf8(target)) || !file.write(bytes.data(), bytes.size()) ||
        !file.close())
        return {};
    return infoOf(picture);
}
