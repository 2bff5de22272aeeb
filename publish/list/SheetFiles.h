// Chooses the output files when each sheet gets its own. If several sheets want the same name, the first one in the
// list gets it, and the others get a number. This depends only on the list, not on which sheets can be plotted. So if a
// sheet fails, no other sheet overwrites the file that it made last time.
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

    // Returns the file of a sheet. `sheet` is its index in the list; the calls must be in the list's order. Files with
    // different extensions can have the same name. Several sheets can use the same device or pipe.
    ZqString assign(size_t sheet, const ZqString& wanted);
    void assignNone(size_t sheet); // it needs no file

    ZqString reassign(const ZqString& given, const ZqString& wanted); // if a reactor wants another file

private:
    struct Sheet {
        const Sheet* rival = nullptr;      // the previous sheet that wants the same name, with any extension
        int number = 1;                    // for the file name, if a rival has the same extension
        std::optional<ZqString> extension; // empty until the sheet's device is known
    };

    ZqString keyOf(const ZqString& file);
    ZqString unused(const ZqString& path);

    std::vector<Sheet> sheets_;
    std::map<ZqString, const Sheet*> names_; // wanted names without extensions, each with the last sheet that wants it
    std::map<ZqString, ZqString> folders_;   // the real path of each folder
    std::map<ZqString, int> assigned_;       // files in use, each with the highest number that was tried
};

}
