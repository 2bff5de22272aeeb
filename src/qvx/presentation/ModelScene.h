// Records changes to a scene instead of drawing them. Handlers come from the getters that a model has, too: fill one and
// serialise it, and it becomes a change. The scene owns all that it hands out.
#pragma once

#include "qvx/publisher/Camera.h"
#include "qvx/publisher/HandlerBuilders.h"
#include "qvx/xml/XMLSerializable.h"
#include "qvxcore/Iterator.h"

#include <list>
#include <memory>
#include <vector>

namespace QVXToolkit {

class QVXInstance;
class QVXModelScene;

// One change. It is an opcode handler as well.
class QVXModelSceneChangeHandler : public QVXXMLSerializable {
public:
    struct UserAttribute {
        QVXCore::QVXString name, value, nameSpace; // the last with its colon
    };

    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override; // the user attributes
    virtual std::unique_ptr<QVXModelSceneChangeHandler> duplicate() const = 0;  // without user attributes
    virtual bool appliesToInstance() const = 0;
    // Makes the change to another scene. False when the record does not know how.
    virtual bool replay(QVXModelScene&) { return false; }

    virtual void addUserAttribute(
        const QVXCore::QVXString& name, const QVXCore::QVXString& value, const QVXCore::QVXString& nameSpace);
    virtual QVXCore::QVXIterator<UserAttribute*>* getUserAttributes();

private:
    std::list<UserAttribute> userAttributes_;
};

class QVXModelScene : public QVXAttributeHandlerBuilder,
                      public QVXGeometryHandlerBuilder,
                      public QVXFeatureHandlerBuilder,
                      public BaseOpcodeHandlerObserver,
                      public QVXXMLSerializable {
public:
    enum Attribute { color = 2, cuttingPlane = 4, modellingMatrix = 8, textureMatrix = 16, visibility = 32 };
    enum DisplayMode { shaded = 1, edges = 2, shadedWithEdges = 3 };

    class _Q3DXMLPseudoHandler; // for changes that no opcode stands for
    class _Q3DInstance;
    class _Q3DInstanceOptions;
    class _Q3DAttributeLock;
    class _Q3DDisplayMode;
    class _Q3DCamera;
    class _Q3DColor;
    class _Q3DCuttingPlanes;
    class _Q3DTransform;
    class _Q3DVisibility;

    // The instance that the next changes are about. An empty id only ends the one before.
    virtual void setCurrentInstance(const QVXInstance& instance);
    virtual void setCurrentInstanceID(const QVXCore::QVXString& id);

    virtual void setCamera(const Q3DCamera& camera, bool smoothTransition);
    virtual void setGeometricVariationIndex(std::int32_t index);
    virtual void setVisibility(bool visible);
    virtual void setTransparency(bool transparent);
    virtual void lockAttribute(std::uint32_t attribute);
    virtual void unlockAttribute(std::uint32_t attribute);
    virtual void setDisplayMode(std::uint32_t mode);

    virtual void open() {}
    virtual void close();

    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;

protected:
    using Record = std::unique_ptr<QVXModelSceneChangeHandler>;

    BBaseOpcodeHandler& handlerFor(const HandlerKind& kind) override;

    // Hands a change to `notify`.
    template<class T, class... Fields> void record(Fields&&... fields);
    void endInstance();
    // The record that `notify` got, to be kept; a duplicate of one that is not this scene's to give.
    Record take(QVXModelSceneChangeHandler& handler);

    std::vector<Record> changes_;
    bool instanceOpen_ = false;
    QVXCore::QVXString currentInstanceId_;

private:
    std::vector<Record> handedOut_;
};

}
