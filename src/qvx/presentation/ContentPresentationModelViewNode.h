// A node that brings a model into a state: a scene recorded on it, which a viewer replays onto its own.
#pragma once

#include "qvx/presentation/ModelScene.h"
#include "qvx/presentation/Presentations.h"
#include "qvx/xml/DeclaredNamespaces.h"

namespace QVXToolkit {

class QVXContentPresentationModelViewNode : public QVXContentPresentationReferenceNode, public QVXModelScene {
public:
    using QVXContentPresentationReferenceNode::QVXContentPresentationReferenceNode;

    // Makes the changes again on another scene, which takes copies of what it keeps.
    virtual void getModelSceneChanges(QVXModelScene& target);
    virtual void insertSceneChanges(const QVXContentPresentationModelViewNode& source); // behind its own
    virtual std::uint32_t getResetFlags() const { return resetFlags_; }
    virtual void setResetFlags(std::uint32_t flags) { resetFlags_ = flags; }

    // A change to all of the scene ends what the present instance has; the next change to that one opens it again.
    void notify(BBaseOpcodeHandler& handler, std::int64_t key) override;
    void setCurrentInstanceID(const QVXCore::QVXString& id) override;

    void parseAttributeList(const char** attributes) override;
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    const QVXCore::QVXXMLNamespaceBase& addNamespace(
        const QVXCore::QVXString& prefix, const QVXCore::QVXString& uri) override;

    void declareAll(const char** attributes) { namespaces_.read(attributes); } // the namespaces among them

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
