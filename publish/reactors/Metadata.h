// The metadata of sheets and entities that this module adds itself.
#pragma once

#include "host/api/Metadata.h"

// Sets the object that reads the properties of blocks, or removes it (null). The caller owns it, and must remove it
// before deleting it.
void setPublishMgdServicesHost(IPublishMgdServicesHost* host);

namespace publish {

// Call this when the module is loaded, after the reactor managers have been created.
void registerMetadataReactors();

ZqQXRReactorMgr* folioReactorMgr(); // of the metadata service; null without the service

}
