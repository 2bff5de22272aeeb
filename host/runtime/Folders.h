// The folders of the host.
#pragma once

#include <filesystem>

namespace host {

// Holds settings, plot configurations and logs: $ZQHOST_HOME, else ~/.config/zqhost. It is made when it is missing.
const std::filesystem::path& folder();

// Private to this process, and gone when the host ends. When there can be none, the user is told, and nothing can be
// made in it.
const std::filesystem::path& tempFolder();

// Removes what hosts have left there that were killed.
void removeLeftFolders();

// Where its library lies, and the modules beside it.
std::filesystem::path libraryFolder();

}
