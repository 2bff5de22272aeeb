#include "Shell.h"
#include "TempFolder.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

struct Session {
    std::string command, shown;
};

// Returns the shell commands on a page, each with the output that the page shows for it.
std::vector<Session> sessionsOf(const std::string& page)
{
    constexpr std::string_view indent = "    ", prompt = "    $ ";
    std::vector<Session> sessions;
    std::istringstream lines(readFile(page));
    bool isOpen = false;
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with(prompt)) {
            sessions.push_back({line.substr(prompt.size()), ""});
            isOpen = true;
        } else if (isOpen && line.starts_with(indent)) {
            sessions.back().shown += line.substr(indent.size()) + "\n";
        } else {
            isOpen = false;
        }
    }
    return sessions;
}

}

TEST(Docs, publishListExampleWorks)
{
    const std::string page = readFile("docs/publish-list.md"), mark = "```ini\n";
    const size_t from = page.find(mark) + mark.size();
    const TempFolder folder;
    copy("samples", folder.path(), std::filesystem::copy_options::recursive);
    create_directory(folder.path() / "out");
    writeFile(folder / "page.dsd", page.substr(from, page.find("```", from) - from));
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "zqhost";
    const std::string shown = shell("cd " + folder.path().native() + " && ZQHOST_HOME=settings \"" + program.native() +
        "\" house.krt -c -PUBLISH -c page.dsd");
    EXPECT_TRUE(shown.ends_with("Published: out/house.pdf\n")) << shown;
}

TEST(Docs, showTheActualOutputOfCommands)
{
    const auto built = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    for (const std::string page : {"README.md", "docs/zqhost.md"}) {
        const std::vector<Session> sessions = sessionsOf(page);
        EXPECT_FALSE(sessions.empty()) << page;
        for (const auto& [command, shown] : sessions) {
            const TempFolder folder;
            copy("samples", folder.path(), std::filesystem::copy_options::recursive);
            std::filesystem::create_directory_symlink(folder.path(), folder.path() / "samples");
            std::filesystem::create_directories(folder.path() / "build");
            std::filesystem::create_directory_symlink(built, folder.path() / "build/release");
            const std::string here = "cd " + folder.path().native() + " && export PATH=\"" + (built / "bin").native() +
                ":$PATH\" ZQHOST_HOME=" + (folder / "settings") + " && ";
            EXPECT_EQ(shell(here + command), shown) << page << ": " << command;
        }
    }
}
