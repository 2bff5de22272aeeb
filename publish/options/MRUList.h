// Lists of recently used texts and files, the latest first.
#pragma once

#include "host/api/Types.h"

class CZqMRUStringList {
public:
    virtual ~CZqMRUStringList() = default;

    virtual bool AddItem(ZqText text); // puts it first; false if it was already in the list
    void DeleteAll();

    bool SetCurrent(int index); // false when there is none
    int GetCurrentIndex() const { return current_; }
    ZqString GetCurrent() const { return GetAt(current_); }
    ZqString GetAt(int index) const; // empty when there is none
    int GetMRUCount() const { return int(items_.size()); }

protected:
    ZqArray<ZqString> items_;
    int current_ = -1;
};

// Recently used files, stored in a section of the publish dialog's registry key. Call Init first, and Release(true) to
// save the list.
class CZqMRUList : public CZqMRUStringList {
public:
    CZqMRUList(ZqText section, int limit) : limit_(limit), section_(section) {}

    bool Init(); // skips files that no longer exist
    bool Release(bool save);
    bool AddItem(ZqText text) override;

private:
    int limit_;
    ZqString section_;
    ZqString key_;
};
