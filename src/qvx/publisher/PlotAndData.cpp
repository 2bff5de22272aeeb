#include "qvx/publisher/PlotAndData.h"

#include "qvx/package/SectionKinds.h"
#include "qvx/publisher/Publisher.h"

using namespace QVXCore;

namespace QVXToolkit {

QVXPlot::QVXPlot(const QVXString& title, Graphics graphics)
    : QVXEquippedSection(QVXFolioSection::sectionType, title, {}, {}, {}, {}),
      graphics_(std::move(graphics))
{
}

const QVXString& QVXPlot::getMIMEType()
{
    static const InternedText type = mimes::q2d;
    return type;
}

QVXData::QVXData(const QVXString& title) : QVXEquippedSection(QVXDataSection::sectionType, title, {}, {}, {}, {}) {}

const QVXString& QVXData::getMIMEType()
{
    static const QVXString none;
    return none;
}

}
