// This module's own additions to the metadata of sheets and entities.
#pragma once

#include "host/api/Metadata.h"

// Reads the properties of blocks from now on; null: nobody does. It has to outlive its use here.
void setPublishMgdServicesHost(IPublishMgdServicesHost* host);

namespace publish {

// While the module loads, when the managers are there.
void registerMetadataReactors();

ZqQXRReactorMgr* folioReactorMgr(); // of the metadata service; null without the service

}
