#include "host/api/Images.h"

std::optional<ZqImageInfo> zqReadImage(ZqText) { return {}; }                           // stub
std::optional<ZqImageInfo> zqConvertImage(ZqText, ZqText, ZqImageFormat) { return {}; } // stub
