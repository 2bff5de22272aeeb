#include "Example.h"
#include "qvx/package/Manifest.h"
#include "qvx/package/reader/PackageReader.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace QVXToolkit;

// The program on the page is compiled and run as it stands there.
TEST(Docs, theProgramThatPublishesAModelWorks)
{
    const TempFolder folder;
    const std::string program = example("publishing-models.md", "#include"), built = BUILT_LIBRARIES;
    writeFile(folder / "roof.cpp", program);
    const std::string compile = COMPILE_COMMAND " -I\"" + std::filesystem::current_path().native() + "/src\" -o " +
        (folder / "roof ") + (folder / "roof.cpp") + " -L\"" + built + "\" -Wl,-rpath,\"" + built +
        "\" -lqvx -lq3dtk -lqvxcore";
    ASSERT_EQ(std::system(compile.c_str()), 0);
    ASSERT_EQ(std::system(("cd " + folder.path().native() + " && ./roof").c_str()), 0);

    QVXPackageReader reader(QVXCore::QVXFile((folder / "roof.qvx").c_str()), {});
    ASSERT_EQ(reader.getManifest()->sections().size(), 1u);
    EXPECT_EQ(reader.getManifest()->sections().front()->title(), u"Roof");
}
