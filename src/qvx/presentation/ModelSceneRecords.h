// The kinds of changes that a scene records. Each can be written as XML and replayed on another scene.
#pragma once

#include "qvx/presentation/ModelScene.h"

namespace QVXToolkit {

class QVXModelScene::_Q3DXMLPseudoHandler : public BBaseOpcodeHandler, public QVXModelSceneChangeHandler {
public:
    _Q3DXMLPseudoHandler() : BBaseOpcodeHandler(0xFF) {}
    TK_Status Read(BStreamFileToolkit&) override;
    TK_Status Write(BStreamFileToolkit&) override;
};

// Begins the changes to an instance. They end with the next record of this kind that has no id.
class QVXModelScene::_Q3DInstance : public _Q3DXMLPseudoHandler {
public:
    explicit _Q3DInstance(const QVXCore::QVXString& id = {}) : id(id) {}
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    Record duplicate() const override { return std::make_unique<_Q3DInstance>(id); }
    bool appliesToInstance() const override { return false; }
    bool replay(QVXModelScene& scene) override;

    QVXCore::QVXString id;
};

class QVXModelScene::_Q3DInstanceOptions : public _Q3DXMLPseudoHandler {
public:
    _Q3DInstanceOptions(std::int16_t visibility, std::int16_t transparency, std::int32_t geometricVariation)
        : visibility(visibility),
          transparency(transparency),
          geometricVariation(geometricVariation)
    {
    }
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    Record duplicate() const override
    {
        return std::make_unique<_Q3DInstanceOptions>(visibility, transparency, geometricVariation);
    }
    bool appliesToInstance() const override { return true; }
    bool replay(QVXModelScene& scene) override;

    std::int16_t visibility, transparency; // 1, 0, or -1 if not set
    std::int32_t geometricVariation;       // -1: not set
};

class QVXModelScene::_Q3DAttributeLock : public _Q3DXMLPseudoHandler {
public:
    _Q3DAttributeLock(bool lock, std::uint32_t attribute) : lock(lock), attribute(attribute) {}
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    Record duplicate() const override { return std::make_unique<_Q3DAttributeLock>(lock, attribute); }
    bool appliesToInstance() const override { return true; }
    bool replay(QVXModelScene& scene) override;

    bool lock;
    std::uint32_t attribute;
};

class QVXModelScene::_Q3DDisplayMode : public _Q3DXMLPseudoHandler {
public:
    explicit _Q3DDisplayMode(std::uint32_t mode) : mode(mode) {}
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    Record duplicate() const override { return std::make_unique<_Q3DDisplayMode>(mode); }
    bool appliesToInstance() const override { return false; }
    bool replay(QVXModelScene& scene) override;

    std::uint32_t mode;
};

class QVXModelScene::_Q3DCamera : public Q3DCamera, public _Q3DXMLPseudoHandler {
public:
    _Q3DCamera(const Q3DCamera& camera, bool smoothTransition) : Q3DCamera(camera), smoothTransition(smoothTransition)
    {
    }
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    Record duplicate() const override { return std::make_unique<_Q3DCamera>(*this, smoothTransition); }
    bool appliesToInstance() const override { return false; }
    bool replay(QVXModelScene& scene) override;

    bool smoothTransition;
};

class QVXModelScene::_Q3DColor : public TK_Color, public QVXModelSceneChangeHandler {
public:
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    Record duplicate() const override;
    bool appliesToInstance() const override { return true; }
    bool replay(QVXModelScene& scene) override;
};

class QVXModelScene::_Q3DCuttingPlanes : public TK_Cutting_Plane, public QVXModelSceneChangeHandler {
public:
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    Record duplicate() const override;
    bool appliesToInstance() const override { return false; }
    bool replay(QVXModelScene& scene) override;
};

// The texture matrix (opcode '$') or the modelling matrix ('%').
class QVXModelScene::_Q3DTransform : public TK_Matrix, public QVXModelSceneChangeHandler {
public:
    explicit _Q3DTransform(unsigned char opcode) : TK_Matrix(opcode) {}
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    Record duplicate() const override;
    bool appliesToInstance() const override { return true; }
    bool replay(QVXModelScene& scene) override;
};

class QVXModelScene::_Q3DVisibility : public TK_Visibility, public QVXModelSceneChangeHandler {
public:
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    Record duplicate() const override;
    bool appliesToInstance() const override { return true; }
    bool replay(QVXModelScene& scene) override;
};

}
