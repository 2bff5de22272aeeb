// Roles and MIME types of the files in a package.
#pragma once

namespace QVXToolkit {

namespace roles {

inline constexpr const char16_t* graphics2d = u"2d streaming graphics";
inline constexpr const char16_t* graphics3d = u"3d streaming graphics";
inline constexpr const char16_t* descriptor = u"descriptor";
inline constexpr const char16_t* thumbnail = u"thumbnail";
inline constexpr const char16_t* vectorOverlay = u"2d vector overlay";
inline constexpr const char16_t* vectorMarkup = u"2d vector markup";
inline constexpr const char16_t* txlMarkup = u"TXL markup";
inline constexpr const char16_t* preview = u"preview";
inline constexpr const char16_t* overlayPreview = u"overlay preview";
inline constexpr const char16_t* markupPreview = u"markup preview";
inline constexpr const char16_t* rasterOverlay = u"raster overlay";
inline constexpr const char16_t* rasterMarkup = u"raster markup";
inline constexpr const char16_t* font = u"font";
inline constexpr const char16_t* metadata = u"metadata";
inline constexpr const char16_t* signature = u"signature";
inline constexpr const char16_t* objectDefinition = u"object definition";
inline constexpr const char16_t* markupObjectDefinition = u"markup object definition";
inline constexpr const char16_t* texture = u"texture";
inline constexpr const char16_t* contentPresentation = u"content presentation";
inline constexpr const char16_t* markupContentPresentation = u"markup content presentation";
inline constexpr const char16_t* animation = u"animation";
inline constexpr const char16_t* note = u"note";
inline constexpr const char16_t* markupGraphics3d = u"3D markup graphics";
inline constexpr const char16_t* markup3d = u"3D markup";
inline constexpr const char16_t* contentDefinition = u"content definition";
inline constexpr const char16_t* icon = u"icon";
inline constexpr const char16_t* observationMesh = u"observation mesh";
inline constexpr const char16_t* geographicCoordinateSystem = u"geographic coordinate system";
inline constexpr const char16_t* graphics2dExtension = u"2d graphics extension";
inline constexpr const char16_t* graphics2dDictionary = u"2d graphics dictionary";
inline constexpr const char16_t* rasterReference = u"raster reference";

}

namespace mimes {

inline constexpr const char16_t* xml = u"text/xml";
inline constexpr const char16_t* q2d = u"application/x-q2d";
inline constexpr const char16_t* q3d = u"application/x-q3d";
inline constexpr const char16_t* fixedPage = u"application/vnd.cvan-package.qvxx-fixedpage+xml";
inline constexpr const char16_t* font = u"application/x-font";
inline constexpr const char16_t* obfuscatedFont = u"application/vnd.ms-package.obfuscated-opentype";
inline constexpr const char16_t* publishList = u"application/x-dsd";
inline constexpr const char16_t* png = u"image/png";
inline constexpr const char16_t* jpeg = u"image/jpeg";
inline constexpr const char16_t* tiff = u"image/tiff";

}

}
