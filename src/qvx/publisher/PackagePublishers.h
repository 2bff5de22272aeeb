// The publishers for the two package formats. Create one for a file, publish models and sheets into it, then call its
// own publish(), which writes the file. The file appears only when it is complete.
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

    // XPS viewers show proxies for content that has no pages: either a plotted sheet, or all pages of an XPS file.
    // `mode` is a value of Proxy, which says when the sheet is written; invalid values count as Proxy::always.
    virtual void addProxyGraphicsSection(QVXPlot* plot, unsigned mode, bool first);
    virtual void addProxyPage(const QVXCore::QVXString& path) { writer_.addProxyPage(path); }

private:
    const char16_t* plotType() const override { return mimes::fixedPage; }
    void finishPlot(QVXGraphicResource& graphics, QVXSection& section) override;

    QVXXPackageWriter writer_;
};

}
