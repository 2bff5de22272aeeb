// Records changes to a scene. It has the same handler getters as a model, but serialising a handler records a change
// instead of writing an opcode. The scene owns all handlers that it returns.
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

// A recorded change. All derived classes are opcode handlers as well.
class QVXModelSceneChangeHandler : public QVXXMLSerializable {
public:
    struct UserAttribute {
        QVXCore::QVXString name, value, nameSpace; // nameSpace ends with a colon
    };

    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override; // writes only the user attributes
    virtual std::unique_ptr<QVXModelSceneChangeHandler> duplicate() const = 0;  // without user attributes
    virtual bool appliesToInstance() const = 0;
    // Applies the change to another scene. Returns false if this is not supported.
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

    class _Q3DXMLPseudoHandler; // for changes without an opcode
    class _Q3DInstance;
    class _Q3DInstanceOptions;
    class _Q3DAttributeLock;
    class _Q3DDisplayMode;
    class _Q3DCamera;
    class _Q3DColor;
    class _Q3DCuttingPlanes;
    class _Q3DTransform;
    class _Q3DVisibility;

    // Sets the instance to which the next changes apply. An empty id only ends the changes to the previous one.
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

    // Creates a change and passes it to notify().
    template<class T, class... Fields> void record(Fields&&... fields);
    void endInstance();
    // Returns the change that was passed to notify(), so that it can be stored; a copy if it belongs to another scene.
    Record take(QVXModelSceneChangeHandler& handler);

    std::vector<Record> changes_;
    bool instanceOpen_ = false;
    QVXCore::QVXString currentInstanceId_;

private:
    std::vector<Record> handedOut_; // changes that nobody has stored yet, such as handlers that the caller still fills
};

}
