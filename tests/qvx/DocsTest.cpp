#include "Example.h"
#include "ModelStream.h"
#include "Packages.h"

#include <gtest/gtest.h>

namespace {

// Finds the program that begins with `start` on a page in docs/, compiles it and runs it.
void runExample(const TempFolder& folder, const char* page, const char* start, const std::string& arguments = {})
{
    const std::string built = BUILT_LIBRARIES, program = folder / "program";
    writeFile(program + ".cpp", example(page, start));
    const std::string compile = COMPILE_COMMAND " -I\"" + std::filesystem::current_path().native() + "/src\" -o " +
        program + " " + program + ".cpp -L\"" + built + "\" -Wl,-rpath,\"" + built + "\" -lqvx -lq3dtk -lqvxcore";
    ASSERT_EQ(std::system(compile.c_str()), 0);
    ASSERT_EQ(std::system(("cd " + folder.path().native() + " && ./program " + arguments).c_str()), 0);
}

}

TEST(Docs, examplesPublishAndChangeModels)
{
    const TempFolder folder;
    std::filesystem::copy("samples/planks.png", folder.path());
    runExample(folder, "publishing-models.md", "#include \"qvx/qvx.h\"");
    runExample(folder, "editing-packages.md", "#include \"qvx/qvx.h\"\n#include \"qvxcore/BufferInputStream.h\"",
        "tables.qvx red.qvx");

    QVXPackageReader reader(fileOf(folder / "red.qvx"), {});
    QVXSection& tables = *reader.getManifest()->sections().at(0);
    tables.readDescriptor(nullptr);
    std::vector<float> colors;
    const ModelStream model(tables.findResourcesByRole(roles::graphics3d).get()->getInputStream(), [&](auto& opcode) {
        if (const auto* const shell = dynamic_cast<const TK_Shell*>(&opcode))
            colors.assign(shell->face_colors.floats.begin(), shell->face_colors.floats.end());
    });
    EXPECT_EQ(model.status, TK_Finished);
    EXPECT_EQ(colors, (std::vector<float>{1, 0, 0}));
}

TEST(Docs, exampleProgramsCompileAndRun)
{
    const TempFolder folder;
    runExample(folder, "publishing-models.md", "#include \"qvx/publisher/Model.h\"");
    runExample(folder, "publishing-models.md", "#include \"qvx/package/SpecialResources.h\"");
    runExample(folder, "editing-packages.md", "#include \"qvx/qvx.h\"\n\n#include <iostream>\n#include <memory>\n\n",
        "house.qvxx Estate");
    runExample(folder, "editing-packages.md", "#include", "all.qvx roof.qvx house.qvxx");

    QVXPackageReader reader(fileOf(folder / "all.qvx"), {});
    const QVXManifest& manifest = *reader.getManifest();
    std::vector<QVXString> titles;
    for (QVXSection* const section : manifest.sections())
        titles.push_back(section->title());
    EXPECT_EQ(titles, (std::vector<QVXString>{u"Roof", u"Estate", u"Estate"}));

    QVXSection& plan = *manifest.sections().at(2);
    plan.readDescriptor(nullptr);
    QVXContent& library =
        *plan.getContentDefinition(plan.findResourcesByRole(roles::contentDefinition).get(), nullptr, true);
    const auto* const door = library.all<QVXObject>().find(u"front-door");
    ASSERT_TRUE(door);
    EXPECT_EQ(library.all<QVXGroup>().find(u"entrance")->members,
        std::vector<QVXContentElement*>{library.findElement(u"front-door")});
    EXPECT_EQ(door->entity()->classes.at(0)->id(), u"door");
    ASSERT_EQ(library.all<QVXInstance>().size(), 1u);
    EXPECT_EQ(library.all<QVXInstance>().sorted()[0]->renderable, door);
}
