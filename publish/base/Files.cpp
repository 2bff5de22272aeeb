#include "publish/base/Files.h"
#include "host/api/Document.h"
#include "host/api/Paths.h"

#include <unistd.h>

void PathAddAndFixSlash(ZqString& folder)
{
    if (!folder.empty() && folder.back() != u'/') folder += u'/';
}

bool IsUrl(ZqText text) { return zqdbHostApplicationServices()->isURL(text); }

bool IsFtpUrl(ZqText text)
{
    constexpr ZqText scheme = u"ftp://";
    return text.size() > scheme.size() && zqStricmp(text.substr(0, scheme.size()), scheme) == 0;
}

bool IsFileReadOnly(ZqText path)
{
    using std::filesystem::perms;
    const std::filesystem::path file = zqNativePath(path);
    std::error_code ignored;
    const auto status = std::filesystem::status(file, ignored);
    if (!std::filesystem::exists(status)) return false;
    constexpr perms writing = perms::owner_write | perms::group_write | perms::others_write;
    return (status.permissions() & writing) == perms::none || access(file.c_str(), W_OK) != 0;
}

bool IsValidPath(ZqText path)
{
    CKqUiPathname name;
    return name.Parse(path) && publish::isFolder(path.substr(0, path.rfind(u'/') + 1));
}

bool publish::pathExists(ZqText path)
{
    std::error_code ignored;
    return std::filesystem::exists(zqNativePath(path), ignored);
}

bool publish::isFolder(ZqText path)
{
    std::error_code ignored;
    return std::filesystem::is_directory(zqNativePath(path), ignored);
}

bool publish::isDeviceOrPipe(ZqText path)
{
    std::error_code ignored;
    return is_other(zqNativePath(path), ignored);
}

bool publish::wouldReplaceFile(ZqText path) { return pathExists(path) && !isDeviceOrPipe(path); }

bool publish::isSameFile(ZqText a, ZqText b)
{
    return zqIsSameFile(a, b) || (zqStricmp(a, b) == 0 && !(pathExists(a) && pathExists(b)));
}
