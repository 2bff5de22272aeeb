#include "export3d/PackageOutput.h"
#include "WriteLimit.h"
#include "export3d/ModelOutput.h"
#include "export3d/ObjectStream.h"
#include "host/PdfPage.h"
#include "host/testing/HostFixture.h"
#include "qvx/package/reader/PackageReader.h"

using namespace QVXToolkit;

namespace {

class PackageOutputTest : public HostFixture {
protected:
    // With so many lines in it.
    bool write(const std::string& name, int lines)
    {
        PackageOutput package(path(name), u"Lines", drawing_, {});
        ModelOutput model(package.model());
        Zq3dQvxObjectStream entity(model);
        const ZqArray<ZqDbObjectId> noPath;
        entity.beginEntity(nullptr, noPath);
        for (int i = 0; i < lines; ++i)
            entity.segment({}, {double(std::rand()), double(i), 1}, {});
        entity.endEntity();
        return package.finish();
    }
    int kindOf(const std::string& name) const
    {
        QVXPackageReader reader(QVXCore::QVXFile(path(name).c_str()), u"");
        QVXPackageReader::PackageInfo info;
        reader.getPackageInfo(info);
        return info.kind;
    }

private:
    ZqDbDatabase drawing_;
};

}

TEST_F(PackageOutputTest, hasTheFormThatItsNameAsksFor)
{
    for (const char* const name : {"a.qvx", "a", "a.QVXX", "a.b.qvxx"}) {
        EXPECT_TRUE(write(name, 1)) << name;
        const bool isXps = std::string_view(name).size() > 5;
        EXPECT_EQ(kindOf(name), isXps ? QVXPackageReader::eQVXXPackage : QVXPackageReader::eQVX6Package) << name;
    }
}

TEST_F(PackageOutputTest, leavesAnOlderFileWhenItFails)
{
    for (const char* const name : {"a.qvx", "a.qvxx"}) {
        ASSERT_TRUE(write(name, 1));
        const std::string before = readFile(folder / name);
        const std::size_t files = folder.files();
        for (const rlim_t room : {1'000, 100'000}) {
            const WriteLimit fullDisk(room);
            EXPECT_FALSE(write(name, 20'000)) << name;
        }
        EXPECT_EQ(readFile(folder / name), before);
        EXPECT_EQ(folder.files(), files);
    }
}

TEST_F(PackageOutputTest, showsAPageToViewersWithoutModels)
{
    ASSERT_TRUE(write("a.qvxx", 1));
    std::filesystem::copy_file(folder / "a.qvxx", folder / "a.xps");
    const std::string seen = xpsText(folder / "a.xps");
    EXPECT_NE(seen.find("This package holds a 3D model"), std::string::npos) << seen;
}
