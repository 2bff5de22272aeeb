// Reads the object definitions of a section and keeps them: objects and instances by id, and shared property sets.
#pragma once

#include "qvx/package/reader/ObjectDefinitionReader.h"

namespace QVXToolkit {

class QVXObjectDefinition : public QVXObjectDefinitionReader {
public:
    struct _tPropertySet {
        std::vector<std::unique_ptr<QVXProperty>> properties; // empty until the set itself has been read
        std::vector<_tPropertySet*> references;
    };

    using QVXObjectDefinitionReader::QVXObjectDefinitionReader;

    double version() const { return version_; }
    const std::map<QVXCore::QVXString, _tPropertySet>& propertySets() const { return propertySets_; }
    const std::map<QVXCore::QVXString, std::unique_ptr<QVXDefinedObject>>& objects() const { return objects_; }
    const std::map<QVXCore::QVXString, std::unique_ptr<QVXDefinedObjectInstance>>& instances() const
    {
        return instances_;
    }

    double provideVersion(double version) override { return version_ = version; }
    void providePropertySet(const QVXCore::QVXString& id, const Ids& references, Properties& properties) override;
    // If the id is known already, these delete the new object and return the first one.
    QVXDefinedObject* provideObject(QVXDefinedObject* object) override;
    QVXDefinedObjectInstance* provideInstance(QVXDefinedObjectInstance* instance) override;

private:
    double version_ = 0;
    std::map<QVXCore::QVXString, _tPropertySet> propertySets_;
    std::map<QVXCore::QVXString, std::unique_ptr<QVXDefinedObject>> objects_;
    std::map<QVXCore::QVXString, std::unique_ptr<QVXDefinedObjectInstance>> instances_;
};

}
