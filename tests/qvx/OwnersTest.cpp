#include "Packages.h"

#include "MessageOf.h"
#include "qvx/presentation/PresentationResources.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace {

// One sheet and a library with a door.
void writeHouse(bool xps, const std::string& path)
{
    const auto writer = writerOf(xps, path);
    QVXContent* const library = writer->getContentManager()->addContent(u"library");
    library->addObject(library->addEntity(u"door"), nullptr, u"front-door");
    writer->addSection(sheet(1, u"library").release());
    write(*writer);
}

QVXSection& firstSheetOf(QVXPackageReader& reader)
{
    QVXSection& section = *reader.getManifest()->sections().at(0);
    section.readDescriptor(nullptr);
    return section;
}

QVXResource* thumbnailOf(QVXSection& section) { return section.findResourcesByRole(roles::thumbnail).get(); }

}

TEST(Owners, keepThePackageOpenThatTheirThingsCameFrom)
{
    const TempFolder folder;
    for (const int forms : {0, 1, 2, 3}) {
        SCOPED_TRACE(forms);
        writeHouse(forms & 1, folder / "first");
        auto reader = std::make_unique<QVXPackageReader>(fileOf(folder / "first"), QVXString());
        QVXSection& old = firstSheetOf(*reader);
        QVXContent* const library = reader->getManifest()->contentManager()->getContent(u"library");
        const auto writer = writerOf(forms & 2, folder / "second");
        auto section = sheet(2);
        section->removeResource(thumbnailOf(*section), true);
        QVXResource* const thumbnail = old.removeResource(thumbnailOf(old), false);
        thumbnail->setHRef(u"renamed");
        section->addResource(thumbnail, true, true, true, nullptr);
        writer->addSection(section.release());
        writer->getContentManager()->insertContent(library);
        reader = nullptr;
        write(*writer);

        QVXPackageReader second(fileOf(folder / "second"), {});
        EXPECT_EQ(allOf(thumbnailOf(firstSheetOf(second))->getInputStream()), pixel);
        QVXContent* const copy = second.getManifest()->contentManager()->getContent(u"library");
        copy->load(nullptr, QVXContentReader::allParts);
        EXPECT_TRUE(copy->findElement(u"front-door"));
        library->unload(false);
        library->load(nullptr, QVXContentReader::allParts); // from where it was, wherever it went since
        EXPECT_TRUE(library->findElement(u"front-door"));
    }
}

// Its old bytes never come back, not even when the new ones have been written already.
TEST(Owners, forgetWhatTheyReplaced)
{
    const TempFolder folder;
    writeHouse(false, folder / "first");
    QVXPackageReader reader(fileOf(folder / "first"), {});
    QVXSection& section = firstSheetOf(reader);
    thumbnailOf(section)->setInputStream(streamOf("new"), 3);
    for (const bool again : {false, true}) {
        const auto writer = writerOf(false, folder / "second");
        writer->addSection(&section);
        if (again)
            EXPECT_THROW(write(*writer), QVXUnexpectedException);
        else
            write(*writer);
        QVXPackageReader second(fileOf(folder / "second"), {});
        EXPECT_EQ(allOf(thumbnailOf(firstSheetOf(second))->getInputStream()), "new");
    }
}
