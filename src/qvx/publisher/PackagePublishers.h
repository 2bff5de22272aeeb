// The publishers for the two forms of packages. Construct one with the file, publish models and sheets into it, then
// call its own publish: the file appears when it is whole.
#pragma once

#include "qvx/package/writer/QVX6PackageWriter.h"
#include "qvx/package/writer/QVXXPackageWriter.h"
#include "qvx/publisher/PackagePublisher.h"

namespace QVXToolkit {

class QVX6PackagePublisher : public QVXPackagePublisher {
public:
    QVX6PackagePublisher(const QVXCore::QVXFile& file, const QVXCore::QVXString& password,
        const QVXCore::QVXString& sourceProductVendor, const QVXCore::QVXString& sourceProductName,
        const QVXCore::QVXString& sourceProductVersion, const QVXCore::QVXString& qvxProductVendor,
        const QVXCore::QVXString& qvxProductVersion);

    QVX6PackageWriter& getPackageWriter() override { return writer_; }

private:
    const char16_t* plotType() const override { return mimes::q2d; }

    QVX6PackageWriter writer_;
};

class QVXXPackagePublisher : public QVXPackagePublisher {
public:
    QVXXPackagePublisher(const QVXCore::QVXFile& file, const QVXCore::QVXString& password,
        const QVXCore::QVXString& sourceProductVendor, const QVXCore::QVXString& sourceProductName,
        const QVXCore::QVXString& sourceProductVersion, const QVXCore::QVXString& qvxProductVendor,
        const QVXCore::QVXString& qvxProductVersion);

    QVXXPackageWriter& getPackageWriter() override { return writer_; }

    // Shown by XPS viewers in place of what has no page: a sheet, or all pages of an XPS file. The mode is one of Proxy;
    // another one counts as `always`.
    virtual void addProxyGraphicsSection(QVXPlot* plot, unsigned mode, bool first);
    virtual void addProxyPage(const QVXCore::QVXString& path) { writer_.addProxyPage(path); }

private:
    const char16_t* plotType() const override { return mimes::fixedPage; }
    void finishPlot(QVXGraphicResource& graphics, QVXSection& section) override;

    QVXXPackageWriter writer_;
};

}
