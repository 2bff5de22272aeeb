// The folders of the host.
#pragma once

#include <filesystem>

namespace host {

// Holds settings, plot configurations and logs: $ZQHOST_HOME, else ~/.config/zqhost. It is made when it is missing.
const std::filesystem::path& folder();

// Private to this process, and gone when the host ends. Empty when there can be none.
const std::filesystem::path& tempFolder();

// Where its library lies, and the modules beside it.
std::filesystem::path libraryFolder();

}
