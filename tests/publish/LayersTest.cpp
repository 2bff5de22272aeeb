#include "TempFolder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <regex>

// The folders of the host and of publishing, from the lowest layer to the highest. Each may include only the folders
// before it. The headers directly in publish/ are for other modules and include all layers, so no layer may include
// them.
TEST(Layers, includeOnlyLowerLayers)
{
    const std::vector<std::string> layers = {"host/api", "host/runtime", "host/drawing", "host/publist",
        "host/metadata", "host/editor", "host/plot", "host/plotprompt", "host/program", "publish/base",
        "publish/services", "publish/list", "publish/options", "publish/reactors", "export3d", "publish/job",
        "publish/commands", "publish/ui"};
    const std::regex include(R"re(#include "((?:host/|publish/)?\w+)/)re");
    const std::regex forOtherModules(R"re(#include "publish/\w+\.h")re");
    for (auto layer = layers.begin(); layer != layers.end(); ++layer) {
        ASSERT_TRUE(std::filesystem::exists(*layer)) << *layer;
        for (const auto& file : std::filesystem::directory_iterator(*layer)) {
            const std::string text = readFile(file.path());
            EXPECT_FALSE(std::regex_search(text, forOtherModules))
                << file.path() << " must include the headers that it needs, not those for other modules";
            for (std::sregex_iterator found(text.begin(), text.end(), include), end; found != end; ++found)
                EXPECT_EQ(std::find(layer + 1, layers.end(), (*found)[1]), layers.end())
                    << file.path() << " must not include a higher layer: " << found->str();
        }
    }
}
