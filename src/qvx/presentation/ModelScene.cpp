#include "qvx/presentation/ModelScene.h"

#include "qvx/package/Instance.h"
#include "qvx/presentation/ModelSceneRecords.h"
#include "qvx/presentation/ModelSceneXML.h"
#include "qvxcore/Scope.h"

using namespace QVXCore;

namespace QVXToolkit {

constexpr const char16_t* noMemory = u"Failed to allocate handler";

void QVXModelSceneChangeHandler::addUserAttribute(
    const QVXString& name, const QVXString& value, const QVXString& nameSpace)
{
    if (name.empty() || value.empty() || nameSpace.empty())
        QVX_THROW(QVXInvalidArgumentException, u"The namespace, attribute and value must all be non null strings");
    QVXString prefix = nameSpace;
    if (!prefix.view().ends_with(u':')) prefix.append(u":");
    userAttributes_.push_back({name, value, prefix});
}

QVXIterator<QVXModelSceneChangeHandler::UserAttribute*>* QVXModelSceneChangeHandler::getUserAttributes()
{
    std::vector<UserAttribute*> all;
    for (UserAttribute& attribute : userAttributes_)
        all.push_back(&attribute);
    return new QVXVectorIterator<UserAttribute*>(std::move(all));
}

TK_Status QVXModelScene::_Q3DXMLPseudoHandler::Read(BStreamFileToolkit&)
{
    QVX_THROW(QVXUnexpectedException, u"This handler cannot be materialized into the scene graph");
}

TK_Status QVXModelScene::_Q3DXMLPseudoHandler::Write(BStreamFileToolkit&)
{
    QVX_THROW(QVXUnexpectedException, u"This handler cannot be serialized from the scene graph");
}

BBaseOpcodeHandler& QVXModelScene::handlerFor(const HandlerKind& kind)
{
    const auto handOut = [&](auto record) -> BBaseOpcodeHandler& {
        BBaseOpcodeHandler& handler = *record;
        handler.set_observer(this);
        handedOut_.push_back(std::move(record));
        return handler;
    };
    try {
        switch (kind.opcode) {
        case '"':
            return handOut(std::make_unique<_Q3DColor>());
        case '/':
            return handOut(std::make_unique<_Q3DCuttingPlanes>());
        case '%':
        case '$':
            return handOut(std::make_unique<_Q3DTransform>(kind.opcode));
        case 'V':
            return handOut(std::make_unique<_Q3DVisibility>());
        default:
            return QVXAttributeHandlerBuilder::handlerFor(kind);
        }
    }
    QVX_OUT_OF_MEMORY(noMemory)
}

template<class T, class... Fields> void QVXModelScene::record(Fields&&... fields)
{
    const std::size_t before = handedOut_.size();
    auto record = std::make_unique<T>(std::forward<Fields>(fields)...);
    T& handler = *record;
    handedOut_.push_back(std::move(record));
    // notify() may throw, or not take the record. Then it is deleted here.
    const ScopeExit back([this, before] { handedOut_.resize(before); });
    handler.set_observer(this);
    handler.serialize(0);
}

QVXModelScene::Record QVXModelScene::take(QVXModelSceneChangeHandler& handler)
{
    for (auto given = handedOut_.rbegin(); given != handedOut_.rend(); ++given)
        if (given->get() == &handler) {
            Record record = std::move(*given);
            handedOut_.erase(std::next(given).base());
            return record;
        }
    return handler.duplicate();
}

void QVXModelScene::endInstance()
{
    if (!instanceOpen_) return;
    record<_Q3DInstance>();
    instanceOpen_ = false;
}

void QVXModelScene::setCurrentInstance(const QVXInstance& instance) { setCurrentInstanceID(instance.id()); }

void QVXModelScene::setCurrentInstanceID(const QVXString& id)
{
    try {
        const QVXString next = id; // a copy, since endInstance() may change `id`
        endInstance();
        if (next.empty()) return;
        record<_Q3DInstance>(next);
        instanceOpen_ = true;
    }
    QVX_OUT_OF_MEMORY(noMemory)
}

void QVXModelScene::setCamera(const Q3DCamera& camera, bool smoothTransition)
{
    try {
        record<_Q3DCamera>(camera, smoothTransition);
    }
    QVX_OUT_OF_MEMORY(noMemory)
}

void QVXModelScene::setGeometricVariationIndex(std::int32_t index)
{
    try {
        record<_Q3DInstanceOptions>(-1, -1, index);
    }
    QVX_OUT_OF_MEMORY(noMemory)
}

void QVXModelScene::setVisibility(bool visible)
{
    try {
        record<_Q3DInstanceOptions>(visible, -1, -1);
    }
    QVX_OUT_OF_MEMORY(noMemory)
}

void QVXModelScene::setTransparency(bool transparent)
{
    try {
        record<_Q3DInstanceOptions>(-1, transparent, -1);
    }
    QVX_OUT_OF_MEMORY(noMemory)
}

void QVXModelScene::lockAttribute(std::uint32_t attribute)
{
    try {
        record<_Q3DAttributeLock>(true, attribute);
    }
    QVX_OUT_OF_MEMORY(noMemory)
}

void QVXModelScene::unlockAttribute(std::uint32_t attribute)
{
    try {
        record<_Q3DAttributeLock>(false, attribute);
    }
    QVX_OUT_OF_MEMORY(noMemory)
}

void QVXModelScene::setDisplayMode(std::uint32_t mode)
{
    try {
        record<_Q3DDisplayMode>(mode);
    }
    QVX_OUT_OF_MEMORY(noMemory)
}

void QVXModelScene::close()
{
    try {
        endInstance();
    }
    QVX_OUT_OF_MEMORY(noMemory)
}

bool QVXModelScene::_Q3DInstance::replay(QVXModelScene& scene)
{
    if (!id.empty()) scene.setCurrentInstanceID(id); // also ends the previous instance
    return true;
}

bool QVXModelScene::_Q3DInstanceOptions::replay(QVXModelScene& scene)
{
    if (visibility >= 0) scene.setVisibility(visibility == 1);
    if (transparency >= 0) scene.setTransparency(transparency == 1);
    if (geometricVariation >= 0) scene.setGeometricVariationIndex(geometricVariation);
    return true;
}

bool QVXModelScene::_Q3DAttributeLock::replay(QVXModelScene& scene)
{
    if (lock)
        scene.lockAttribute(attribute);
    else
        scene.unlockAttribute(attribute);
    return true;
}

bool QVXModelScene::_Q3DDisplayMode::replay(QVXModelScene& scene)
{
    scene.setDisplayMode(mode);
    return true;
}

bool QVXModelScene::_Q3DCamera::replay(QVXModelScene& scene)
{
    scene.setCamera(*this, smoothTransition);
    return true;
}

static bool show(BBaseOpcodeHandler& handler, QVXModelScene& scene)
{
    static_cast<BaseOpcodeHandlerObserver&>(scene).notify(handler, 0);
    return true;
}

bool QVXModelScene::_Q3DColor::replay(QVXModelScene& scene) { return show(*this, scene); }
bool QVXModelScene::_Q3DCuttingPlanes::replay(QVXModelScene& scene) { return show(*this, scene); }
bool QVXModelScene::_Q3DTransform::replay(QVXModelScene& scene) { return show(*this, scene); }
bool QVXModelScene::_Q3DVisibility::replay(QVXModelScene& scene) { return show(*this, scene); }

static void require(bool memory)
{
    if (!memory) throw std::bad_alloc();
}

QVXModelScene::Record QVXModelScene::_Q3DColor::duplicate() const
{
    auto copy = std::make_unique<_Q3DColor>();
    copy->set_geometry(mask);
    for (const ColorChannel& kind : colorChannels) {
        if (!(channels & kind.bit)) continue;
        const auto& name = kind.channel ? (this->*kind.channel).name : this->*kind.texture;
        if (name.data())
            require((copy.get()->*kind.setName)(name.c_str()));
        else if (kind.channel)
            std::ranges::copy((this->*kind.channel).rgb, (copy.get()->*kind.channel).rgb);
    }
    copy->gloss = gloss;
    copy->index = index;
    copy->channels = channels >= has_environment ? channels | extended : channels;
    return copy;
}

QVXModelScene::Record QVXModelScene::_Q3DCuttingPlanes::duplicate() const
{
    auto copy = std::make_unique<_Q3DCuttingPlanes>();
    if (count > 0 && holds(planes, 4 * std::int64_t(count))) require(copy->set_planes(count, planes.data()));
    return copy;
}

QVXModelScene::Record QVXModelScene::_Q3DTransform::duplicate() const
{
    auto copy = std::make_unique<_Q3DTransform>(opcode());
    copy->set_matrix(matrix);
    return copy;
}

QVXModelScene::Record QVXModelScene::_Q3DVisibility::duplicate() const
{
    auto copy = std::make_unique<_Q3DVisibility>();
    copy->set_geometry(mask);
    copy->value = value;
    return copy;
}

}
