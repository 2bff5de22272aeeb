#include "host/editor/Variables.h"
#include "host/api/Document.h"
#include "host/api/Registry.h"
#include "host/api/Views.h"
#include "host/drawing/Fields.h"
#include "host/editor/Commands.h"
#include "host/editor/Terminal.h"
#include "host/runtime/Text.h"
#include "host/runtime/The.h"
#include "qvxcore/Utf.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <utility>

namespace {

const ZqString profilesKey = u"Software\\zqhost\\Profiles";

using Found = std::optional<ZqValue>;

Found profile()
{
    const auto name = zqRegRead(ZqCurrentUser, profilesKey, u"");
    const auto* text = name ? std::get_if<ZqString>(&*name) : nullptr;
    return text ? Found(*text) : Found();
}

Found loginName()
{
    const passwd* user = getpwuid(getuid());
    return user ? Found(QVXCore::toUtf16(user->pw_name)) : Found();
}

Found commandActive()
{
    if (!host::commands().isRunning()) return int16_t(0);
    return int16_t(host::terminal().isInteractive() ? 1 : 5);
}

ZqDbDatabase* drawing() { return zqdbHostApplicationServices()->workingDatabase(); }

Found modelIsCurrent()
{
    if (!drawing()) return {};
    const auto layout = zqdbOpen<ZqDbLayout>(drawing()->currentLayout);
    return int16_t(layout && layout->modelType);
}

Found unsavedChanges() { return drawing() ? Found(int16_t(zqdbGetDbmod(drawing()))) : Found(); }

template<auto value> Found ofView()
{
    ZqValue number;
    if (zqedGetVar(u"CVPORT", number) != zqNormal) return {};
    const auto view = zqgsGetGsView(std::get<int16_t>(number));
    if (!view) return {};
    const auto found = (*view).*value;
    if constexpr (std::is_same_v<decltype(found), const bool>)
        return Found(int16_t(found));
    else
        return Found(found);
}

// Its value lasts until the host ends, unless it is kept elsewhere or found out whenever it is read.
struct Variable {
    ZqText name;
    ZqValue start = int16_t(0);
    bool inProfile = false;
    const host::DrawingVariable* inDrawing = nullptr;
    Found (*find)() = nullptr;
};

const ZqArray<Variable> variables = [] {
    ZqArray<Variable> all{
        {u"SDI"},
        {u"XLOADCTL", int16_t(2)},
        {u"LAYOUTREGENCTL", int16_t(2)},
        {u"NOMUT"},
        {u"PLQUIET"},
        {u"SAVETIME", int16_t(10)},
        {u"PROXYNOTICE", int16_t(1)},
        {u"DEMANDLOAD", int16_t(2)},
        {u"OPENPARTIAL", int16_t(1)},
        {u"PUBLISHALLSHEETS", int16_t(1)},
        {u"PUBLISHCOLLATE", int16_t(1)},
        {u"PUBLISHHATCH", int16_t(1)},
        {u"BACKGROUNDPLOT"},
        {u"FULLPLOTPATH", int16_t(1)},
        {u"FILEDIA"},
        {u"FONTALT", ZqString()},
        {u"RNDMAPS", ZqString()},
        {.name = u"AUTOMATICPUB", .inProfile = true},
        {.name = u"EXPORTPAPERSPACE", .inProfile = true},
        {.name = u"EXPORTMODELSPACE", .inProfile = true},
        {.name = u"EXPORTFOLIOFORMAT", .inProfile = true},
        {.name = u"EXPORTPAGESETUP", .inProfile = true},
        {.name = u"VIEWSIZE", .find = ofView<&ZqGsView::fieldHeight>},
        {.name = u"VIEWTWIST", .find = ofView<&ZqGsView::twist>},
        {.name = u"PERSPECTIVE", .find = ofView<&ZqGsView::isPerspective>},
        {.name = u"CMDACTIVE", .find = commandActive},
        {.name = u"TILEMODE", .find = modelIsCurrent},
        {.name = u"DBMOD", .find = unsavedChanges},
        {.name = u"CPROFILE", .find = profile},
        {.name = u"LOGINNAME", .find = loginName},
    };
    for (const host::DrawingVariable& variable : host::drawingVariables) {
        Variable& added = all.emplace_back();
        added.name = variable.name;
        added.inDrawing = &variable;
    }
    return all;
}();

const Variable* find(ZqText name)
{
    const auto found = std::ranges::find_if(
        variables, [name](const Variable& variable) { return zqStricmp(variable.name, name) == 0; });
    return found == variables.end() ? nullptr : &*found;
}

using Changed = std::map<const Variable*, ZqValue>; // in this session
Changed& changed() { return host::the<Changed>(); }

ZqString profileVariables()
{
    const Found name = profile();
    return profilesKey + u'\\' + (name ? std::get<ZqString>(*name) : ZqString()) + u"\\Variables";
}

// In the type that the variable has; none when it does not fit.
Found convert(const ZqValue& value, const Variable& variable)
{
    if (value.index() == variable.start.index()) return value;
    const auto* number = std::get_if<int32_t>(&value);
    if (!number || !std::holds_alternative<int16_t>(variable.start) || int16_t(*number) != *number) return {};
    return int16_t(*number);
}

}

