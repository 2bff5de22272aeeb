#include "export3d/PackageOutput.h"
#include "HostFixture.h"
#include "WriteLimit.h"
#include "export3d/ModelOutput.h"
#include "export3d/ObjectStream.h"
#include "host/PdfPage.h"
#include "qvx/package/Manifest.h"
#include "qvx/package/reader/PackageReader.h"

using namespace publish;

using namespace QVXToolkit;

namespace {

class PackageOutputTest : public HostFixture {
protected:
    // Writes a model with this number of lines. It is cancelled after it has asked `questions` times whether to
    // continue.
    bool write(const std::string& name, int lines, int questions = 9)
    try {
        PackageOutput package(path(name), u"Lines", drawing_, {});
        ModelOutput model(package.model());
        Zq3dQvxObjectStream entity(model);
        const ZqArray<ZqDbObjectId> noPath;
        entity.beginEntity(nullptr, noPath);
        for (int i = 0; i < lines; ++i)
            entity.segment({}, {double(std::rand()), double(i), 1}, {});
        entity.endEntity();
        return package.finish([&questions] { return questions-- > 0; });
    } catch (const QVXCore::QVXException&) {
        return false;
    }
    int kindOf(const std::string& name) const
    {
        QVXPackageReader reader(QVXCore::QVXFile(path(name).c_str()), u"");
        QVXPackageReader::PackageInfo info;
        reader.getPackageInfo(info);
        return info.kind;
    }

    std::string descriptorOf(const std::string& name) const
    {
        QVXPackageReader reader(QVXCore::QVXFile(path(name).c_str()), u"");
        auto descriptor = reader.getManifest()->sections().at(0)->findResourcesByRole(u"descriptor");
        const std::unique_ptr<QVXCore::QVXInputStream> stream(descriptor.get()->getInputStream());
        std::string text(stream->available(), '\0');
        stream->read(text.data(), text.size());
        return text;
    }

    ZqDbDatabase drawing_;
};

}

TEST_F(PackageOutputTest, formatDependsOnTheFileExtension)
{
    for (const char* const name : {"a.qvx", "a", "a.QVXX", "a.b.qvxx"}) {
        EXPECT_TRUE(write(name, 1)) << name;
        const bool isXps = std::string_view(name).size() > 5;
        EXPECT_EQ(kindOf(name), isXps ? QVXPackageReader::eQVXXPackage : QVXPackageReader::eQVX6Package) << name;
    }
}

TEST_F(PackageOutputTest, keepsTheOldFileWhenItFails)
{
    for (const char* const name : {"a.qvx", "a.qvxx"}) {
        ASSERT_TRUE(write(name, 1));
        const std::string before = readFile(folder / name);
        const std::size_t files = folder.files();
        for (const rlim_t room : {1'000, 100'000}) {
            const WriteLimit fullDisk(room);
            EXPECT_FALSE(write(name, 20'000)) << name;
        }
        int questions = 0;
        for (; !write(name, 2, questions); ++questions) {
            EXPECT_EQ(readFile(folder / name), before);
            EXPECT_EQ(folder.files(), files);
        }
        EXPECT_GT(questions, 3) << "Users must be able to cancel while the file is written, and before it is replaced";
        EXPECT_NE(readFile(folder / name), before);
    }
}

TEST_F(PackageOutputTest, hasAPageForViewersWithout3D)
{
    ASSERT_TRUE(write("a.qvxx", 1));
    std::filesystem::copy_file(folder / "a.qvxx", folder / "a.xps");
    const std::string seen = xpsText(folder / "a.xps");
    EXPECT_NE(seen.find("This package holds a 3D model"), std::string::npos) << seen;
}

TEST_F(PackageOutputTest, containsUnitsAndHomeView)
{
    for (const auto& [inDrawing, inModel] :
        {std::pair("mm", "mm"), {"cm", "cm"}, {"m", "m"}, {"inches", "in"}, {"feet", "ft"}}) {
        writeFile(folder / "a.krt",
            std::string("<drawing version=\"1\" units=\"") + inDrawing +
                "\"><layout name=\"Model\"><homeview target=\"1 2 3\" direction=\"0 -1 0\" distance=\"10\" "
                "height=\"4\"/></layout></drawing>");
        ASSERT_EQ(drawing_.readKrtFile(path("a.krt")), zqOk);
        ASSERT_TRUE(write("a.qvx", 1));
        const std::string descriptor = descriptorOf("a.qvx");
        EXPECT_NE(descriptor.find(std::string("Units type=\"") + inModel + "\""), descriptor.npos) << descriptor;
        EXPECT_NE(descriptor.find("HomeCameraPosition\" value=\"1 3 8\""), descriptor.npos) << descriptor;
        EXPECT_NE(descriptor.find("HomeCameraTarget\" value=\"1 3 -2\""), descriptor.npos) << descriptor;
    }
}
