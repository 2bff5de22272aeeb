#include "Packages.h"

#include "Example.h"
#include "qvxcore/PackageFileDescriptor.h"
#include "qvxcore/ZipStreams.h"

#include <gtest/gtest.h>

// The pages hold readers of their own, which must find what was written.
TEST(PackagePages, areEnoughToReadPackages)
{
    const TempFolder folder;
    const std::string path = folder / "package", program = folder / "read.py";
    for (const bool xps : {false, true}) {
        writeFile(program, example(xps ? "xps-package.md" : "package.md", "import sys, zipfile"));
        for (const std::string password : {"", "secret"}) {
            SCOPED_TRACE((xps ? "XPS " : "") + password);
            const auto writer = writerOf(xps, path, password.empty() ? u"" : u"secret");
            fill(*writer);
            write(*writer);
            const std::string inPage = std::to_string(xps && password.empty() ? 2 : fragment(1).size());
            std::string expected = "For all sheets\n  metadata 100000\n";
            for (const char* const title : {"Sheet 1", "Sheet 2"})
                expected += std::string(title) + "\n  2d streaming graphics " + inPage +
                    "\n  raster overlay 69\n  thumbnail 69\n";
            EXPECT_EQ(outputOf("python3 " + program + " " + path + " '" + password + "'"), expected);
        }
    }
}

TEST(PackagePages, showDocumentsAsTheyAreRead)
{
    const TempFolder folder;
    const std::string path = folder / "package";
    {
        QVXPackageFileDescriptor archive(fileOf(path), 9, 6, 0);
        archive.open();
        for (const auto& [name, bytes] : {std::pair("manifest.xml", example("package.md", "<qvx:Manifest")),
                 {"folio_1\\descriptor.xml", example("package.md", "<Folio:Page")}, {"folio_1\\notes.txt", "notes"}}) {
            const std::unique_ptr<QVXOutputStream> entry(archive.zip(name, 9, {}, true));
            entry->write(bytes.data(), bytes.size());
        }
        archive.close();
    }
    QVXPackageReader reader(fileOf(path), {});
    QVXManifest& manifest = *reader.getManifest();
    EXPECT_TRUE(manifest.contentManager()->getContent(u"library"));
    auto* const sheet = dynamic_cast<QVXFolioSection*>(manifest.sections().at(0));
    ASSERT_TRUE(sheet);
    sheet->readDescriptor(nullptr);
    EXPECT_EQ(sheet->paper()->width, 4);
    QVXResource* const notes = sheet->findResourceByObjectID(u"notes");
    ASSERT_TRUE(notes);
    EXPECT_EQ(notes->title(), u"Notes");
    EXPECT_EQ(allOf(notes->getInputStream()), "notes");
}
