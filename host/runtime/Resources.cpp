#include "host/api/Resources.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/TextTable.h"

#include <algorithm>

namespace {

// The handles of the two text libraries are the addresses of these variables. The host's own library is empty, because
// its texts have no numbers.
char hostLibrary, plotLibrary;

struct CurrentLibrary {
    ZqModule library = &hostLibrary;
};

}

ZqModule zqLoadResourceLibrary(ZqText name) { return name == u"ZqPlotTexts" ? &plotLibrary : nullptr; }
void zqFreeResourceLibrary(ZqModule) {} // text libraries are part of the host

ZqModule zqGetResourceHandle() { return host::singleton<CurrentLibrary>().library; }
void zqSetResourceHandle(ZqModule library) { host::singleton<CurrentLibrary>().library = library; }
ZqModule zqedGetBrixResourceInstance() { return &hostLibrary; }

ZqString zqLoadString(ZqModule library, unsigned id)
{
    if (library != &plotLibrary) return {};
    const auto found = std::lower_bound(host::plotTexts.begin(), host::plotTexts.end(), id,
        [](const host::NumberedText& text, unsigned id) { return text.id < id; });
    return found != host::plotTexts.end() && found->id == id ? found->text : u"";
}

ZqString zqFormat(ZqText text, ZqText value)
{
    ZqString filled(text);
    const size_t place = std::min(text.find(u"%s"), text.find(u"%d"));
    return place == text.npos ? filled : filled.replace(place, 2, value);
}
