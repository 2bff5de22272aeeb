#include "host/plot/FolioPackages.h"
#include "host/api/Paths.h"
#include "host/api/PlotConfig.h"
#include "host/metadata/ReactorMgr.h"
#include "host/plot/Configurations.h"
#include "host/plot/ErrorHandler.h"
#include "host/plot/PageMarkup.h"
#include "host/plot/Q2dFields.h"
#include "host/plot/Q2dStream.h"
#include "host/plot/Thumbnail.h"
#include "host/runtime/FailPoint.h"
#include "host/runtime/Terminal.h"
#include "qvx/package/writer/QVX6PackageWriter.h"
#include "qvx/package/writer/QVXXPackageWriter.h"
#include "qvxcore/Exception.h"

using namespace QVXCore;
using namespace QVXToolkit;

namespace host {

namespace {

// Writing a package takes long, so the user can cancel it. This is checked each time that contents are read.
void stopIfInterrupted()
{
    if (interrupted()) throw QVXIOException(u"Cancelled", "host::stopIfInterrupted", u"" __FILE__, __LINE__);
}

class SpoolStream : public SharedFileStream {
public:
    using SharedFileStream::SharedFileStream;
    std::uint64_t read(void* buffer, std::uint64_t bytes) override
    {
        stopIfInterrupted();
        return SharedFileStream::read(buffer, bytes);
    }
};

QVXSource sourceOf(const DisplayList& page)
{
    return {QVXString(page.drawing), QVXString(zqdbHostApplicationServices()->product().name), QVXString()};
}

// Creates the resource with the drawn page, and adds the fonts and images that it needs to the section.
std::unique_ptr<QVXGraphicResource> graphicsOf(
    const DisplayList& page, bool asPage, QVXFolioSection& section, Spool& spool)
{
    auto graphics = std::make_unique<QVXGraphicResource>(
        QVXString(page.name), roles::graphics2d, asPage ? mimes::fixedPage : mimes::q2d, QVXString());
    graphics->setObjectID(QVXUUID().next(true));
    const double unit = asPage ? pageUnit : q2d::unit;
    graphics->transform[0] = graphics->transform[5] = graphics->transform[10] = unit;
    graphics->extents[2] = page.width;
    graphics->extents[3] = page.height;
    if (!asPage) {
        const std::string stream = q2dStream(page, page.includesLayers);
        graphics->setInputStream(spool.keep(stream), stream.size());
        return graphics;
    }
    const PageMarkup markup = createPageMarkup(page, page.includesLayers);
    graphics->setInputStream(spool.keep(markup.text), markup.text.size());
    for (const PageMarkup::Part& part : markup.parts) {
        auto file = std::make_unique<QVXResource>(QVXString(), part.isFont ? roles::font : roles::rasterReference,
            QVXString(ZqString(part.mimeType).c_str()), QVXString());
        file->setPinnedName(part.name.c_str());
        file->setInputStream(spool.keep(part.bytes), part.bytes.size());
        section.addResource(std::move(file));
    }
    return graphics;
}

std::unique_ptr<QVXImageResource> previewOf(const DisplayList& page, Spool& spool)
{
    const std::string picture = thumbnail(page);
    auto preview = std::make_unique<QVXImageResource>(QVXString(), roles::thumbnail, mimes::png, QVXString());
    preview->extents[2] = page.width;
    preview->extents[3] = page.height;
    preview->colorDepth = 24;
    preview->setInputStream(spool.keep(picture), picture.size());
    return preview;
}

std::unique_ptr<QVXResource> publishList(const ZqString& path)
{
    CKqUiPathname name;
    name.Parse(path);
    auto list =
        std::make_unique<QVXResource>(QVXString(name.GetBasename()), publishListRole, mimes::publishList, QVXString());
    list->setInputStream(new LazyFileStream(QVXFile(QVXString(path))), 0);
    return list;
}

std::unique_ptr<QVXFolioGlobalSection> globalSection(const QVXSource& source, QVXGlobalSectionMetadata& metadata)
{
    auto section = std::make_unique<QVXFolioGlobalSection>(QVXUUID().next(false), QVXString(), nullptr);
    section->provideVersion(1.21f);
    section->setSource(source);
    for (auto& property : metadata.properties)
        section->addProperty(property.release(), true);
    for (auto& resource : metadata.resources)
        section->addResource(std::move(resource));
    section->provideBookmark(metadata.bookmarks.release());
    return section;
}

}

Spool::Spool()
{
    const ZqString path = zqTempFileName(u"sheets", u"tmp");
    out_.open(zqNativePath(path), std::ios::binary);
    file_ = std::make_shared<SharedFile>(QVXFile(QVXString(path)));
    std::error_code ignored;
    std::filesystem::remove(zqNativePath(path), ignored);
}

QVXInputStream* Spool::keep(const std::string& bytes)
{
    out_.write(bytes.data(), std::streamsize(bytes.size())).flush();
    if (!out_)
        throw QVXIOException(
            u"A sheet could not be written to the temporary folder", "host::Spool::keep", u"" __FILE__, __LINE__);
    const std::uint64_t begin = std::exchange(size_, size_ + bytes.size());
    return new SpoolStream(file_, begin, bytes.size());
}

void FolioPackages::CancelCheck::provide(QVXPackageWriter::UndeclaredResource::Receiver&) { stopIfInterrupted(); }

void FolioPackages::clear()
{
    sheets_.clear();
    packages.clear();
    spool_.reset();
}

ZqFolioPackages::Package& FolioPackages::addPackage(
    const QVXFile& file, const ZqString& password, const QVXSource& source)
{
    const QVXString key(password);
    auto package = std::make_unique<Package>();
    if (format == PackageFormat::qvx6)
        package->writer = std::make_unique<QVX6PackageWriter>(file, key);
    else
        package->writer = std::make_unique<QVXXPackageWriter>(file, key);
    package->writer->setUndeclaredResourceProvider(&cancelCheck_);
    package->source = source;
    return *packages.emplace_back(std::move(package));
}

void FolioPackages::setOrigin(const Package& package, std::shared_ptr<const CRepublishData> origin)
{
    if (origin) sheets_[&package].origin = std::move(origin);
}

bool FolioPackages::addSheet(Package& package, const DisplayList& page, const std::function<bool()>& isCancelled)
{
    if (!spool_) spool_ = std::make_unique<Spool>();
    QVXPaper paper;
    paper.show = true;
    paper.units = 0;
    paper.width = page.width;
    paper.height = page.height;
    auto section = std::make_unique<QVXFolioSection>(QVXString(page.name), QVXString(), 0, sourceOf(page), &paper);

    QVXGraphicResource* const sheet =
        section->addResource(graphicsOf(page, format == PackageFormat::qvxx, *section, *spool_));

    if (isCancelled()) return false;
    section->addResource(previewOf(page, *spool_), sheet);

    if (isCancelled()) return false;
    for (const ZqQXRProperty& property : reactorMgr().currentSheetInfo().pageProperties)
        section->addProperty(reactorMgr().makeProperty(property).release(), true);
    sheets_[&package].nodes.add(*package.writer, *section, *sheet, page, reactorMgr().collected(), *spool_);

    package.section = section.get();
    package.writer->addSection(section.release());
    return true;
}

void FolioPackages::write(const ZqHostProduct& creator, std::span<QVXGlobalSectionMetadata> metadata)
{
    const NewInterrupts newInterrupts; // an earlier Ctrl-C only stopped further sheets; the finished ones are written
    for (auto& [package, sheets] : sheets_)
        sheets.nodes = {}; // not needed after the last sheet, and the writers need the memory
    std::exception_ptr failure;
    for (std::size_t i = 0; i < packages.size(); ++i) {
        try {
            if (packages[i]->section) write(*packages[i], creator, i < metadata.size() ? &metadata[i] : nullptr);
        } catch (const QVXException&) {
            if (!failure) failure = std::current_exception();
        }
        *packages[i] = {}; // closes its files, so that the next package can be written
    }
    if (failure) std::rethrow_exception(failure);
}

void FolioPackages::write(Package& package, const ZqHostProduct& creator, QVXGlobalSectionMetadata* metadata)
{
    constexpr int level = 6; // of compression; higher levels take much longer and save little
    if (shouldFail("writePackage"))
        throw QVXIOException(u"The package cannot be written", "host::FolioPackages::write", u"" __FILE__, __LINE__);
    QVXGlobalSectionMetadata republished;
    const auto& origin = sheets_[&package].origin;
    if (origin && !origin->listPath.empty()) {
        if (!metadata) metadata = &republished;
        metadata->resources.push_back(publishList(origin->listPath));
    }
    if (metadata) package.writer->addGlobalSection(globalSection(package.source, *metadata).release());
    const QVXString company(creator.company), version(creator.version);
    package.writer->write(company, QVXString(creator.name), version, company, version, level);
}

namespace {

class PackageSink : public PageSink {
public:
    PackageSink(
        std::shared_ptr<FolioPackages> packages, const std::string& path, const ZqPlPlotConfig& config, bool publishing)
        : packages_(std::move(packages)),
          file_(QVXString(path.c_str())),
          config_(config),
          publishing_(publishing)
    {
    }

