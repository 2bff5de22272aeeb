// Makes the publisher of models for each job that can take them, and lets the metadata service know it.
#pragma once

namespace publish {

void register3dPublishReactor(); // while the module loads, after the metadata reactors

}
