// Reads an object definition document and passes each property set, object and instance to a provide... function. One
// reader can read several documents; the numbers of the instances then continue.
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
    // Sets the builder that creates the objects. Not owned; null restores the default builder.
    void setElementBuilder(QVXXMLElementBuilder* builder) { builder_ = builder ? builder : &defaultBuilder_; }
    QVXPackageReader* packageReader() const { return package_; }

    virtual double provideVersion(double version) { return version; }
    // To keep the properties, move them out of the vector.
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
    std::unique_ptr<QVXDefinedObject> object_; // the object or instance that is being read
    struct Set {
        QVXCore::QVXString id;
        Ids references;
        Properties properties;
    };
    std::vector<Set> sets_; // sets that are being read, each nested in the one before
};

}
