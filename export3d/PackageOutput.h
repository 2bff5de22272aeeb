// Writes a package file with one model in it. The file is created or replaced only when finish() succeeds.
#pragma once

#include "host/api/Views.h"
#include "qvx/publisher/Model.h"
#include "qvx/publisher/PackagePublisher.h"

#include <functional>
#include <memory>

namespace publish {

// The view in which the model is opened, and the extents of the drawing or of the picked objects.
struct Zq3dQvxInitialView {
    ZqGsView camera{{}, {}, {}}; // an empty view
    ZqGePoint3d min, max;
};

// Adds a page for viewers that can't show 3D models. Only QVXx packages can have one; others are left unchanged.
void addProxyPage(QVXToolkit::QVXPackageWriter& writer);

class PackageOutput {
public:
    // The extension of the path selects the package format. Like finish(), this passes on exceptions of the toolkit.
    PackageOutput(
        const ZqString& path, const ZqString& title, const ZqDbDatabase& drawing, const Zq3dQvxInitialView& view);
    ~PackageOutput();

    QVXToolkit::QVXModel& model() { return *model_; }

    // Writes the file. Calls mayContinue() regularly; once that returns false, finish() returns false and writes no
    // file. A temporary package is compressed less, but faster.
    bool finish(const std::function<bool()>& mayContinue, bool isTemporary = false);

private:
    std::unique_ptr<QVXToolkit::QVXPackagePublisher> publisher_;
    std::unique_ptr<QVXToolkit::QVXModel> model_; // must be destroyed before the publisher, whose library it uses
};

}
