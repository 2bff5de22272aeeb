#include "publish/base/Texts.h"
#include "host/api/Dialogs.h"
#include "host/api/Editor.h"
#include "publish/base/Lifetime.h"

namespace publish {
namespace {

struct Library {
    Library() : handle(zqLoadResourceLibrary(u"ZqPlotTexts")) {}
    ~Library() { zqFreeResourceLibrary(handle); }
    Library(const Library&) = delete;
    Library& operator=(const Library&) = delete;

    const ZqModule handle;
};

}

ZqModule textLibrary() { return singleton<Library>().handle; }

ZqString text(unsigned id) { return zqLoadString(textLibrary(), id); }
ZqString text(unsigned id, ZqText value) { return zqFormat(text(id), value); }

void print(unsigned id) { zqutPrintf(text(id)); }
void print(unsigned id, ZqText value) { zqutPrintf(text(id, value)); }

bool refuse(unsigned reason, ZqText value)
{
    print(reason, value);
    zqedFailCommand();
    return false;
}

bool askAgain(unsigned reason, ZqText value)
{
    ZqString message = text(reason, value);
    message.erase(message.find_last_not_of(u'\n') + 1);
    return zqedAskAgain(message);
}

bool refuseInMessageBox(unsigned reason, unsigned caption)
{
    constexpr int errorSign = 16;
    zqMessageBox(text(reason), text(caption), errorSign);
    zqedFailCommand();
    return false;
}

std::optional<ZqString> askKeyword(ZqText question, unsigned keywords)
{
    ZqString answer;
    zqedInitGet(text(keywords));
    const ZqResult result = zqedGetKword(question, answer);
    if (result != zqNormal && result != zqNone) return std::nullopt;
    return answer;
}

TemporaryResourceOverride::TemporaryResourceOverride() : old_(zqGetResourceHandle())
{
    if (textLibrary()) zqSetResourceHandle(textLibrary());
}

TemporaryResourceOverride::~TemporaryResourceOverride() { zqSetResourceHandle(old_); }

}
