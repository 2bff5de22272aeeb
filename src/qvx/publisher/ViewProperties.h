// Adds the hidden properties that viewers need beside the stream of a model: lighting, edges, compass and camera.
#pragma once

#include "qvx/package/PropertyContainer.h"
#include "qvx/publisher/Model.h"

namespace QVXToolkit {

void addViewProperties(const QVXModel& model, QVXPropertyContainer& to);

}
