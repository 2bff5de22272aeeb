// The folders of the host.
#pragma once

#include <filesystem>

namespace host {

// The folder for settings, plot configurations and logs: $ZQHOST_HOME or ~/.config/zqhost. Created if it is missing.
const std::filesystem::path& folder();

// A folder for temporary files. It is private to this process and deleted when the host ends. If it cannot be created,
// the user is told, and this returns a path at which no file can be created.
const std::filesystem::path& tempFolder();

// Deletes the temporary folders of hosts that were killed.
void removeLeftFolders();

// The folder that contains the host's library and the modules.
std::filesystem::path libraryFolder();

}
