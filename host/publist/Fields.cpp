#include "host/publist/Fields.h"

namespace host {

Section sectionNamed(ZqText name)
{
    constexpr ZqText sheet = u"QVX6Sheet";
    if (zqStricmp(name, u"QVX6Version") == 0) return Section::version;
    if (zqStricmp(name, u"Target") == 0) return Section::list;
    if (zqStricmp(name.substr(0, sheet.size()), sheet) == 0) return Section::sheet;
    const bool isReserved = zqStricmp(name, u"QVX6MinorVersion") == 0 || zqStricmp(name, u"SheetSet Properties") == 0;
    return isReserved ? Section::reserved : Section::foreign;
}

}
