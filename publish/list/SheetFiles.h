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

    // For sheets by their number in the list, in its order. Sheets whose devices make other kinds of files can share a
    // name, so only here the ending counts. A device or a pipe takes all.
    ZqString give(size_t sheet, const ZqString& wanted);
    void giveNone(size_t sheet); // it needs no file

    ZqString exchange(const ZqString& given, const ZqString& wanted); // when somebody else wants it elsewhere

private:
    struct Sheet {
        const Sheet* rival = nullptr;   // the one before that has the same name, perhaps with another ending
        int number = 1;                 // that tells it from its rivals
        std::optional<ZqString> ending; // unknown as long as its device is
    };

    ZqString keyOf(const ZqString& file);
    ZqString unused(const ZqString& path);

    std::vector<Sheet> sheets_;
    std::map<ZqString, const Sheet*> names_; // without endings, with the last sheet that wants each
    std::map<ZqString, ZqString> folders_;   // as they are spelled, and where they lead
    std::map<ZqString, int> given_;          // the files, with the highest number that was tried
};

}
