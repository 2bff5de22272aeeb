#include "publish/options/MRUList.h"
#include "publish/base/Files.h"
#include "publish/base/RegistryPaths.h"
#include "publish/base/Texts.h"
#include "publish/list/FolioNames.h"

#include <algorithm>
#include <utility>

namespace {

constexpr ZqText countName = u"MRU";

ZqString fileName(size_t index) { return u"File" + publish::numberText(index); }

}

bool CZqMRUStringList::AddItem(ZqText text)
{
    ZqString item(text); // a copy, because the text may be part of the item that is erased next
    const bool isNew = std::erase(items_, item) == 0;
    items_.insert(items_.begin(), std::move(item));
    current_ = 0;
    return isNew;
}

void CZqMRUStringList::DeleteAll()
{
    items_.clear();
    current_ = -1;
}

bool CZqMRUStringList::SetCurrent(int index)
{
    if (index < 0 || index >= GetMRUCount()) return false;
    current_ = index;
    return true;
}

ZqString CZqMRUStringList::GetAt(int index) const
{
    return index < 0 || index >= GetMRUCount() ? ZqString() : items_[size_t(index)];
}

bool CZqMRUList::Init()
{
    key_ = GetZqPublishRegPath() + u'\\' + section_;
    items_.clear();
    uint32_t count = 0;
    if (!ReadDlgRegKey(key_, countName, count)) return true;
    current_ = 0;
    const size_t last = std::min<size_t>(count, zqRegValues(ZqCurrentUser, key_).size()); // the count may be damaged
    for (size_t i = 0; i < last; ++i) {
        ZqString path;
        if (ReadZqPublishDlgRegKey(ZqCurrentUser, key_, fileName(i), path) && publish::pathExists(path))
            items_.push_back(path);
    }
    return true;
}

bool CZqMRUList::Release(bool save)
{
    const ZqArray<ZqString> files = std::exchange(items_, {});
    if (!save || key_.empty()) return true;
    zqRegDeleteKey(ZqCurrentUser, key_); // the old list may be longer
    if (!WriteDlgRegKey(key_, countName, uint32_t(files.size()))) return false;
    for (size_t i = 0; i < files.size(); ++i)
        WriteZqPublishDlgRegKey(ZqCurrentUser, key_, fileName(i), files[i]);
    return true;
}

bool CZqMRUList::AddItem(ZqText text)
{
    const bool isNew = CZqMRUStringList::AddItem(text);
    if (GetMRUCount() > limit_) items_.resize(size_t(std::max(limit_, 0)));
    return isNew;
}
