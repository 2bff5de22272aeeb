// Makes a file of finished pages.
#pragma once

#include "host/plot/DisplayList.h"

#include <functional>
#include <memory>
#include <string>

namespace host {

// The file appears, or replaces the old one, when finish succeeds; else nothing has changed. Each operation answers
// false when it failed, and so does each one after it.
class PageSink {
public:
    virtual ~PageSink() = default;

    std::function<bool()> isUnwanted; // asked on the way; true makes what runs fail
    bool goesOn = false;              // set before the first page when others follow

    virtual bool addPage(const DisplayList& page) = 0;
    virtual bool finish() = 0;

protected:
    bool stops() const { return isUnwanted && isUnwanted(); }
};

// Null when there can be no such file.
std::unique_ptr<PageSink> newPdfSink(const std::string& path);
std::unique_ptr<PageSink> newPostScriptSink(const std::string& path);

}
