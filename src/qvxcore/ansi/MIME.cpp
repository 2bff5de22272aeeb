#include "qvxcore/MIME.h"

#include <string_view>

namespace QVXCore {
namespace {

constexpr struct {
    std::u16string_view type;
    const char16_t* extension;
} extensions[] = {
    {u"model/vnd.qvx", u"qvx"},
    {u"application/x-qvx", u"qvx"},
    {u"drawing/x-qvx", u"qvx"},
    {u"application/x-q2d", u"q2d"},
    {u"application/x-q3d", u"q3d"},
    {u"application/x-dsd", u"dsd"},
    {u"application/x-krt-state", u"pia"},
    {u"image/bmp", u"bmp"},
    {u"image/cals", u"cals"},
    {u"image/flic", u"flc"},
    {u"image/gif", u"gif"},
    {u"image/ig4", u"ig4"},
    {u"image/jpeg", u"jpg"},
    {u"image/pcx", u"pcx"},
    {u"image/pict", u"pct"},
    {u"image/png", u"png"},
    {u"image/rlc", u"rlc"},
    {u"image/targa", u"tga"},
    {u"image/tiff", u"tif"},
    {u"text/plain", u"txt"},
    {u"text/xml", u"xml"},
    {u"application/x-font", u"ef_"},
    {u"application/vnd.openxmlformats-package.relationships+xml", u"rels"},
    {u"application/vnd.cvan-package.qvxx-qvxdocumentsequence+xml", u"qvxseq"},
    {u"application/vnd.ms-package.xps-fixeddocumentsequence+xml", u"fdseq"},
    {u"application/vnd.ms-package.xps-fixeddocument+xml", u"fdoc"},
    {u"application/vnd.ms-package.xps-fixedpage+xml", u"fpage"},
    {u"application/vnd.ms-opentype", u"ttf"},
    {u"application/vnd.ms-package.xps-resourcedictionary+xml", u"xml"},
    {u"application/vnd.ms-package.obfuscated-opentype", u"odttf"},
    {u"application/x-q2d-s", u"q2d_s"},
    {u"application/x-q3d-s", u"q3d_s"},
    {u"application/x-dsd-s", u"dsd_s"},
    {u"application/x-krt-state-s", u"pia_s"},
    {u"image/bmp-s", u"bmp_s"},
    {u"image/cals-s", u"cals_s"},
    {u"image/flic-s", u"flc_s"},
    {u"image/gif-s", u"gif_s"},
    {u"image/ig4-s", u"ig4_s"},
    {u"image/jpeg-s", u"jpg_s"},
    {u"image/pcx-s", u"pcx_s"},
    {u"image/pict-s", u"pct_s"},
    {u"image/png-s", u"png_s"},
    {u"image/rlc-s", u"rlc_s"},
    {u"image/targa-s", u"tga_s"},
    {u"image/tiff-s", u"tif_s"},
    {u"text/plain-s", u"txt_s"},
    {u"text/xml-s", u"xml_s"},
    {u"application/x-font-s", u"ef__s"},
    {u"application/vnd.ms-package.xps-fixedpage+xml-s", u"fpage_s"},
    {u"application/vnd.ms-opentype-s", u"ttf_s"},
    {u"application/vnd.ms-package.xps-resourcedictionary+xml-s", u"xml_s"},
    {u"application/vnd.ms-package.obfuscated-opentype-s", u"odttf_s"},
};

}

const char16_t* QVXMIME::GetExtension(const char16_t* mimeType)
{
    const std::u16string_view type = mimeType ? mimeType : std::u16string_view();
    for (const auto& entry : extensions)
        if (entry.type == type) return entry.extension;
    return nullptr;
}

}
