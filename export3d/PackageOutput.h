// One package file with one model in it, from opening to the finished file. Until then there is none, and an older one
// stays.
#pragma once

#include "host/api/Views.h"
#include "qvx/publisher/Model.h"
#include "qvx/publisher/PackagePublisher.h"

#include <functional>
#include <memory>

namespace publish {

// How the drawing is seen first, and its extents.
struct Zq3dQvxInitialView {
    ZqGsView camera{{}, {}, {}}; // sees nothing
    ZqGePoint3d min, max;
};

// Gives a package a page that says what it holds, for viewers that show no models.
void addProxyPage(QVXToolkit::QVXPackageWriter& writer);

class PackageOutput {
public:
    // The form follows the file's extension. This and finish throw what the toolkit does.
    PackageOutput(
        const ZqString& path, const ZqString& title, const ZqDbDatabase& drawing, const Zq3dQvxInitialView& view);
    ~PackageOutput();

    QVXToolkit::QVXModel& model() { return *model_; }

    // Before that, when it fails and when it is stopped, there is no new file. Large models take a while, so it asks
    // between its steps whether to go on; false if not. A temporary package is soon read again, so it is packed fast.
    bool finish(const std::function<bool()>& goesOn, bool isTemporary = false);

private:
    std::unique_ptr<QVXToolkit::QVXPackagePublisher> publisher_;
    std::unique_ptr<QVXToolkit::QVXModel> model_; // before the publisher, whose library it uses
};

}
