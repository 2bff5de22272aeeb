// Identifies an entry of an open package, for an object that was read from it. It keeps the package open, even without
// a reader, and the name of the entry does not change when the object is renamed.
#pragma once

#include "qvxcore/Exception.h"
#include "qvxcore/InputStream.h"
#include "qvxcore/String.h"

#include <memory>

namespace QVXToolkit {

class QVXPackageReader;
struct OpenPackage;

class StoredEntry {
public:
    StoredEntry() = default;
    StoredEntry(QVXPackageReader* reader); // null: not in a package

    explicit operator bool() const { return package_ != nullptr; }
    QVXPackageReader* reader() const;                 // null after the reader was deleted
    std::shared_ptr<QVXPackageReader> reopen() const; // a new reader, which reader() returns until it is deleted
    const QVXCore::QVXString& password() const;

    bool isFromSamePackageAs(const StoredEntry& other) const { return package_ && package_ == other.package_; }

    void setName(const QVXCore::QVXString& name) { name_ = name; }
    const QVXCore::QVXString& name() const { return name_; }
    void leavePackage() { package_ = nullptr; } // keeps the name
    // Opens the entry; if it has no name, the one called `defaultName`. Returns null without a package.
    // A missing entry is treated as in QVXPackageReader::extract.
    std::unique_ptr<QVXCore::QVXInputStream> open(const QVXCore::QVXString& defaultName, bool cache = false) const;
    // For exceptions, so that their messages name the package and the entry.
    QVXCore::QVXCause cause(const QVXCore::QVXString& defaultName = {}) const;

private:
    std::shared_ptr<OpenPackage> package_;
    QVXCore::QVXString name_;
};

}