    bool addPage(const DisplayList& page) override
    {
        return runAndReport([&] {
            if (shouldStop()) return false;
            if (!package_) begin(page);
            return packages_->addSheet(*package_, page, [this] { return shouldStop(); });
        });
    }

    bool finish() override
    {
        if (publishing_) return true;
        return runAndReport([&] {
            stopIfInterrupted(); // unlike for other files, it is not too late, because writing a package takes long
            packages_->write(zqdbHostApplicationServices()->product(), {});
            return true;
        });
    }

private:
    // Creates or finds the package. Called with the first page, because the configuration can lose the password of the
    // job as soon as this page is plotted.
    void begin(const DisplayList& page)
    {
        const bool joins = packages_->isMultiSheet && !packages_->packages.empty();
        const ZqString own = optionOf(config_, u"Password", ZqString());
        const ZqString& password = own.empty() ? packages_->password : own;
        package_ = joins ? packages_->packages.front().get() : &packages_->addPackage(file_, password, sourceOf(page));
        packages_->setOrigin(*package_, std::dynamic_pointer_cast<const CRepublishData>(page.origin));
    }

    template<class Do> bool runAndReport(Do step) const
    {
        try {
            return step();
        } catch (const QVXException& error) {
            if (!interrupted()) reportPlotFileError(ZqString(file_.name().view()) + u": " + error.explanation());
            return false;
        }
    }

    const std::shared_ptr<FolioPackages> packages_;
    const QVXFile file_;
    const ZqPlPlotConfig& config_;
    const bool publishing_;
    ZqFolioPackages::Package* package_ = nullptr;
};

}

std::unique_ptr<PageSink> newPackageSink(const ZqPlPlotConfig& config, const std::string& path, bool publishing)
{
    const auto object = optionOf(config, ZqFolioPackages::option, std::shared_ptr<ZqPlSharedObject>());
    auto packages = std::dynamic_pointer_cast<FolioPackages>(object);
    if (!packages) return nullptr;
    if (!publishing) packages = std::make_shared<FolioPackages>(packages->format);
    return std::make_unique<PackageSink>(std::move(packages), path, config, publishing);
}

}
