// Creates the 3D publisher for each job that makes packages or PDF files, and announces it to the metadata service.
#pragma once

namespace publish {

void register3dPublishReactor(); // call this while the module loads, after registerMetadataReactors()

}
