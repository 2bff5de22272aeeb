#include "host/editor/Questions.h"
#include "host/api/Document.h"
#include "host/api/Editor.h"
#include "host/api/Entities.h"
#include "host/api/Paths.h"
#include "host/editor/Commands.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"
#include "qvxcore/Scope.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

namespace host {
namespace {

using Filter = int (*)(const ZqWinMsg&);

struct QuestionState {
    ZqString keywords; // for the next question
    ZqArray<Filter> filters;
    const std::function<ZqString()>* hint = nullptr; // that of the current question, while its help is shown
};

bool showsHelp()
{
    const auto filters = singleton<QuestionState>().filters;
    if (std::any_of(filters.rbegin(), filters.rend(), [](Filter filter) { return filter(zqHelpKey) == 1; }))
        return true;
    const ZqString topic = commands().helpTopic();
    if (!topic.empty()) zqedHelp(topic);
    return !topic.empty();
}

bool matches(ZqText typed, ZqText keyword)
{
    ZqString capitals;
    size_t afterLastCapital = 0;
    for (size_t i = 0; i < keyword.size(); ++i)
        if (keyword[i] >= u'A' && keyword[i] <= u'Z') {
            capitals += keyword[i];
            afterLastCapital = i + 1;
        }
    if (zqStricmp(typed, capitals) == 0) return true;
    return typed.size() >= afterLastCapital && zqStricmp(typed, keyword.substr(0, typed.size())) == 0;
}

bool askPoint(ZqText name, bool hasDefault, double& x, double& y)
{
    ZqString prompt(name);
    if (hasDefault) prompt += u" <" + numberText(x) + u',' + numberText(y) + u'>';
    for (;;) {
        const auto answer = askText(prompt + u": ", false, true, u"Two numbers with a comma between them.");
        if (!answer) return false;
        if (answer->empty() && hasDefault) return true;
        if (readNumbers(*answer, u',', x, y)) return true;
        if (!zqedAskAgain(u"Not two numbers with a comma: " + *answer)) return false;
    }
}

// Attribute definitions in blocks are invisible: each block reference shows its own attributes instead.
bool canBePicked(const ZqDbEntity* entity, bool inBlock)
{
    return entity && !(inBlock && zqrxCast<ZqDbAttributeDefinition>(entity));
}

bool findNested(ZqText handles, ZqPicked& picked)
{
    const ZqDbDatabase* drawing = zqdbHostApplicationServices()->workingDatabase();
    ZqDbObjectId block = drawing ? drawing->modelSpace : ZqDbObjectId();
    for (;;) {
        const auto around = zqdbOpen<ZqDbBlockTableRecord>(block);
        if (!around) return false;
        if (around->externalDatabase) drawing = around->externalDatabase.get();
        picked.id = drawing->objectByHandle(takePart(handles, u'/'));
        if (!std::ranges::count(around->shownEntities(), picked.id)) return false;
        if (!canBePicked(zqdbOpen<ZqDbEntity>(picked.id).get(), !picked.path.empty())) return false;
        if (handles.empty()) return true;
        const auto reference = zqdbOpen<ZqDbBlockReference>(picked.id);
        if (!reference) return false;
        picked.path.push_back(picked.id);
        block = reference->blockTableRecord;
    }
}

// Returns a line for each entity in a block that can be picked.
ZqString listPickable(ZqDbObjectId block, const ZqString& around = {}, int depth = 0)
{
    constexpr int maxDepth = 3; // blocks may contain themselves
    ZqString lines;
    const auto contents = zqdbOpen<ZqDbBlockTableRecord>(block);
    if (!contents || depth > maxDepth) return lines;
    for (const ZqDbObjectId id : contents->shownEntities()) {
        const auto entity = zqdbOpen<ZqDbEntity>(id);
        if (!canBePicked(entity.get(), depth > 0)) continue;
        const ZqString handles = around + id.handle();
        const auto layer = zqdbOpen<ZqDbLayerTableRecord>(entity->layerId);
        lines += handles + u"  " + entity->isA()->name.substr(ZqText(u"ZqDb").size());
        if (layer) lines += u" on " + layer->name;
        lines += u'\n';
        if (const auto* const reference = zqrxCast<ZqDbBlockReference>(entity.get()))
            lines += listPickable(reference->blockTableRecord, handles + u'/', depth + 1);
    }
    return lines;
}

}

bool askWindow(bool hasDefault, double& x0, double& y0, double& x1, double& y1)
{
    for (;;) {
        if (!askPoint(u"First corner", hasDefault, x0, y0) || !askPoint(u"Opposite corner", hasDefault, x1, y1))
            return false;
        if (x0 != x1 && y0 != y1) break;
        if (!zqedAskAgain(u"There is no area between these corners")) return false;
    }
    if (x0 > x1) std::swap(x0, x1);
    if (y0 > y1) std::swap(y0, y1);
    return true;
}

bool readNumbers(ZqText text, char16_t between, double& first, double& second)
{
    std::string bytes = QVXCore::toUtf8(text);
    std::erase(bytes, ' ');
    std::string_view rest = bytes;
    double numbers[2];
    if (!readNumber(takePart(rest, char(between)), numbers[0]) || !readNumber(rest, numbers[1])) return false;
    if (!std::isfinite(numbers[0]) || !std::isfinite(numbers[1])) return false;
    first = numbers[0];
    second = numbers[1];
    return true;
}

std::optional<ZqString> askText(ZqText prompt, bool hidden, bool needed, ZqText hint)
{
    return askText(prompt, hidden, needed, [hint] { return ZqString(hint); });
}

std::optional<ZqString> askText(ZqText prompt, bool hidden, bool needed, const std::function<ZqString()>& hint)
{
    for (;;) {
        auto answer = terminal().ask(prompt, hidden);
        if (answer && *answer == u"?" && !hidden) {
            const QVXCore::ValueOverride asked(singleton<QuestionState>().hint, &hint);
            if (!showsHelp()) terminal().print(hint() + u'\n');
            continue;
        }
        const bool hasKeys = answer && std::ranges::any_of(*answer, [](char16_t c) { return c < u' '; });
        if (hasKeys && terminal().isAttended()) { // an arrow key, for instance, would become part of a name
            terminal().printError(u"Only Backspace works here. To use the other keys, start \"rlwrap zqhost\".");
            continue;
        }
        if (answer && answer->find(u'\0') != answer->npos) { // the file system would cut off a name there
            zqedAskAgain(u"An answer cannot contain a zero byte: " + *answer);
            return {};
        }
        if (answer || !needed) return answer;
        terminal().printError(interrupted() ? u"Cancelled" : u"The input ended before this question was answered");
        commands().fail();
        return {};
    }
}

std::optional<ZqString> askKeyword(ZqText prompt, ZqText keywords, bool needed)
{
    const ZqString hint = u"One of these words; their capitals are enough: " + ZqString(keywords);
    for (;;) {
        const auto answer = askText(prompt, false, needed, hint);
        if (!answer) return answer;
        const ZqText typed = zqTrim(*answer);
        if (typed.empty()) return ZqString();
        for (ZqText rest = keywords; !rest.empty();) {
            const ZqText keyword = takePart(rest, u' ');
            if (matches(typed, keyword)) return ZqString(keyword);
        }
        if (!zqedAskAgain(u"Not one of the answers: " + *answer)) return {};
    }
}

}

