// Reads an object-definition document, and hands each finished set of properties, object and instance to its hook. One
// reader may read several documents; the instances are numbered through.
#pragma once

#include "qvx/package/DefinedObject.h"
#include "qvx/package/XMLElementBuilder.h"
#include "qvx/xml/PlannedReader.h"

namespace QVXToolkit {

class QVXObjectDefinitionReader : public PlannedReader<QVXObjectDefinitionReader> {
public:
    enum Parts : unsigned { versionPart = 0x1, propertiesPart = 0x2, objectsPart = 0x4, instancesPart = 0x8 };
    using Ids = std::vector<QVXCore::QVXString>;
    using Properties = std::vector<std::unique_ptr<QVXProperty>>;

    explicit QVXObjectDefinitionReader(QVXPackageReader* package)
        : PlannedReader(document, widePrefixes, 0xFF),
          package_(package)
    {
    }
    void startDocument() override;
    // Makes the elements from then on; not owned. Null brings back the ordinary one.
    void setElementBuilder(QVXXMLElementBuilder* builder) { builder_ = builder ? builder : &defaultBuilder_; }
    QVXPackageReader* packageReader() const { return package_; }

    virtual double provideVersion(double version) { return version; }
    // Whoever keeps the properties moves them out.
    virtual void providePropertySet(const QVXCore::QVXString& /*id*/, const Ids& /*references*/, Properties&) {}
    virtual QVXDefinedObject* provideObject(QVXDefinedObject* object) { return object; }
    virtual QVXDefinedObjectInstance* provideInstance(QVXDefinedObjectInstance* instance) { return instance; }

private:
    static const Element document[], lists[], properties[], objects[], instances[], inObject[], details[];

    void root(const char** attributes);
    void foreignRoot(const char** attributes);
    void startSet(const char** attributes);
    void endSet();
    void setProperty(const char** attributes);
    void startObject(const char** attributes);
    void endObject();
    void startInstance(const char** attributes);
    void endInstance();
    void property(const char** attributes);

    QVXPackageReader* package_;
    QVXXMLElementBuilder defaultBuilder_;
    QVXXMLElementBuilder* builder_ = &defaultBuilder_;
    std::uint32_t instanceCount_ = 0;
    std::unique_ptr<QVXDefinedObject> object_; // the object or instance whose element is open
    struct Set {
        QVXCore::QVXString id;
        Ids references;
        Properties properties;
    };
    std::vector<Set> sets_; // the open ones, each within the one before
};

}
