#include "publish/base/RegistryPaths.h"
#include "host/api/Document.h"
#include "host/api/PlotServices.h"
#include "publish/base/Files.h"

namespace {

ZqString profilesKey() { return zqdbHostApplicationServices()->userRegistryProductRootKey() + u"\\Profiles"; }

bool writeValue(ZqRegRoot root, ZqText key, ZqText name, const ZqRegValue& value)
{
    return name.empty() ? zqRegCreateKey(root, key) : zqRegWrite(root, key, name, value);
}

}

ZqString publish::currentProfileRegPath()
{
    const ZqString profiles = profilesKey();
    const auto current = zqRegRead(ZqCurrentUser, profiles, u"");
    const auto* name = current ? std::get_if<ZqString>(&*current) : nullptr;
    return name ? profiles + u'\\' + *name : ZqString();
}

ZqString GetDialogRegPath(ZqText dialog)
{
    const ZqString profile = publish::currentProfileRegPath();
    return profile.empty() ? profilesKey() : profile + u"\\Dialogs\\" + ZqString(dialog);
}

ZqString GetZqPublishRegPath() { return GetDialogRegPath(u"ZqPublishDlg"); }
ZqString GetZqAutoPublishRegPath() { return GetDialogRegPath(u"ZqAutoPublishOpts"); }
ZqString GetZqQuickPublishRegPath() { return GetDialogRegPath(u"ZqQuickPublishOpts"); }
ZqString GetZqPublishSaveAsRegPath() { return GetDialogRegPath(u"ZqPublishSaveAs"); }
ZqString Get3dQvxRegPath() { return GetDialogRegPath(u"3dQvx"); }
ZqString Get3dQvxOptionsRegPath() { return GetDialogRegPath(u"3DQvxPublishOptoins"); } // misspelled in all profiles

bool ReadZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, uint32_t& value)
{
    const auto found = zqRegRead(root, key, name);
    const auto* number = found ? std::get_if<uint32_t>(&*found) : nullptr;
    if (number) value = *number;
    return number;
}

bool ReadZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, ZqString& value)
{
    const auto found = zqRegRead(root, key, name);
    const auto* text = found ? std::get_if<ZqString>(&*found) : nullptr;
    if (text) value = *text;
    return text;
}

bool WriteZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, uint32_t value)
{
    return writeValue(root, key, name, value);
}

bool WriteZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, ZqText value)
{
    return writeValue(root, key, name, ZqString(value));
}

bool ReadDlgRegKey(ZqText key, ZqText name, uint32_t& value)
{
    return ReadZqPublishDlgRegKey(ZqCurrentUser, key, name, value);
}

bool WriteDlgRegKey(ZqText key, ZqText name, uint32_t value)
{
    return WriteZqPublishDlgRegKey(ZqCurrentUser, key, name, value);
}

void GetProjectPathInRegistry(ZqString& folder)
{
    folder.clear();
    ReadZqPublishDlgRegKey(ZqCurrentUser, GetZqPublishRegPath(), u"Location", folder);
    if (folder.empty()) folder = ZqPlGetHostAppServices()->plotToFileLocation();
    PathAddAndFixSlash(folder);
}