using host::singleton;

void zqedRegisterFilterWinMsg(int (*filter)(const ZqWinMsg&))
{
    singleton<host::QuestionState>().filters.push_back(filter);
}
void zqedRemoveFilterWinMsg(int (*filter)(const ZqWinMsg&))
{
    std::erase(singleton<host::QuestionState>().filters, filter);
}

// The host has no help pages, but it can show what the user can answer to the current question.
void zqedHelp(ZqText topic)
{
    const auto* const hint = singleton<host::QuestionState>().hint;
    host::terminal().print((hint ? (*hint)() : u"There is no help on " + ZqString(topic)) + u'\n');
}

bool zqedAskAgain(ZqText reason)
{
    host::terminal().printError(reason);
    if (host::terminal().isAttended()) return true;
    host::commands().fail();
    return false;
}

void zqedInitGet(ZqText keywords) { singleton<host::QuestionState>().keywords = keywords; }

ZqResult zqedGetKword(ZqText prompt, ZqString& answer)
{
    const auto keyword = host::askKeyword(prompt, std::exchange(singleton<host::QuestionState>().keywords, {}));
    if (!keyword) return zqCancel;
    answer = *keyword;
    return answer.empty() ? zqNone : zqNormal;
}

ZqResult zqedGetString(bool spaces, ZqText prompt, ZqString& answer)
{
    const auto text = host::askText(prompt);
    if (!text) return zqCancel;
    answer = spaces ? *text : text->substr(0, text->find(u' '));
    return zqNormal;
}

ZqResult zqedGetPassword(ZqText prompt, ZqString& answer)
{
    const auto text = host::askText(prompt, true);
    if (!text) return zqCancel;
    answer = *text;
    return zqNormal;
}

ZqResult zqedGetFileNavDialog(ZqText title, ZqText name, int flags, ZqString& answer)
{
    constexpr int folder = 2048;
    const ZqString prompt = ZqString(title) + (name.empty() ? u"" : u" <" + ZqString(name) + u">") + u": ";
    for (;;) {
        const auto typed = host::askText(prompt);
        if (!typed || (typed->empty() && name.empty())) return zqCancel;
        answer = typed->empty() ? ZqString(name) : *typed;
        std::error_code ignored;
        if (!(flags & folder) || is_directory(zqNativePath(answer), ignored)) return zqNormal;
        if (!zqedAskAgain(u"No such folder: " + answer)) return zqCancel;
    }
}

ZqResult zqedGetNested(ZqText prompt, ZqArray<ZqPicked>& picked)
{
    const auto choice = [] {
        const ZqDbDatabase* const drawing = zqdbHostApplicationServices()->workingDatabase();
        const ZqString all = host::listPickable(drawing ? drawing->modelSpace : ZqDbObjectId());
        return all + u"Some of these handles, with blanks between them.";
    };
    for (;;) {
        const auto answer = host::askText(prompt, false, true, choice);
        if (!answer) return zqCancel;
        picked.clear();
        std::set<ZqPicked> known; // an entity named twice counts once
        ZqText wrong;
        for (ZqText rest = *answer; !rest.empty() && wrong.empty();) {
            const ZqText handles = host::takePart(rest, u' ');
            ZqPicked next;
            if (handles.empty()) continue;
            if (!host::findNested(handles, next))
                wrong = handles;
            else if (known.insert(next).second)
                picked.push_back(next);
        }
        if (wrong.empty()) return picked.empty() ? zqNone : zqNormal;
        if (!zqedAskAgain(u"No such object: " + ZqString(wrong))) return zqCancel;
    }
}

ZqResult zqedFindFile(ZqText name, ZqString& found)
{
    std::error_code ignored;
    const std::filesystem::path path = zqNativePath(name);
    const ZqApDocument* document = zqDocManagerPtr()->currentDocument();
    const auto inDrawingFolder = document ? zqNativePath(document->fileName).parent_path() / path : path;
    for (const auto& place : {path, inDrawingFolder})
        if (is_regular_file(place, ignored)) {
            found = QVXCore::toUtf16(place.native());
            return zqNormal;
        }
    return zqError;
}
