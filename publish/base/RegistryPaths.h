// The registry keys of the publish dialogs, and functions to read and write the settings below them.
#pragma once

#include "host/api/Registry.h"

ZqString GetDialogRegPath(ZqText dialog); // below the current profile
ZqString GetZqPublishRegPath();
ZqString GetZqAutoPublishRegPath();
ZqString GetZqQuickPublishRegPath();
ZqString GetZqPublishSaveAsRegPath();
ZqString Get3dQvxRegPath();
ZqString Get3dQvxOptionsRegPath();

// The Read functions return false and leave `value` unchanged if there is no such value or it has another type. With an
// empty name, the Write functions only create the key.
bool ReadZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, uint32_t& value);
bool ReadZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, ZqString& value);
bool WriteZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, uint32_t value);
bool WriteZqPublishDlgRegKey(ZqRegRoot root, ZqText key, ZqText name, ZqText value);

// The same for numbers in the current user's registry.
bool ReadDlgRegKey(ZqText key, ZqText name, uint32_t& value);
bool WriteDlgRegKey(ZqText key, ZqText name, uint32_t value);

void GetProjectPathInRegistry(ZqString& folder); // the default output folder; ends in "/"

namespace publish {

ZqString currentProfileRegPath(); // empty when there are no profiles

}
