// Properties that tell viewers of a model besides its stream: light, edges, compass, and from where it is seen.
#pragma once

#include "qvx/package/PropertyContainer.h"
#include "qvx/publisher/Model.h"

namespace QVXToolkit {

void addViewProperties(const QVXModel& model, QVXPropertyContainer& to);

}
