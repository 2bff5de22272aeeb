// Writes finished pages to a file.
#pragma once

#include "host/plot/DisplayList.h"

#include <functional>
#include <memory>
#include <string>

namespace host {

// The file is created or replaced only when finish() succeeds. After a function has failed and returned false, all
// further calls return false, too.
class PageSink {
public:
    virtual ~PageSink() = default;

    std::function<bool()> isCancelled; // polled while writing; true makes the current call fail

    virtual bool addPage(const DisplayList& page) = 0;
    virtual bool finish() = 0;

protected:
    bool shouldStop() const { return isCancelled && isCancelled(); }
};

// These return null if the file cannot be created.
std::unique_ptr<PageSink> newPdfSink(const std::string& path);
std::unique_ptr<PageSink> newPostScriptSink(const std::string& path);

}
