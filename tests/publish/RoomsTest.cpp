#include "TempFolder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <regex>

// Whoever follows a list through the module, or a command through the host, goes forward only.
TEST(Rooms, callOnlyThoseBeforeThem)
{
    const std::vector<std::string> rooms = {"host/api", "host/runtime", "host/drawing", "host/publist", "host/metadata",
        "host/editor", "host/plot", "host/plotprompt", "host/program", "publish/base", "publish/neighbours",
        "publish/list", "publish/options", "publish/reactors", "export3d", "publish/job", "publish/commands"};
    const std::regex include(R"re(#include "((?:host/|publish/)?\w+)/)re"), door(R"re(#include "publish/\w+\.h")re");
    for (auto room = rooms.begin(); room != rooms.end(); ++room) {
        ASSERT_TRUE(std::filesystem::exists(*room));
        for (const auto& file : std::filesystem::directory_iterator(*room)) {
            const std::string text = readFile(file.path());
            EXPECT_FALSE(std::regex_search(text, door)) << file.path();
            for (std::sregex_iterator found(text.begin(), text.end(), include), end; found != end; ++found)
                EXPECT_EQ(std::find(room + 1, rooms.end(), (*found)[1]), rooms.end())
                    << file.path() << ' ' << found->str();
        }
    }
}
