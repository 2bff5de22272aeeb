// Finds the files that a publish list names. Relative paths start at the folder of the list.
#pragma once

#include "host/api/Types.h"

#include <filesystem>
#include <set>
#include <unordered_map>

namespace host {

bool isForeignPath(ZqText name); // a path from another system, with a drive or a server

class ListFolder {
public:
    explicit ListFolder(ZqText list);

    // Returns the absolute path of a file that must exist. If there is no such file, the name may come from a system
    // that uses "\" in paths and ignores letter case, so this searches for a file that matches. If nothing is found,
    // the result is a path that does not exist.
    ZqString findSource(ZqText name);

    // Returns the path of a file or folder that will be created. It is relative if the path of the list is relative: a
    // user who has typed "house.dsd" then reads "out/house.pdf" in messages.
    ZqString targetPath(ZqText name) const;

    // Returns the name that the list uses for a file. For files outside the list's folder this is the absolute path,
    // unless `relative` contains that path.
    ZqString nameFor(ZqText path, const std::set<ZqString>& relative = {}) const;

    // Whether a name in the list is a relative path that leads out of the list's folder, to the file at `path`.
    bool leadsOutside(ZqText name, ZqText path) const;

private:
    using Names = std::unordered_map<ZqString, ZqString>; // by the name in lower case; empty: there are several

    ZqString search(ZqText name);
    const Names& namesIn(const std::filesystem::path& folder);

    // The folder of the list, as it was given and as an absolute path. Both end in "/", but givenFolder_ is empty for
    // the working folder.
    const ZqString givenFolder_, absoluteFolder_;
    std::unordered_map<std::string, Names> listed_;
    size_t namesListed_ = 0;
};

}
