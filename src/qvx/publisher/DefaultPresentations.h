// The presentations that a published model gets: a list of its views, which contains only the home view, and a tree of
// its objects.
#pragma once

#include "qvxcore/String.h"

#include <unordered_set>
#include <vector>

namespace QVXToolkit {

class QVXInstance;
class QVXModel;

// Does nothing for a model without a home view, unless it already has presentations.
void addViewsPresentation(QVXModel& model, const QVXCore::QVXString& label);

// Each instance becomes a child of its closest ancestor that precedes it in the list.
void addNavigationPresentation(QVXModel& model, const QVXCore::QVXString& label,
    const std::vector<QVXInstance*>& instances, const std::unordered_set<const QVXInstance*>& excluded);

}
