// Image files on their way into a model.
#pragma once

#include "host/api/Types.h"
#include "qvx/publisher/Model.h"

namespace publish {

// Adds the image to the model, by that name. False: it can't be shown. The file must stay until the package is written.
bool publishTexture(QVXToolkit::QVXModel& model, const ZqString& file, const std::string& name);

}
