#include "publish/list/SheetFiles.h"
#include "PublishFixture.h"

using SheetFiles = PublishFixture;

TEST_F(SheetFiles, sheetsWithTheSameTitleGetDifferentFileNames)
{
    ZqPlDSDData list;
    list.sheetType = list.devices;
    list.projectPath = path("");
    list.entries.resize(3);
    for (ZqPlDSDEntry& sheet : list.entries)
        sheet.title = u"A-1.1";
    const struct {
        ZqText extensions[3]; // empty: unknown, because the sheet has failed; "none": the sheet needs no file
        ZqText files[3];
    } cases[] = {
        {{u".ps", u".ps", u".ps"}, {u"A-1.1.ps", u"A-1.1-2.ps", u"A-1.1-3.ps"}},
        {{u".ps", u".pdf", u".PS"}, {u"A-1.1.ps", u"A-1.1.pdf", u"A-1.1-3.PS"}},
        {{u"", u".pdf", u".ps"}, {u"", u"A-1.1-2.pdf", u"A-1.1-3.ps"}},
        {{u".ps", u"", u".pdf"}, {u"A-1.1.ps", u"", u"A-1.1-3.pdf"}},
        {{u"none", u".pdf", u".ps"}, {u"", u"A-1.1.pdf", u"A-1.1.ps"}},
    };
    for (const auto& [extensions, files] : cases) {
        publish::SheetFiles names(list);
        for (size_t i = 0; i < 3; ++i) {
            if (extensions[i] == u"none") names.assignNone(i);
            if (files[i].empty()) continue;
            EXPECT_EQ(names.assign(i, list.projectPath + u"A-1.1" + ZqString(extensions[i])),
                list.projectPath + ZqString(files[i]));
        }
    }
}

TEST_F(SheetFiles, sheetsNeverShareAFileThroughLinksOrReactors)
{
    writeFile(folder / "old.pdf", "");
    std::filesystem::create_symlink("old.pdf", folder / "link.pdf");
    ZqPlDSDData list;
    list.sheetType = list.pdfFiles;
    list.projectPath = path("");
    list.entries.resize(4);
    for (size_t i = 0; i < 4; ++i)
        list.entries[i].title = std::array{u"link", u"old", u"old-2", u"other"}[i];
    publish::SheetFiles names(list);
    const ZqString link = path("link.pdf"), device = u"/dev/null";
    EXPECT_EQ(names.assign(0, link), link);
    EXPECT_EQ(names.assign(1, path("old.pdf")), path("old-3.pdf"));
    EXPECT_EQ(names.reassign(path("old-3.pdf"), path("other.pdf")), path("other.pdf"));
    EXPECT_EQ(names.assign(2, path("old-2.pdf")), path("old-2.pdf"));
    EXPECT_EQ(names.assign(3, path("other.pdf")), path("other-2.pdf"));
    EXPECT_EQ(names.reassign(path("other-2.pdf"), path("other-2.pdf")), path("other-2.pdf"));
    EXPECT_EQ(names.reassign(path("other-2.pdf"), device), device);
    EXPECT_EQ(names.reassign(device, device), device);
}
