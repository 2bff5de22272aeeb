// The texts used last, the latest first.
#pragma once

#include "host/api/Types.h"

class CZqMRUStringList {
public:
    virtual ~CZqMRUStringList() = default;

    virtual bool AddItem(ZqText text); // false when it was there already; it comes first either way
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

// Files, kept in a section of the publish dialog's settings. Call Init first, and Release to keep what was added.
class CZqMRUList : public CZqMRUStringList {
public:
    CZqMRUList(ZqText section, int limit) : limit_(limit), section_(section) {}

    bool Init(); // leaves out files that are gone
    bool Release(bool save);
    bool AddItem(ZqText text) override;

private:
    int limit_;
    ZqString section_;
    ZqString key_;
};
