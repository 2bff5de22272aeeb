#include "export3d/ClassNames.h"
#include "export3d/ObjectStream.h"
#include "host/api/Entities.h"
#include "publish/base/Texts.h"
#include "qvxcore/String.h"

#include <unordered_map>

namespace {

// In the order of their display names in the text library, which start at zqMsg::firstEntityClass.
constexpr ZqText named[] = {
    u"ZqDbEntity",
    u"ZqDbCurve",
    u"ZqDb3dSolid",
    u"ZqDbBlockReference",
    u"ZqDbMInsertBlock",
    u"ZqDb2dPolyline",
    u"ZqDb3dPolyline",
    u"ZqDbArc",
    u"ZqDbCircle",
    u"ZqDbEllipse",
    u"ZqDbLeader",
    u"ZqDbLine",
    u"ZqDbPolyline",
    u"ZqDbRay",
    u"ZqDbSpline",
    u"ZqDbXline",
    u"ZqDbDimension",
    u"ZqDb2LineAngularDimension",
    u"ZqDb3PointAngularDimension",
    u"ZqDbAlignedDimension",
    u"ZqDbDiametricDimension",
    u"ZqDbOrdinateDimension",
    u"ZqDbRadialDimension",
    u"ZqDbRotatedDimension",
    u"ZqDbFace",
    u"ZqDbFcf",
    u"ZqDbFrame",
    u"ZqDbOleFrame",
    u"ZqDbHatch",
    u"ZqDbImage",
    u"ZqDbMline",
    u"ZqDbMText",
    u"ZqDbPoint",
    u"ZqDbPolyFaceMesh",
    u"ZqDbPolygonMesh",
    u"ZqDbProxyEntity",
    u"ZqDbRegion",
    u"ZqDbShape",
    u"ZqDbSolid",
    u"ZqDbText",
    u"ZqDbAttribute",
    u"ZqDbAttributeDefinition",
    u"ZqDbTrace",
    u"ZqDbViewport",
    u"ZqDbTable",
    u"ZqDbArcDimension",
};

using TextIds = std::unordered_map<ZqText, unsigned>;

TextIds textIds()
{
    TextIds ids{{u"ZqDbLoftedSurface", zqMsg::loftedSurface}, {u"ZqDbRevolvedSurface", zqMsg::revolvedSurface},
        {u"ZqDbHelix", zqMsg::helix}, {u"ZqDbPlaneSurface", zqMsg::planeSurface}};
    for (unsigned id = zqMsg::firstEntityClass; const ZqText name : named)
        ids[name] = id++;
    return ids;
}

}

ZqString Zq3dPublishUtils::getClassDisplayName(const ZqRxClass* entityClass)
{
    if (!entityClass) return u"NULL";
    static const TextIds ids = textIds();
    const auto found = ids.find(entityClass->name);
    return found == ids.end() ? entityClass->name : publish::text(found->second);
}

bool Zq3dPublishUtils::getSymbolName(ZqDbObjectId record, ZqString& name)
{
    name.clear();
    const auto open = zqdbOpen<ZqDbSymbolTableRecord>(record);
    if (!open) return false;
    name = open->name;
    return true;
}

ZqStatus Zq3dPublishUtils::getDependentSymbolName(const ZqDbSymbolTableRecord& record, ZqString& name)
{
    const ZqString& whole = record.name;
    const size_t bar = whole.rfind(u'|');
    if (whole == u"*CVAN_SYSTEM_LIGHTS") // has this name in linked drawings, too
        name = whole;
    else if (bar == whole.npos || bar == 0 || bar + 1 == whole.size())
        return zqNotApplicable;
    else
        name = whole.substr(bar + 1);
    return zqOk;
}

std::string Zq3dPublishUtils::encodeBase64Name(const ZqString& text)
{
    using QVXCore::QVXString;
    char* bytes = nullptr;
    const size_t count = QVXString(text).getUTF8(&bytes);
    const std::unique_ptr<char[]> owned(bytes);
    std::string encoded(QVXString::EncodeBase64(bytes, count, nullptr, 0, false), '\0');
    QVXString::EncodeBase64(bytes, count, encoded.data(), encoded.size(), false);
    return encoded;
}

void Zq3dQvxPropertiesPublisherImp::publish(ZqDbObjectId object, Zq3dQvxPropsSink& sink)
{
    if (const auto entity = zqdbOpen<ZqDbEntity>(object))
        sink.addProperty(publish::text(zqMsg::generalCategory), publish::text(zqMsg::typeProperty),
            Zq3dPublishUtils::getClassDisplayName(entity->isA()));
}
