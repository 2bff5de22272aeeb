// The public header of the publishing module; include it to publish from another module. The namespace `publish` is
// internal except for publish::Job, and most of its functions are not exported. The services that a module can provide
// to publishing are declared in host/api/PublishServices.h.
#pragma once

#include "export3d/App.h"
#include "publish/base/Files.h"
#include "publish/base/RegistryPaths.h"
#include "publish/commands/AutoPublish.h"
#include "publish/commands/Execute.h"
#include "publish/commands/Exports.h"
#include "publish/commands/Inputs.h"
#include "publish/commands/OpenDialogs.h"
#include "publish/job/Collation.h"
#include "publish/job/JobPlotter.h"
#include "publish/list/DirtyKrtHelper.h"
#include "publish/list/FolioNames.h"
#include "publish/list/LayoutEntries.h"
#include "publish/options/MRUList.h"
#include "publish/options/Options.h"
#include "publish/options/PageSetupOverrideManager.h"
#include "publish/options/Precisions.h"
#include "publish/options/QvxFormat.h"
#include "publish/reactors/Metadata.h"
#include "publish/reactors/ReactorManager.h"
#include "publish/services/BackgroundPlot.h"
#include "publish/services/Dialogs.h"
#include "publish/services/PlotStamp.h"
