// The presentations that every published model gets: its views to choose from, and a tree of its objects.
#pragma once

#include "qvxcore/String.h"

#include <unordered_set>
#include <vector>

namespace QVXToolkit {

class QVXInstance;
class QVXModel;

// Nothing for a model without views, unless it brings presentations along.
void addViewsPresentation(QVXModel& model, const QVXCore::QVXString& label);

// Each instance stands below the nearest object around it that came before.
void addNavigationPresentation(QVXModel& model, const QVXCore::QVXString& label,
    const std::vector<QVXInstance*>& instances, const std::unordered_set<const QVXInstance*>& excluded);

}
