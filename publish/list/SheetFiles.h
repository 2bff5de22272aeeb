// Names the files of sheets that get one each. Who has a name that several want is settled by the list alone: the first
// of them, and the others get numbers. So a sheet that cannot be plotted today keeps its file from all others.
#pragma once

#include "host/api/PublishList.h"

#include <map>
#include <optional>
#include <vector>

namespace publish {

ZqString numbered(const ZqString& path, int number); // "plan-2.pdf"

class SheetFiles {
public:
    explicit SheetFiles(const ZqPlDSDData& list);
    SheetFiles(const SheetFiles&) = delete;
    SheetFiles& operator=(const SheetFiles&) = delete;

    // The file of a sheet, by its number in the list, once its ending is known; the sheets come in the list's order. Two
    // can share a title when their devices make different kinds of files. Devices and pipes take all.
    ZqString give(size_t sheet, const ZqString& wanted);
    void giveNone(size_t sheet); // it needs no file

    ZqString exchange(const ZqString& given, const ZqString& wanted); // when somebody else wants it elsewhere

private:
    struct Sheet {
        const Sheet* rival = nullptr;   // the sheet before it that has the same name, perhaps with another ending
        int number = 1;                 // tells it from its rivals
        std::optional<ZqString> ending; // unknown as long as its device is
    };

    ZqString keyOf(const ZqString& file);
    ZqString unused(const ZqString& path);

    std::vector<Sheet> sheets_;
    std::map<ZqString, const Sheet*> names_; // without endings, each with the last sheet that wants it
    std::map<ZqString, ZqString> folders_;   // where each leads
    std::map<ZqString, int> given_;          // the files, with the highest number that was tried
};

}
