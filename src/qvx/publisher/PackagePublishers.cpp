#include "qvx/publisher/PackagePublishers.h"

#include "qvx/publisher/PlotAndData.h"
#include "qvx/qvxx/Constants.h"
#include "qvxcore/Throw.h"

#include <algorithm>

using namespace QVXCore;

namespace QVXToolkit {

QVX6PackagePublisher::QVX6PackagePublisher(const QVXFile& file, const QVXString& password,
    const QVXString& sourceProductVendor, const QVXString& sourceProductName, const QVXString& sourceProductVersion,
    const QVXString& qvxProductVendor, const QVXString& qvxProductVersion)
    : QVXPackagePublisher(
          sourceProductVendor, sourceProductName, sourceProductVersion, qvxProductVendor, qvxProductVersion),
      writer_(file, password)
{
}

QVXXPackagePublisher::QVXXPackagePublisher(const QVXFile& file, const QVXString& password,
    const QVXString& sourceProductVendor, const QVXString& sourceProductName, const QVXString& sourceProductVersion,
    const QVXString& qvxProductVendor, const QVXString& qvxProductVersion)
    : QVXPackagePublisher(
          sourceProductVendor, sourceProductName, sourceProductVersion, qvxProductVendor, qvxProductVersion),
      writer_(file, password)
{
}

void QVXXPackagePublisher::finishPlot(QVXGraphicResource& graphics, QVXSection& section)
{
    static constexpr std::u16string_view supporting[] = {roles::graphics2dExtension, roles::graphics2dDictionary,
        roles::observationMesh, roles::geographicCoordinateSystem, roles::rasterReference, roles::font};
    for (QVXResource* const resource : section.resourcesByRole())
        if (std::ranges::find(supporting, resource->role().view()) != std::end(supporting))
            graphics.addRelationship(new QVXResourceRelationship(resource, QVXXXML::lookup(resource->role())));
}

void QVXXPackagePublisher::addProxyGraphicsSection(QVXPlot* plot, unsigned mode, bool first)
{
    if (!plot) QVX_THROW(QVXInvalidArgumentException, u"No section provided");
    std::unique_ptr<QVXSection> section = makePlotSection(*plot);
    keepName(*plot, *section);
    plot->visitFonts(*this);
    const QVXGraphicResource* const graphics = fillPlotSection(*plot, *section);
    addImages(*plot, *section, graphics); // a second time, as in all existing packages
    constexpr unsigned last = unsigned(Proxy::withSheetsLackingPages);
    writer_.addProxyGraphicsSection(section.release(), mode <= last ? mode : unsigned(Proxy::always), first);
}

}
