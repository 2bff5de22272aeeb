// The base of everything that writes itself as XML.
#pragma once

#include "qvxcore/String.h"
#include "qvxcore/StringTable.h"

namespace QVXCore {

class QVXXMLSerializer;

// Declares a namespace. Neither text may be empty.
class QVXXMLNamespaceBase {
public:
    QVXXMLNamespaceBase(const QVXString& prefix, const QVXString& uri);
    virtual ~QVXXMLNamespaceBase() = default;

    virtual const QVXString& prefix() const { return prefix_; }
    virtual const QVXString& uri() const { return uri_; }

private:
    QVXString prefix_, uri_;
};

// The flags say which document is being written. Their meaning is up to the derived classes.
class QVXXMLSerializableBase {
public:
    // `defaultNamespace` is a prefix with its colon.
    explicit QVXXMLSerializableBase(const QVXString& defaultNamespace = {}) { keepNamespace(defaultNamespace); }
    virtual ~QVXXMLSerializableBase() = default;

    virtual void serializeXML(QVXXMLSerializer& serializer, unsigned int flags) = 0;
    virtual QVXString namespaceXML(unsigned int flags) const = 0; // the prefix of the object's elements
    virtual void setDefaultNamespace(const QVXString& prefix) { keepNamespace(prefix); }
    // Returns the stored namespace. Throws if the class does not support additional ones.
    virtual const QVXXMLNamespaceBase& addNamespace(const QVXString& prefix, const QVXString& uri);

protected:
    const QVXString* defaultNamespace_; // shared to save memory; null if there is none

private:
    void keepNamespace(const QVXString& prefix)
    {
        defaultNamespace_ = prefix.empty() ? nullptr : QVXStringTable::insert(prefix);
    }
};

}