ZqResult zqedGetVar(ZqText name, ZqValue& value)
{
    const Variable* variable = find(name);
    if (!variable || (variable->inDrawing && !drawing())) return zqError;
    Found found = variable->start;
    if (variable->find) {
        found = variable->find();
    } else if (variable->inDrawing) {
        found = int16_t(drawing()->*variable->inDrawing->value);
    } else if (const auto set = changed().find(variable); set != changed().end()) {
        found = set->second;
    } else if (variable->inProfile) {
        const auto kept = zqRegRead(ZqCurrentUser, profileVariables(), variable->name);
        if (const auto* number = kept ? std::get_if<uint32_t>(&*kept) : nullptr) found = int16_t(*number);
    }
    if (!found) return zqError;
    value = *found;
    return zqNormal;
}

ZqResult zqedSetVar(ZqText name, const ZqValue& value)
{
    const Variable* variable = find(name);
    if (!variable || variable->find) return zqError;
    const Found wanted = convert(value, *variable);
    if (!wanted) return zqError;

    if (variable->inDrawing) {
        if (!drawing()) return zqError;
        const host::DrawingVariable& known = *variable->inDrawing;
        const int number = std::get<int16_t>(*wanted);
        if (number < known.least || number > known.most) return zqError; // the drawing could not be read again
        int& kept = drawing()->*known.value;
        if (std::exchange(kept, number) != kept) drawing()->dbmod |= host::objectsChanged;
    } else if (variable->inProfile) {
        const auto number = uint32_t(std::get<int16_t>(*wanted));
        if (const auto set = changed().find(variable); set != changed().end())
            set->second = *wanted; // it is one for this run
        else if (!zqRegWrite(ZqCurrentUser, profileVariables(), variable->name, number))
            return zqError;
    } else {
        changed()[variable] = *wanted;
    }
    return zqNormal;
}

std::optional<ZqString> host::variableText(ZqText name)
{
    ZqValue value;
    if (zqedGetVar(name, value) != zqNormal) return {};
    if (const auto* text = std::get_if<ZqString>(&value)) return *text;
    return host::numberText(std::get<int16_t>(value));
}

ZqString host::whyNoVariable(ZqText name)
{
    const Variable* const variable = find(name);
    if (variable && variable->inDrawing && !drawing()) return ZqString(name) + u" belongs to drawings: open one first";
    return u"Unknown variable: " + ZqString(name);
}

ZqString host::variableNames()
{
    ZqString names;
    for (const Variable& variable : variables)
        names += (names.empty() ? u"" : u", ") + ZqString(variable.name);
    return names;
}

bool host::setForThisRun(ZqText name, ZqText value)
{
    const Variable* const variable = find(name);
    if (!variable || !variable->inProfile) return setVariableText(name, value);
    int16_t number = 0;
    if (!host::readNumber(QVXCore::toUtf8(value), number)) return false;
    changed()[variable] = number;
    return true;
}

bool host::setVariableText(ZqText name, ZqText value)
{
    const Variable* variable = find(name);
    if (!variable) return false;
    if (variable->inProfile) changed().erase(variable);
    if (std::holds_alternative<ZqString>(variable->start)) return zqedSetVar(name, ZqString(value)) == zqNormal;
    int32_t number = 0;
    return host::readNumber(QVXCore::toUtf8(value), number) && zqedSetVar(name, number) == zqNormal;
}
