#include "export3d/PackageOutput.h"
#include "export3d/EntityRecord.h"
#include "host/api/Document.h"
#include "host/api/Editor.h"
#include "qvx/publisher/PackagePublishers.h"

using namespace QVXToolkit;

namespace publish {
namespace {

// Compares the part after the last dot, or the whole path if there is no dot.
bool isQvxx(ZqText path)
{
    const size_t dot = path.rfind(u'.');
    return dot != 0 && zqStricmp(path.substr(dot + 1), u"QVXx") == 0;
}

std::unique_ptr<QVXPackagePublisher> publisherFor(const ZqString& path)
{
    const QVXCore::QVXFile file(path.c_str());
    if (!isQvxx(path)) return std::make_unique<QVX6PackagePublisher>(file, u"", u"", u"", u"", u"", u"");
    auto publisher = std::make_unique<QVXXPackagePublisher>(file, u"", u"", u"", u"", u"", u"");
    addProxyPage(publisher->getPackageWriter());
    return publisher;
}

int unitsOf(const ZqDbDatabase& drawing)
{
    enum { millimetres, centimetres, metres, inches, feet };
    switch (drawing.insunits) {
    case zqFeet:
        return feet;
    case zqMillimetres:
        return millimetres;
    case zqCentimetres:
        return centimetres;
    case zqMetres:
        return metres;
    default:
        return inches;
    }
}

// The view in model coordinates. Unlike modelAxes(), cameras are rotated by exactly 90 degrees.
Q3DCamera cameraOf(ZqGsView view, bool isPerspective)
{
    const ZqGeMatrix3d toModel = ZqGeMatrix3d().setToRotation(-std::numbers::pi / 2, {1, 0, 0});
    const ZqGePoint3d position = view.position.transformBy(toModel), target = view.target.transformBy(toModel);
    const ZqGeVector3d up = view.up.transformBy(toModel);
    return {{float(position.x), float(position.y), float(position.z)},
        {float(target.x), float(target.y), float(target.z)}, {float(up.x), float(up.y), float(up.z)},
        float(view.fieldWidth), float(view.fieldHeight), isPerspective};
}

struct Stopped {};

// Cancels the export by throwing Stopped. The package writer calls provide() when all other resources are written and
// the file is about to be replaced, which is the last chance to cancel.
class CancellationCheck : public QVXPackageWriter::UndeclaredResource::Provider {
public:
    explicit CancellationCheck(const std::function<bool()>& mayContinue) : mayContinue_(mayContinue) {}

    void throwIfStopped() const
    {
        if (!mayContinue_()) throw Stopped();
    }
    void provide(QVXPackageWriter::UndeclaredResource::Receiver&) override { throwIfStopped(); }

private:
    const std::function<bool()>& mayContinue_;
};

// Checks for cancellation during each read, since it takes long to compress a large model.
class CancellableStream : public QVXCore::QVXInputStream {
public:
    CancellableStream(QVXInputStream* source, const CancellationCheck& check) : source_(source), check_(check) {}

    std::uint64_t available() override { return source_->available(); }
    std::uint64_t read(void* buffer, std::uint64_t bytes) override
    {
        check_.throwIfStopped();
        return source_->read(buffer, bytes);
    }
    std::int64_t seek(int origin, std::int64_t offset) override { return source_->seek(origin, offset); }

private:
    const std::unique_ptr<QVXInputStream> source_;
    const CancellationCheck& check_;
};

}

void addProxyPage(QVXPackageWriter& writer)
{
    auto* const xps = dynamic_cast<QVXXPackageWriter*>(&writer);
    const ZqString page = zqdbHostApplicationServices()->supportFolder() + u"ProxyPages/ProxyPage.xps";
    try {
        if (xps) xps->addProxyPage(page.c_str());
    } catch (const QVXCore::QVXException&) {
        // The page is optional: only viewers without 3D support need it.
    }
}

PackageOutput::PackageOutput(
    const ZqString& path, const ZqString& title, const ZqDbDatabase& drawing, const Zq3dQvxInitialView& view)
    : publisher_(publisherFor(path)),
      model_(std::make_unique<QVXModel>(title.c_str(), u"", u"", u"", u""))
{
    model_->open(publisher_->getContent(), unitsOf(drawing), 0);
    model_->setEdgeColor(0.1f, 0.9f, 0.9f);
    model_->setShowCompass(1);
    if (const auto home = zqdbOpen<ZqDbViewport>(drawing.homeView))
        model_->createView(u"Home", cameraOf(home->view(), home->view().isPerspective));

    // The camera and the bounding cube must be set before the first segment is written.
    ZqValue perspective;
    const bool isPerspective =
        zqedGetVar(u"PERSPECTIVE", perspective) == zqNormal && perspective == ZqValue(int16_t(1));
    model_->createView(cameraOf(view.camera, isPerspective));
    const ZqGeMatrix3d toModel = modelAxes();
    const ZqGePoint3d min = ZqGePoint3d(view.min).transformBy(toModel),
                      max = ZqGePoint3d(view.max).transformBy(toModel);
    model_->setBoundingCube(float(min.x), float(min.y), float(min.z), float(max.x), float(max.y), float(max.z));
}

PackageOutput::~PackageOutput() = default;

bool PackageOutput::finish(const std::function<bool()>& mayContinue, bool isTemporary)
{
    if (isTemporary) publisher_->compressionLevel = 1; // 0 is no faster, and could fill the disk
    model_->close();
    if (!mayContinue()) return false;
    model_->publish(*publisher_);
    CancellationCheck check(mayContinue);
    QVXGraphicResource& graphics = *publisher_->getGraphicsResource();
    const std::uint64_t size = graphics.size();
    graphics.setInputStream(new CancellableStream(graphics.getInputStream(), check), size);
    publisher_->getPackageWriter().setUndeclaredResourceProvider(&check);
    try {
        publisher_->publish();
    } catch (const Stopped&) {
        return false;
    }
    return true;
}

}
