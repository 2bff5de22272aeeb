// Where the dialogs keep their settings, and how these are read and written. Every number and text that a dialog keeps
// goes through here.
#pragma once

#include "host/api/Registry.h"

ZqString GetDialogRegPath(ZqText dialog); // below the current profile
ZqString GetZqPublishRegPath();
ZqString GetZqAutoPublishRegPath();
ZqString GetZqQuickPublishRegPath();
ZqString GetZqPublishSaveAsRegPath();
ZqString Get3dQvxRegPath();
ZqString Get3dQvxOptionsRegPath();

// False when there is no such value, or it is too long: the result then stays as it was.
bool ReadZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, uint32_t& value);
bool ReadZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, ZqString& value);
bool WriteZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, uint32_t value);
bool WriteZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, ZqText value);

// Numbers of the current user.
bool ReadDlgRegKey(ZqText key, ZqText name, uint32_t& value);
bool WriteDlgRegKey(ZqText key, ZqText name, uint32_t value);

void GetProjectPathInRegistry(ZqString& folder); // where publishing starts; ends in "/"

namespace publish {

ZqString currentProfileRegPath(); // empty when there are no profiles

}
