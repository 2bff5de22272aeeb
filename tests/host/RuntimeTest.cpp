#include "Example.h"
#include "HostFixture.h"
#include "host/editor/Commands.h"
#include "host/editor/Variables.h"
#include "host/runtime/Folders.h"
#include "host/runtime/TextFiles.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

bool isOnShare = false;
int lockedReads = 0; // how many of the next reads fail because another computer is saving the file

struct Shape : ZqRxObject {
    ZQRX(Shape);
};
struct Circle : Shape {
    ZQRX(Circle);
};

}

// The host calls these functions instead of those of the system. While isOnShare is true, stat returns an old size, as
// the system may do for files on network shares.
extern "C" int stat(const char* path, struct stat* file) noexcept
{
    const int result = fstatat(AT_FDCWD, path, file, 0);
    if (isOnShare) file->st_size = 1;
    return result;
}

extern "C" ssize_t pread(int file, void* buffer, size_t size, off_t position)
{
    if (lockedReads == 0) return syscall(SYS_pread64, file, buffer, size, position);
    --lockedReads;
    errno = EACCES;
    return -1;
}

ZqRxClass* Shape::desc() { return newZqRxClass(u"Shape", u"ZqRxObject"); }
ZqRxClass* Circle::desc() { return newZqRxClass(u"Circle", u"Shape"); }

class Runtime : public HostFixture {};

TEST_F(Runtime, classesFindTheirParentOnlyWhileItIsRegistered)
{
    const Circle circle;
    const ZqRxObject* object = &circle;
    EXPECT_EQ(zqrxCast<Shape>(object), nullptr); // there is no class Shape yet
    EXPECT_EQ(zqrxCast<Circle>(object), &circle);

    zqrxBuildClassHierarchy();
    EXPECT_EQ(zqrxCast<Shape>(object), &circle);
    EXPECT_EQ(zqrxCast<ZqEditorReactor>(object), nullptr);

    deleteZqRxClass(Shape::desc());
    EXPECT_EQ(Circle::desc()->parent, nullptr);
    auto* classes = zqrxCast<ZqRxDictionary>(zqrxSysRegistry()->at(u"ClassDictionary"));
    ASSERT_TRUE(classes);
    EXPECT_EQ(classes->at(u"Shape"), nullptr);
    EXPECT_EQ(classes->at(u"Circle"), Circle::desc());
    deleteZqRxClass(Circle::desc());
}

TEST_F(Runtime, reactorsCanBeAddedAndRemovedDuringIteration)
{
    auto* services = zqrxCast<ZqRxDictionary>(zqrxSysRegistry()->at(u"ServiceDictionary"));
    auto* kernel = services ? zqrxCast<ZqRxImpKernel>(services->at(u"KernelServices")) : nullptr;
    ASSERT_TRUE(kernel);
    const auto list = kernel->newReactorList();
    ZqRxObject first, second, third;
    for (ZqRxObject* reactor : {&first, &second, &first})
        list->add(reactor);
    EXPECT_EQ(list->count(), 2);

    const auto walk = list->newIterator();
    EXPECT_EQ(walk->object(), &first);
    list->remove(&second);
    list->add(&third);
    walk->next();
    EXPECT_TRUE(walk->done());
    EXPECT_EQ(list->count(), 2);
}

