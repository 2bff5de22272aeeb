#include "host/api/Paths.h"
#include "host/drawing/Contents.h"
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

// Texts that follow something else are no changes that anybody would want to save, so dbmod stays as it is.
ZqStatus ZqDbDatabase::evaluateFields(int occasion, ZqDbObjectId onlyLayout)
{
    if (!(fieldEval & occasion)) return zqOk;
    Values values{{u"date", today()}};
    if (!fileName.empty()) {
        CKqUiPathname path;
        path.Parse(fileName);
        values[u"file"] = path.GetBasename();
        values[u"path"] = fileName;
    }
    for (const ZqDbObjectId id : contents_->tables[Contents::blocks])
        evaluate(contents_->get<ZqDbBlockTableRecord>(id).entities, values);
    for (const auto& [name, id] : contents_->get<ZqDbDictionary>(layoutDictionary).entries) {
        const bool isWanted = onlyLayout == ZqDbObjectId() || id == onlyLayout;
        const auto layout = isWanted ? zqdbOpen<ZqDbLayout>(id) : nullptr;
        if (!layout) continue;
        values[u"layout"] = layout->layoutName;
        evaluate(contents_->get<ZqDbBlockTableRecord>(layout->blockTableRecordId).entities, values);
    }
    return zqOk;
}
