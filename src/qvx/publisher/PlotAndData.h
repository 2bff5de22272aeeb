// Sections that can be published besides models: a plotted sheet, and data without graphics.
#pragma once

#include "qvx/package/Elements.h"
#include "qvx/publisher/Publishable.h"

#include <functional>

namespace QVXToolkit {

// A plotted sheet. Its graphics are a 2D stream for QVX6 packages, and page markup for QVXx packages.
class QVXPlot : public QVXEquippedSection {
public:
    // Returns a new stream on each call, which the caller owns, or null if there are no graphics.
    using Graphics = std::function<QVXCore::QVXInputStream*()>;

    explicit QVXPlot(const QVXCore::QVXString& title, Graphics graphics = {});

    const QVXCore::QVXString& getMIMEType() override;
    QVXCore::QVXInputStream* getInputStream() override { return graphics_ ? graphics_() : nullptr; }
    double getVersion() override { return 1.21f; }

    QVXPaper paper;
    double transform[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    std::optional<std::array<double, 4>> extents, clip;

private:
    Graphics graphics_;
};

// A section that has only properties and resources.
class QVXData : public QVXEquippedSection {
public:
    explicit QVXData(const QVXCore::QVXString& title);

    const QVXCore::QVXString& getMIMEType() override;
    QVXCore::QVXInputStream* getInputStream() override { return nullptr; }
    double getVersion() override { return 1; }
};

}
