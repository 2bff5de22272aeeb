// A node that stores a state of a model, such as camera, colours and visibility. The state is recorded as changes to a
// scene, which a viewer replays on its own scene.
#pragma once

#include "qvx/presentation/ModelScene.h"
#include "qvx/presentation/Presentations.h"
#include "qvx/xml/DeclaredNamespaces.h"

namespace QVXToolkit {

class QVXContentPresentationModelViewNode : public QVXContentPresentationReferenceNode, public QVXModelScene {
public:
    using QVXContentPresentationReferenceNode::QVXContentPresentationReferenceNode;

    // Replays the recorded changes on another scene, which copies the changes that it keeps.
    virtual void getModelSceneChanges(QVXModelScene& target);
    virtual void insertSceneChanges(const QVXContentPresentationModelViewNode& source); // appends copies
    virtual std::uint32_t getResetFlags() const { return resetFlags_; }
    virtual void setResetFlags(std::uint32_t flags) { resetFlags_ = flags; }

    // A change to the whole scene interrupts the changes to the current instance. The next change to an instance
    // resumes them.
    void notify(BBaseOpcodeHandler& handler, std::int64_t key) override;
    void setCurrentInstanceID(const QVXCore::QVXString& id) override;

    void parseAttributeList(const char** attributes) override;
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    const QVXCore::QVXXMLNamespaceBase& addNamespace(
        const QVXCore::QVXString& prefix, const QVXCore::QVXString& uri) override;

    void declareAll(const char** attributes) { namespaces_.read(attributes); } // adds their namespace declarations

protected:
    const XMLName& elementName() const override { return "ModelViewNode"_x; }
    void writeAttributes(QVXCore::QVXXMLSerializer& xml) override;
    void writeChildren(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;

private:
    void _preProcessHandler(const QVXModelSceneChangeHandler& change);

    DeclaredNamespaces namespaces_;
    std::uint32_t resetFlags_ = 0;
    bool instanceSuspended_ = false;
    QVXCore::QVXString suspendedInstanceId_;
};

}
