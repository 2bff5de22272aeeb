#include "Packages.h"

#include <gtest/gtest.h>

namespace {

std::ptrdiff_t openFiles()
{
    using Files = std::filesystem::directory_iterator;
    return std::distance(Files("/proc/self/fd"), Files());
}

}

TEST(PackageReader, cachesWholeEntriesWithoutKeepingFilesOpen)
{
    const SystemTempFolder folder;
    const auto writer = writerOf(false, folder / "package");
    fill(*writer);
    write(*writer);
    QVXPackageReader reader(fileOf(folder / "package"), {});
    QVXSection& shared = *reader.getManifest()->globalSections().front();
    shared.readDescriptor(nullptr);
    QVXResource& resource = *shared.findResourcesByRole(u"metadata").get();
    const std::string text(100'000, 'x');

    char start[10];
    EXPECT_EQ(std::unique_ptr<QVXInputStream>(resource.getInputStream(true))->read(start, 10), 10u); // only the start
    EXPECT_EQ(readAll(resource.getInputStream(true)), text);
    EXPECT_EQ(folder.files(), 2u); // the package and the copy

    const std::ptrdiff_t before = openFiles();
    std::vector<std::unique_ptr<QVXInputStream>> waiting;
    for (int i = 0; i < 100; ++i)
        waiting.emplace_back(resource.getInputStream(true));
    EXPECT_EQ(openFiles(), before);
    for (std::unique_ptr<QVXInputStream>& stream : waiting)
        EXPECT_EQ(readAll(stream.release()), text);
}
