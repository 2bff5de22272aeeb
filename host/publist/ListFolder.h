// Where the files are that a publish list names. Relative names start at the list's folder.
#pragma once

#include "host/api/Types.h"

#include <filesystem>
#include <set>
#include <unordered_map>

namespace host {

bool leadsNowhere(ZqText name); // here: it has a drive or a server

class ListFolder {
public:
    explicit ListFolder(ZqText list);

    // The whole path of a file that has to be there. A name from a system that writes "\" and ignores letter case is
    // looked up; when nothing is found, it leads nowhere.
    ZqString findSource(ZqText name);

    // The path of a file or folder that will be made. It starts like the list's own, so that a user who typed
    // "house.dsd" reads of "out/house.pdf".
    ZqString targetPath(ZqText name) const;

    // The name in the list. A file outside its folder has its whole name, unless it is among the relative ones.
    ZqString nameFor(ZqText path, const std::set<ZqString>& relative = {}) const;

    // Whether the list names something by its place outside the list's folder.
    bool leadsOutside(ZqText name, ZqText path) const;

private:
    using Names = std::unordered_map<ZqString, ZqString>; // by their small letters; empty: several are alike

    ZqString search(ZqText name);
    const Names& namesIn(const std::filesystem::path& folder);

    const ZqString given_, whole_; // both end in "/", but for the working folder's given name
    std::unordered_map<std::string, Names> listed_;
    size_t namesListed_ = 0;
};

}
