#include "host/api/Paths.h"
#include "host/drawing/Contents.h"
#include "host/drawing/Links.h"
#include "qvxcore/Utf.h"

#include <ctime>
#include <map>

namespace {

ZqString today()
{
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char text[32];
    std::strftime(text, sizeof text, "%Y-%m-%d", &local);
    return QVXCore::toUtf16(text);
}

using Values = std::map<ZqString, ZqString>;

void evaluate(const ZqArray<ZqDbObjectId>& entities, const Values& values)
{
    for (const ZqDbObjectId id : entities) {
        const auto entity = zqdbOpen<ZqDbEntity>(id);
        if (const auto insert = zqrxCast<ZqDbBlockReference>(entity.get())) evaluate(insert->attributes, values);
        if (const auto text = zqrxCast<ZqDbText>(entity.get()))
            if (const auto value = values.find(text->field); value != values.end()) text->text = value->second;
    }
}

}

// Updated fields don't count as unsaved changes, so dbmod stays as it is.
ZqStatus ZqDbDatabase::evaluateFields(int occasion, ZqDbObjectId layout)
{
    if (!(fieldEval & occasion)) return zqOk;
    Values values{{u"date", today()}};
    if (const ZqString& name = host::originalFileOf(*this); !name.empty()) {
        CKqUiPathname path;
        path.Parse(name);
        values[u"file"] = path.GetBasename();
        values[u"path"] = name;
    }

    // In blocks and linked drawings, "layout" is the name of the sheet that shows them.
    if (const auto shown = zqdbOpen<ZqDbLayout>(layout.isNull() ? currentLayout : layout))
        values[u"layout"] = shown->layoutName;
    for (const ZqDbObjectId id : contents_->tables[Contents::blocks])
        evaluate(contents_->get<ZqDbBlockTableRecord>(id).entities, values);
    for (const ZqDbObjectId link : zqdbGetHostKrtXrefGraph(this))
        evaluate(zqdbOpen<ZqDbBlockTableRecord>(link)->externalDatabase->contents().fieldTexts, values);

    for (const auto& [name, id] : contents_->get<ZqDbDictionary>(layoutDictionary).entries) {
        const auto known = zqdbOpen<ZqDbLayout>(id);
        if (!known || !(layout.isNull() || layout == id || known->modelType)) continue; // sheets show model space, too
        values[u"layout"] = known->layoutName;
        evaluate(contents_->get<ZqDbBlockTableRecord>(known->blockTableRecordId).entities, values);
    }
    return zqOk;
}
