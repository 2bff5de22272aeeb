#include "host/editor/Variables.h"
#include "host/api/Document.h"
#include "host/api/PublishList.h"
#include "host/api/Registry.h"
#include "host/api/Views.h"
#include "host/drawing/Contents.h"
#include "host/drawing/Fields.h"
#include "host/editor/Commands.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"
#include "qvxcore/Utf.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <limits>
#include <map>
#include <utility>

namespace {

const ZqString profilesKey = u"Software\\zqhost\\Profiles";

using OptionalValue = std::optional<ZqValue>;

OptionalValue profile()
{
    const auto name = zqRegRead(ZqCurrentUser, profilesKey, u"");
    const auto* text = name ? std::get_if<ZqString>(&*name) : nullptr;
    return text ? OptionalValue(*text) : OptionalValue();
}

OptionalValue loginName()
{
    const passwd* user = getpwuid(getuid());
    return user ? OptionalValue(QVXCore::toUtf16(user->pw_name)) : OptionalValue();
}

OptionalValue commandActive()
{
    if (!host::commands().isRunning()) return int16_t(0);
    return int16_t(host::terminal().isInteractive() ? 1 : 5);
}

ZqDbDatabase* drawing() { return zqdbHostApplicationServices()->workingDatabase(); }

OptionalValue modelIsCurrent()
{
    if (!drawing()) return {};
    const auto layout = zqdbOpen<ZqDbLayout>(drawing()->currentLayout);
    return int16_t(layout && layout->modelType);
}

OptionalValue unsavedChanges() { return drawing() ? OptionalValue(int16_t(zqdbGetDbmod(drawing()))) : OptionalValue(); }

template<auto value> OptionalValue viewValue()
{
    ZqValue number;
    if (zqedGetVar(u"CVPORT", number) != zqNormal) return {};
    const auto view = zqgsGetGsView(std::get<int16_t>(number));
    if (!view) return {};
    const auto found = (*view).*value;
    if constexpr (std::is_same_v<decltype(found), const bool>)
        return OptionalValue(int16_t(found));
    else
        return OptionalValue(found);
}

// A variable of the host. Its value applies until the host ends. If isSaved is set, it is saved in the user's profile.
// If there is a function `compute`, the variable cannot be set, and the function returns its value. Variables that are
// stored in drawings are in host::drawingVariables.
struct Variable {
    ZqText name;
    ZqValue defaultValue = int16_t(0);
    int16_t min = 0, max = 1;
    bool isSaved = false;
    OptionalValue (*compute)() = nullptr;
};
constexpr int16_t unlimited = std::numeric_limits<int16_t>::max();

const Variable variables[] = {
    {.name = u"SDI", .isSaved = true},
    {.name = u"XLOADCTL", .defaultValue = int16_t(2), .max = 2},
    {.name = u"LAYOUTREGENCTL", .defaultValue = int16_t(2), .max = 2},
    {.name = u"NOMUT", .max = unlimited},
    {.name = u"PLQUIET", .max = unlimited},
    {.name = u"SAVETIME", .defaultValue = int16_t(10), .max = unlimited},
    {.name = u"PROXYNOTICE", .defaultValue = int16_t(1), .max = unlimited},
    {.name = u"DEMANDLOAD", .defaultValue = int16_t(2), .max = 3, .isSaved = true},
    {.name = u"OPENPARTIAL", .defaultValue = int16_t(1)},
    {.name = u"PUBLISHALLSHEETS", .defaultValue = int16_t(1), .isSaved = true},
    {.name = u"PUBLISHCOLLATE", .defaultValue = int16_t(1), .isSaved = true},
    {.name = u"PUBLISHHATCH", .defaultValue = int16_t(1)},
    {.name = u"BACKGROUNDPLOT", .max = 3},
    {.name = u"FULLPLOTPATH", .defaultValue = int16_t(1)},
    {.name = u"FILEDIA"},
    {.name = u"FONTALT", .defaultValue = ZqString()},
    {.name = u"RNDMAPS", .defaultValue = ZqString(), .isSaved = true},
    {.name = u"AUTOMATICPUB", .isSaved = true},
    {.name = u"EXPORTPAPERSPACE", .isSaved = true},
    {.name = u"EXPORTMODELSPACE", .max = 2, .isSaved = true},
    {.name = u"EXPORTFOLIOFORMAT", .max = ZqPlDSDData::lastFormat, .isSaved = true},
    {.name = u"EXPORTPAGESETUP", .isSaved = true},
    {.name = u"VIEWSIZE", .compute = viewValue<&ZqGsView::fieldHeight>},
    {.name = u"VIEWTWIST", .compute = viewValue<&ZqGsView::twist>},
    {.name = u"PERSPECTIVE", .compute = viewValue<&ZqGsView::isPerspective>},
    {.name = u"CMDACTIVE", .compute = commandActive},
    {.name = u"TILEMODE", .compute = modelIsCurrent},
    {.name = u"DBMOD", .compute = unsavedChanges},
    {.name = u"CPROFILE", .compute = profile},
    {.name = u"LOGINNAME", .compute = loginName},
};

template<class Row, size_t count> const Row* findIn(const Row (&rows)[count], ZqText name)
{
    const auto found = std::ranges::find_if(rows, [name](const Row& row) { return zqStricmp(row.name, name) == 0; });
    return found == std::end(rows) ? nullptr : found;
}

const Variable* find(ZqText name) { return findIn(variables, name); }
const host::DrawingVariable* findInDrawings(ZqText name) { return findIn(host::drawingVariables, name); }

struct ThisRun {
    std::map<const Variable*, ZqValue> values;
    std::map<const host::DrawingVariable*, int> ofDrawings;
};
ThisRun& thisRun() { return host::singleton<ThisRun>(); }

ZqString profileVariables()
{
    const OptionalValue name = profile();
    return profilesKey + u'\\' + (name ? std::get<ZqString>(*name) : ZqString()) + u"\\Variables";
}

std::optional<int> numberIn(const ZqValue& value)
{
    if (const auto* const number = std::get_if<int32_t>(&value)) return *number;
    if (const auto* const number = std::get_if<int16_t>(&value)) return *number;
    return {};
}

// Converts a value to the type of the variable. Returns nothing if the variable cannot have this value.
OptionalValue convert(const ZqValue& value, const Variable& variable)
{
    if (variable.compute) return {};
    if (std::holds_alternative<ZqString>(variable.defaultValue))
        return std::holds_alternative<ZqString>(value) ? OptionalValue(value) : OptionalValue();
    const auto number = numberIn(value);
    return number && *number >= variable.min && *number <= variable.max ? OptionalValue(int16_t(*number))
                                                                        : OptionalValue();
}

bool isInRange(const host::DrawingVariable& variable, int number)
{
    return number >= variable.min && number <= variable.max; // a file with any other value could not be read
}

ZqResult setInDrawing(const host::DrawingVariable& variable, int number)
{
    if (!drawing() || !isInRange(variable, number)) return zqError;
    thisRun().ofDrawings.erase(&variable);
    int& current = drawing()->*variable.value;
    const auto toSave = drawing()->contents().valuesToSave.extract(variable.name); // empty: `current` is saved
    if ((toSave ? toSave.mapped() : current) != number) drawing()->dbmod |= host::objectsChanged;
    current = number;
    return zqNormal;
}

// Saves a value in the user's profile. Returns false if that fails. The user has then been told, and the value applies
// until the host ends.
bool save(const Variable& variable, const ZqValue& value)
{
    const auto* const text = std::get_if<ZqString>(&value);
    return zqRegWrite(ZqCurrentUser, profileVariables(), variable.name,
        text ? ZqRegValue(*text) : ZqRegValue(uint32_t(std::get<int16_t>(value))));
}

// Converts what a user has typed. "-" stands for an empty text.
OptionalValue read(ZqText text, const Variable* variable)
{
    if (variable && std::holds_alternative<ZqString>(variable->defaultValue))
        return ZqString(text == u"-" ? u"" : text);
    int32_t number = 0;
    return host::readNumber(QVXCore::toUtf8(zqTrim(text)), number) ? OptionalValue(number) : OptionalValue();
}

}

