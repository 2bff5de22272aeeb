// Textures of models.
#pragma once

#include "host/api/Types.h"
#include "qvx/publisher/Model.h"

namespace publish {

// Adds an image file to the model under the given name. Returns false if it can't be used. The file must not be deleted
// before the package is written.
bool publishTexture(QVXToolkit::QVXModel& model, const ZqString& file, const std::string& name);

}