TEST_F(Runtime, settingsAreKeptForTheNextSession)
{
    const ZqText root = u"Software\\zqhost", odd = u"a=b% [c]\n\"ü\"";
    EXPECT_EQ(zqRegRead(ZqCurrentUser, u"Software\\zqhost\\Profiles", u""), ZqRegValue(u"Standard"));
    EXPECT_TRUE(zqRegWrite(ZqCurrentUser, u"Software\\zqhost\\A\\B", odd, ZqString(odd)));
    EXPECT_TRUE(zqRegWrite(ZqCurrentUser, u"software\\ZQHOST\\a", u"Number", 4294967295u));
    host::end();
    host::terminal().record = &printed;

    EXPECT_EQ(zqRegRead(ZqCurrentUser, u"Software\\zqhost\\A\\b", odd), ZqRegValue(ZqString(odd)));
    EXPECT_EQ(zqRegRead(ZqCurrentUser, u"Software\\zqhost\\A", u"NUMBER"), ZqRegValue(4294967295u));
    EXPECT_EQ(zqRegSubkeys(ZqCurrentUser, root), (ZqArray<ZqString>{u"Profiles", u"A"}));
    EXPECT_FALSE(zqRegDeleteKey(ZqCurrentUser, u"Software\\zqhost\\A"));
    EXPECT_TRUE(zqRegDeleteKey(ZqCurrentUser, u"Software\\zqhost\\A\\B"));
    EXPECT_TRUE(zqRegDeleteKey(ZqCurrentUser, u"Software\\zqhost\\A"));

    struct stat status;
    ASSERT_EQ(stat((folder / "home/registry").c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 07777, 0600u);
    ASSERT_EQ(stat((folder / "home").c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 07777, 0700u);
}

TEST_F(Runtime, damagedSettingsAreReportedAndSkipped)
{
    std::filesystem::create_directory(folder / "home");
    const std::string file = folder / "home/registry";
    writeFile(file, "; ours\n[A]\nx=1\nx\n=99999999999\n[A\\B]\n[A]\ny=\"2\"\nz=\"M\xFCller\"\n");
    EXPECT_EQ(zqRegValues(ZqCurrentUser, u"A"), (ZqArray<ZqString>{u"x", u"y"}));
    std::string messages;
    for (const char* line : {"1", "4", "5", "9"})
        messages += file + ":" + line + ": ignored, because this is not a setting\n";
    EXPECT_EQ(printed, messages);
    // Writing keeps the damaged lines, so that the user can repair them.
    EXPECT_TRUE(zqRegWrite(ZqCurrentUser, u"A", u"y", 3u));
    EXPECT_TRUE(readFile(file).starts_with("; ours\n[A]\nx=1\nx\n=99999999999\ny=3\nz=\"M\xFCller\"\n[A\\B]\n"))
        << readFile(file);
}

TEST_F(Runtime, modulesCanBeRegisteredInTheSettings)
{
    std::filesystem::create_directory(folder / "home");
    writeFile(folder / "home/registry", example("zqhost.md", "[Software"));
    EXPECT_EQ(zqrxReadRegisteredSpecialModules(u"Modules"), ZqArray<ZqString>{u"/opt/checks/libchecks.so"});
}

TEST_F(Runtime, settingsThatCannotBeSavedAreReported)
{
    writeFile(folder / "home", "a file in the place of the folder");
    EXPECT_FALSE(zqRegWrite(ZqCurrentUser, u"A", u"x", 1u));
    EXPECT_EQ(printed, "Settings cannot be saved: " + (folder / "home/registry") + ": Not a directory\n");
    EXPECT_TRUE(host::setVariableText(u"AUTOMATICPUB", u"1"));
    EXPECT_EQ(host::variableText(u"AUTOMATICPUB"), u"1");
    EXPECT_TRUE(host::commands().isResultIncomplete); // the next session will not have this value
}

TEST_F(Runtime, copiedSettingsUseTheirNewFolder)
{
    std::filesystem::create_directory(folder / "home");
    writeFile(folder / "home/registry",
        "[Software\\zqhost]\nRoamableRootFolder=\"/home/anna\"\n"
        "[Software\\zqhost\\Profiles]\n=\"Standard\"\n");
    EXPECT_EQ(zqRegRead(ZqCurrentUser, u"Software\\zqhost", u"RoamableRootFolder"), ZqRegValue(path("home")));
}

TEST_F(Runtime, settingsOfOtherProcessesAreKept)
{
    const std::string file = folder / "home/registry";
    EXPECT_TRUE(zqRegWrite(ZqCurrentUser, u"A", u"x", 1u));
    writeFile(file, readFile(file) + "[B]\ny=2\n"); // written by another process of the host
    EXPECT_TRUE(zqRegWrite(ZqCurrentUser, u"A", u"x", 3u));
    EXPECT_TRUE(readFile(file).ends_with("[A]\nx=3\n[B]\ny=2\n"));

    std::filesystem::resize_file(file, 100 << 20); // too large to be read
    EXPECT_FALSE(zqRegWrite(ZqCurrentUser, u"A", u"x", 4u));
    EXPECT_EQ(std::filesystem::file_size(file), 100u << 20);
    const std::string byEditor("\xFF\xFE[\0A\0]\0\n\0x\0=\0001\0", 16); // in UTF-16
    writeFile(file, byEditor);
    EXPECT_FALSE(zqRegWrite(ZqCurrentUser, u"A", u"x", 4u));
    EXPECT_EQ(readFile(file), byEditor);
    EXPECT_EQ(zqRegRead(ZqCurrentUser, u"B", u"y"), ZqRegValue(2u)); // from the last successful read
    EXPECT_EQ(zqRegRead(ZqCurrentUser, u"A", u"x"), ZqRegValue(4u)); // kept in memory only
    writeFile(file, "[B]\ny=2\n");
    EXPECT_TRUE(zqRegWrite(ZqCurrentUser, u"A", u"z", 5u));
    EXPECT_TRUE(readFile(file).starts_with("[B]\ny=2\n") && readFile(file).ends_with("[A]\nx=4\nz=5\n"));

    writeFile(file, byEditor);
    EXPECT_FALSE(zqRegWrite(ZqCurrentUser, u"A", u"x", 6u));
    writeFile(file, "[B]\ny=7\n"); // the user has corrected the file
    zqRegRefresh();
    EXPECT_EQ(zqRegRead(ZqCurrentUser, u"B", u"y"), ZqRegValue(7u));
    EXPECT_TRUE(readFile(file).ends_with("[A]\nx=6\n")) << readFile(file);
}

TEST_F(Runtime, settingsCanBeDeletedWhileTheHostRuns)
{
    EXPECT_TRUE(host::setVariableText(u"AUTOMATICPUB", u"0"));
    std::filesystem::remove(folder / "home/registry");
    EXPECT_TRUE(host::setVariableText(u"AUTOMATICPUB", u"1"));
    EXPECT_EQ(host::variableText(u"AUTOMATICPUB"), u"1");
}

TEST_F(Runtime, onlyAbandonedTemporaryFoldersAreRemovedAndLostOnesReplaced)
{
    const SystemTempFolder all;
    const std::filesystem::path first = host::tempFolder();
    std::filesystem::create_directories(std::filesystem::path(first).replace_extension("killed") / "inside");
    std::filesystem::create_directory(all / "zqhost.backup");          // not created by the host
    std::filesystem::create_directory(all / "zqhost-temp.other.used"); // by another computer, which may still run
    std::filesystem::create_directory(all / "zqhost-temp.other.old");
    const auto now = std::filesystem::file_time_type::clock::now();
    std::filesystem::last_write_time(all / "zqhost-temp.other.old", now - std::chrono::days(31));
    host::removeLeftFolders();
    EXPECT_EQ(all.files(), 3u);
    EXPECT_TRUE(exists(first));

    std::filesystem::remove_all(first);
    EXPECT_TRUE(exists(zqNativePath(zqTempFileName(u"plot", u"pdf")).parent_path()));
    setenv("TMP", (all / "gone").c_str(), 1);
    std::filesystem::remove_all(host::tempFolder());
    EXPECT_TRUE(exists(host::tempFolder())); // falls back to another place
    setenv("TMP", "/proc", 1);
    std::filesystem::remove_all(host::tempFolder());
    EXPECT_FALSE(std::ofstream(zqNativePath(zqTempFileName(u"plot", u"pdf")))); // not even in the working folder
    EXPECT_NE(printed.find("No folder for temporary files can be created in /proc: "), printed.npos);
}

TEST_F(Runtime, temporaryFilesAreDeletedAtTheEnd)
{
    const ZqString name = zqTempFileName(u"a/b", u".krt");
    const std::filesystem::path path = zqNativePath(name);
    writeFile(path, "text");
    EXPECT_NE(zqTempFileName(u"a/b", u"krt"), name);
    EXPECT_EQ(path.extension(), ".krt");
    EXPECT_TRUE(exists(path));
    host::end();
    EXPECT_FALSE(exists(path.parent_path()));
}

TEST_F(Runtime, filesAreRecognisedThroughSymbolicLinks)
{
    const ZqString plan = path("plan.krt"), link = path("link/plan.krt");
    std::filesystem::create_directory(folder / "real");
    std::filesystem::create_directory_symlink(folder.path(), folder / "link");
    EXPECT_TRUE(zqIsSameFile(plan, link)); // the file does not exist yet
    EXPECT_FALSE(ZqFileState::of(plan).exists());

    writeFile(folder / "plan.krt", "old");
    const ZqFileState before = ZqFileState::of(plan);
    EXPECT_TRUE(zqIsSameFile(plan, link));
    EXPECT_TRUE(zqIsSameFile(plan, path("real/../plan.krt")));
    // Some tools copy folders with hard links.
    std::filesystem::create_hard_link(folder / "plan.krt", folder / "real/plan.krt");
    EXPECT_FALSE(zqIsSameFile(plan, path("real/plan.krt")));
    EXPECT_TRUE(ZqFileState::of(link) == before);
    writeFile(folder / "new", "new"); // many programs save files in this way
    std::filesystem::rename(folder / "new", folder / "plan.krt");
    EXPECT_FALSE(ZqFileState::of(plan) == before);
}

TEST_F(Runtime, currentStatesOfFilesOnSharesAreFound)
{
    writeFile(folder / "plan.krt", "new");
    isOnShare = true;
    EXPECT_EQ(ZqFileState::of(path("plan.krt")).size, 3);
    isOnShare = false;
}

TEST_F(Runtime, filesAreReadWhenAnotherComputerHasSavedThem)
{
    writeFile(folder / "plan.krt", "new");
    lockedReads = 2;
    EXPECT_EQ(host::wholeFile(path("plan.krt"), 10), "new");
}
