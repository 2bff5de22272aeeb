// An entry of an open package, for something that came out of it and still has its bytes there. It keeps the package
// open, also without the reader, and is found by the name that it has in that package, whatever the thing is called
// since.
#pragma once

#include "qvxcore/InputStream.h"
#include "qvxcore/String.h"

#include <memory>

namespace QVXToolkit {

class QVXPackageReader;
struct OpenPackage;

class StoredEntry {
public:
    StoredEntry() = default;
    StoredEntry(QVXPackageReader* reader); // without a reader it is in no package

    explicit operator bool() const { return package_ != nullptr; }
    QVXPackageReader* reader() const;                 // null once that is gone
    std::shared_ptr<QVXPackageReader> reopen() const; // takes its place for as long as it lives
    const QVXCore::QVXString& password() const;

    bool isOfOnePackageWith(const StoredEntry& other) const { return package_ && package_ == other.package_; }

    void setName(const QVXCore::QVXString& name) { name_ = name; }
    const QVXCore::QVXString& name() const { return name_; }
    void leavePackage() { package_ = nullptr; } // the name stays
    // Null when there is no package, or nothing of this name in it. One that was not named lies under `otherwise`.
    std::unique_ptr<QVXCore::QVXInputStream> open(const QVXCore::QVXString& otherwise, bool cache = false) const;

private:
    std::shared_ptr<OpenPackage> package_;
    QVXCore::QVXString name_;
};

}