ZqResult zqedGetVar(ZqText name, ZqValue& value)
{
    if (const auto* const inDrawing = findInDrawings(name)) {
        if (!drawing()) return zqError;
        value = int16_t(drawing()->*inDrawing->value);
        return zqNormal;
    }
    const Variable* const variable = find(name);
    if (!variable) return zqError;
    OptionalValue found = variable->defaultValue;
    if (variable->compute) {
        found = variable->compute();
    } else if (const auto set = thisRun().values.find(variable); set != thisRun().values.end()) {
        found = set->second;
    } else if (const auto saved =
                   variable->isSaved ? zqRegRead(ZqCurrentUser, profileVariables(), variable->name) : std::nullopt) {
        const auto* const number = std::get_if<uint32_t>(&*saved);
        if (const OptionalValue fits =
                convert(number ? ZqValue(int32_t(*number)) : ZqValue(std::get<ZqString>(*saved)), *variable))
            found = fits;
    }
    if (!found) return zqError;
    value = *found;
    return zqNormal;
}

ZqResult zqedSetVar(ZqText name, const ZqValue& value)
{
    if (const auto* const inDrawing = findInDrawings(name)) {
        const auto number = numberIn(value);
        return number ? setInDrawing(*inDrawing, *number) : zqError;
    }
    const Variable* const variable = find(name);
    const OptionalValue wanted = variable ? convert(value, *variable) : OptionalValue();
    if (!wanted) return zqError;
    auto& values = thisRun().values;
    if (!variable->isSaved || values.contains(variable)) {
        values[variable] = *wanted;
        return zqNormal;
    }
    save(*variable, *wanted);
    return zqNormal;
}

