#include "publish/options/QvxFormat.h"
#include "host/api/Editor.h"
#include "publish/base/RegistryPaths.h"
#include "publish/base/Texts.h"
#include "publish/list/Formats.h"

namespace publish {
namespace {

constexpr ZqText valueName = u"QvxxFormat";

ZqString generalKey()
{
    const ZqString profile = currentProfileRegPath();
    return profile.empty() ? profile : profile + u"\\General";
}

}

bool qvxxIsDefault()
{
    const ZqString key = generalKey();
    if (key.empty()) return false;
    uint32_t value = 0;
    if (ReadDlgRegKey(key, valueName, value)) return value == 1;
    setQvxxDefault(true);
    return true;
}

void setQvxxDefault(bool qvxx)
{
    const ZqString key = generalKey();
    if (!key.empty()) WriteDlgRegKey(key, valueName, qvxx);
}

void cmdQvxFormat()
{
    const TemporaryResourceOverride texts;
    const ZqString question = text(qvxxIsDefault() ? zqMsg::formatNowQvxx : zqMsg::formatNowQvx);
    for (;;) {
        const auto answer = askKeyword(question, zqMsg::formatKeywords);
        if (!answer) return;
        if (answer->empty() || *answer == u"qvxX") return setQvxxDefault(true);
        if (*answer == u"Qvx") return setQvxxDefault(false);
    }
}

}

void ZqPlSetPublishQvxDefault(int qvxx)
{
    WriteDlgRegKey(
        GetZqPublishRegPath(), u"DefaultFolioFormat", publish::optionOf(qvxx ? ZqPlDSDData::QVXx : ZqPlDSDData::QVX6));
}
