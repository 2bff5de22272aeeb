#include "host/api/Dialogs.h"
#include "host/api/Editor.h"
#include "host/editor/OwnCommands.h"
#include "host/editor/Questions.h"
#include "host/runtime/RxClass.h"
#include "host/runtime/Singleton.h"
#include "qvxcore/Scope.h"

#include <algorithm>
#include <map>
#include <span>

namespace {

struct RegisteredDialogs {
    std::map<ZqString, ZqStatus (*)(ZqApHostDialogParams*), std::less<>> dialogs;
    bool keepsExisting = false; // true while zqapLoadDialogs loads a module: existing dialogs are not replaced
};

constexpr int cancelButton = 2;

struct Button {
    ZqText keyword;
    int number;
};

// A question with buttons. Enter chooses the first one.
struct TaskDialog {
    ZqText id;
    ZqText question;
    std::span<const Button> buttons;
};

constexpr Button selectWindow[] = {{u"Select", 1}, {u"Cancel", cancelButton}};
constexpr Button windowSelected[] = {{u"Preview", 1001}, {u"Export", 1002}, {u"Cancel", cancelButton}};
constexpr Button openFile[] = {{u"Yes", 6}, {u"No", 7}};
constexpr TaskDialog taskDialogs[] = {
    {u"Export.SelectWindow", u"Select the window to export? [Select/Cancel] <Select>: ", selectWindow},
    {u"Export.SelectWindowSuccessful", u"The window is selected [Preview/Export/Cancel] <Preview>: ", windowSelected},
    {u"ZqPublish.3DQVXCreated", u"FileName is written. Open it? [Yes/No] <Yes>: ", openFile},
};

const TaskDialog* find(ZqText id)
{
    const auto found = std::find_if(
        std::begin(taskDialogs), std::end(taskDialogs), [id](const TaskDialog& dialog) { return dialog.id == id; });
    return found == std::end(taskDialogs) ? nullptr : found;
}

}

ZQRX_CLASS(ZqApHostDialogParams, ZqRxObject);

void zqapRegisterDialog(ZqText dialog, ZqStatus (*show)(ZqApHostDialogParams*))
{
    auto& [dialogs, keepsExisting] = host::singleton<RegisteredDialogs>();
    if (!keepsExisting || !dialogs.contains(dialog)) dialogs[ZqString(dialog)] = show;
}

void zqapLoadDialogs(ZqText module)
{
    const QVXCore::ValueOverride keepExisting(host::singleton<RegisteredDialogs>().keepsExisting, true);
    zqrxLoadModule(module, false, true);
}

ZqStatus ZqApHostDialog::showDialog(ZqApHostDialogParams* params)
{
    const auto& dialogs = host::singleton<RegisteredDialogs>().dialogs;
    if (!dialogs.contains(dialog_)) zqapLoadDialogs(module_);
    const auto found = dialogs.find(dialog_);
    if (found != dialogs.end()) return found->second(params);
    host::refuse(u"The module with this dialog is missing: " + ZqString(module_));
    return zqFailed;
}

bool KqHostTaskDialog::loadFromFile(ZqText id, const ZqArray<ZqNameValuePair>& substitutions)
{
    id_ = id;
    substitutions_ = substitutions;
    return find(id);
}

int KqHostTaskDialog::showDialog(CWnd*)
{
    const TaskDialog* dialog = find(id_);
    if (!dialog) return cancelButton;
    ZqString question(dialog->question), keywords;
    for (const auto& [name, value] : substitutions_)
        if (const size_t place = question.find(name); place != question.npos)
            question.replace(place, name.size(), value);
    for (const Button& button : dialog->buttons)
        keywords += (keywords.empty() ? u"" : u" ") + ZqString(button.keyword);

    const auto pressed = host::askKeyword(question, keywords);
    if (!pressed) return cancelButton;
    for (const Button& button : dialog->buttons)
        if (pressed->empty() || button.keyword == *pressed) return button.number;
    return cancelButton;
}

int zqMessageBox(ZqText text, ZqText caption, int flags)
{
    constexpr int question = 4, ok = 1, yes = 6, no = 7;
    ZqString message = ZqString(caption) + u": " + ZqString(text);
    message.erase(message.find_last_not_of(u'\n') + 1);
    if (!(flags & question)) {
        zqutPrintf(message + u"\n");
        return ok;
    }
    const auto answer = host::askKeyword(message + u" [Yes/No] <No>: ", u"Yes No");
    return answer && *answer == u"Yes" ? yes : no;
}