std::optional<ZqString> host::variableText(ZqText name)
{
    ZqValue value;
    if (zqedGetVar(name, value) != zqNormal) return {};
    if (const auto* text = std::get_if<ZqString>(&value)) return *text;
    if (const auto* number = std::get_if<double>(&value)) return numberText(*number);
    return numberText(std::get<int16_t>(value));
}

ZqString host::valuesOf(ZqText name)
{
    const auto numbers = [](int min, int max) {
        return u"a whole number from " + numberText(min) + u" to " + numberText(max);
    };
    if (const auto* const inDrawing = findInDrawings(name)) return numbers(inDrawing->min, inDrawing->max);
    const Variable* const variable = find(name);
    if (!variable || variable->compute) return u"nothing";
    return std::holds_alternative<ZqString>(variable->defaultValue) ? u"any text, and - for none"
                                                                    : numbers(variable->min, variable->max);
}

ZqString host::variableErrorMessage(ZqText name, ZqText value)
{
    const Variable* const variable = find(name);
    const bool isInDrawings = findInDrawings(name);
    if (!variable && !isInDrawings) return u"Unknown variable: " + ZqString(name);
    if (isInDrawings && value.empty()) return ZqString(name) + u" belongs to drawings: open one first";
    if (variable && variable->compute) return ZqString(name) + u" cannot be changed";
    return ZqString(name) + u" takes " + valuesOf(name) + u", not " + ZqString(value);
}

ZqString host::variableNames()
{
    ZqString names;
    for (const Variable& variable : variables)
        names += ZqString(variable.name) + u", ";
    for (const DrawingVariable& variable : drawingVariables)
        names += ZqString(variable.name) + u", ";
    names.erase(names.size() - 2);
    return names;
}

bool host::setForThisRun(ZqText name, ZqText value)
{
    const Variable* const variable = find(name);
    const DrawingVariable* const inDrawing = findInDrawings(name);
    const OptionalValue typed = read(value, variable);
    if (inDrawing) {
        if (!typed || !isInRange(*inDrawing, std::get<int32_t>(*typed))) return false;
        thisRun().ofDrawings[inDrawing] = std::get<int32_t>(*typed);
        for (const ZqApDocument* const open : zqDocManagerPtr()->documents)
            applyValuesOfThisRun(*open->database());
        return true;
    }
    const OptionalValue wanted = variable && typed ? convert(*typed, *variable) : OptionalValue();
    if (wanted) thisRun().values[variable] = *wanted;
    return wanted.has_value();
}

void host::applyValuesOfThisRun(ZqDbDatabase& drawing)
{
    for (const auto& [variable, value] : thisRun().ofDrawings)
        drawing.contents().valuesToSave.try_emplace(variable->name, std::exchange(drawing.*variable->value, value));
}

bool host::setVariableText(ZqText name, ZqText value)
{
    const Variable* const variable = find(name);
    const OptionalValue typed = read(value, variable);
    if (!typed) return false;
    if (!variable || !variable->isSaved) return zqedSetVar(name, *typed) == zqNormal;
    const OptionalValue wanted = convert(*typed, *variable);
    if (!wanted) return false;
    thisRun().values.erase(variable); // from now on the saved value applies
    if (!save(*variable, *wanted)) zqedReportIncompleteResult();
    return true;
}
