#include "host/api/Paths.h"
#include "host/runtime/Folders.h"
#include "host/runtime/Text.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

// The file extensions of each plot format. The host's own devices use the first one.
const std::vector<ZqText> plotFormats[] = {{u".pdf"}, {u".ps", u".eps"}, {u".qvx"}, {u".qvxx", u".xps"}};

// Follows links, so that the extension of the file itself counts.
bool endsWithAny(ZqText path, const std::vector<ZqText>& extensions)
{
    const ZqString name = zqLower(zqFollowLinks(path));
    return std::ranges::any_of(
        extensions, [&name](ZqText extension) { return name.ends_with(zqLower(ZqString(extension))); });
}

}

bool CKqUiPathname::Parse(ZqText path)
{
    path_ = path;
    return !GetBasename().empty();
}

ZqString CKqUiPathname::GetFullPath() const { return path_; }
ZqString CKqUiPathname::GetBasename() const { return path_.substr(path_.rfind(u'/') + 1); }

ZqString CKqUiPathname::GetFilename() const
{
    const ZqString name = GetBasename();
    return name.substr(0, name.rfind(u'.'));
}

ZqString CKqUiPathname::GetExtension() const
{
    const ZqString name = GetBasename();
    const size_t dot = name.rfind(u'.');
    return dot == ZqString::npos ? ZqString() : name.substr(dot + 1);
}

std::filesystem::path zqNativePath(ZqText path) { return QVXCore::toUtf8(path); }

bool zqIsSameFile(ZqText a, ZqText b)
{
    std::error_code ignored;
    std::filesystem::path one = absolute(zqNativePath(a), ignored), other = absolute(zqNativePath(b), ignored);
    if (one == other) return true;
    one = weakly_canonical(one, ignored);
    other = weakly_canonical(other, ignored);
    if (one.empty() || other.empty()) return false;
    if (one == other) return true;
    // The same folder can be mounted in two places, and its file system may ignore letter case. But hard links in two
    // folders count as different files, because saving one of them replaces only that one.
    return equivalent(one, other, ignored) && equivalent(one.parent_path(), other.parent_path(), ignored) &&
        zqStricmp(QVXCore::toUtf16(one.filename().native()), QVXCore::toUtf16(other.filename().native())) == 0;
}

ZqFileState ZqFileState::of(ZqText path)
{
    const std::filesystem::path name = zqNativePath(path);
    struct stat file {};
    if (stat(name.c_str(), &file) != 0) return {};
    // If somebody else has just saved a file on a network share, stat may return its old state for up to a minute. The
    // current state is only known after the file was opened and its state was requested from the server. Pipes and
    // devices are not opened, because that can have side effects.
    const int opened = S_ISREG(file.st_mode) ? open(name.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC) : -1;
    if (opened >= 0) {
        struct statx ignored;
        statx(opened, "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &ignored);
        fstat(opened, &file);
        close(opened);
    }
    constexpr int64_t second = 1'000'000'000;
    return {file.st_dev, file.st_ino, file.st_size, file.st_mtim.tv_sec * second + file.st_mtim.tv_nsec};
}

ZqString zqFollowLinks(ZqText path)
{
    constexpr int maxLinks = 40; // links can form a circle
    std::error_code ignored;
    std::filesystem::path file = zqNativePath(path);
    for (int i = 0; i < maxLinks && is_symlink(file, ignored); ++i)
        file = file.parent_path() / read_symlink(file, ignored);
    return QVXCore::toUtf16(file.native());
}

bool zqMayHoldPlots(ZqText path) { return !endsWithAny(path, {u".krt", u".krx", u".dsd", u".log"}); }

bool zqIsPlotFile(ZqText path, ZqText otherExtension)
{
    std::error_code ignored;
    const std::filesystem::file_status file = status(zqNativePath(path), ignored);
    if (is_block_file(file)) return false; // never write to a disk device
    const auto hasOneOf = [path](const auto& extensions) { return endsWithAny(path, extensions); };
    return is_other(file) || (!otherExtension.empty() && endsWithAny(path, {otherExtension})) ||
        endsWithAny(path, {u".plt", u".prn"}) || std::ranges::any_of(plotFormats, hasOneOf);
}

bool zqHasOtherFormatExtension(ZqText path, ZqText extension)
{
    return std::ranges::any_of(plotFormats,
        [=](const auto& format) { return zqStricmp(format.front(), extension) != 0 && endsWithAny(path, format); });
}

ZqString zqTempFileName(ZqText prefix, ZqText extension)
{
    static int counter = 0;
    ZqString name(prefix);
    std::replace(name.begin(), name.end(), u'/', u'_');
    name += host::numberText(++counter);
    if (!extension.empty() && extension.front() != u'.') name += u'.';
    return QVXCore::toUtf16((host::tempFolder() / "").native()) + name + ZqString(extension);
}

CProxyInet* CProxyInet::GetProxyInet() { return nullptr; }
