#include "qvx/presentation/ContentPresentationModelViewNode.h"

#include "qvx/presentation/ModelSceneRecords.h"
#include "qvx/xml/Attributes.h"
#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {

using N = QVXContentPresentationModelViewNode;

void N::notify(BBaseOpcodeHandler& handler, std::int64_t)
{
    auto* const change = dynamic_cast<QVXModelSceneChangeHandler*>(&handler);
    if (!change) QVX_THROW(QVXTypeMismatchException, u"Bad handler observed - this handler cannot modify the scene.");
    _preProcessHandler(*change);
    changes_.push_back(take(*change));
}

void N::setCurrentInstanceID(const QVXString& id)
{
    instanceSuspended_ = false;
    QVXModelScene::setCurrentInstanceID(id);
}

void N::_preProcessHandler(const QVXModelSceneChangeHandler& change)
{
    if (const auto* const instance = dynamic_cast<const _Q3DInstance*>(&change)) {
        if (!instance->id.empty()) currentInstanceId_ = instance->id;
    } else if (change.appliesToInstance()) {
        if (instanceSuspended_) setCurrentInstanceID(suspendedInstanceId_);
        if (!instanceOpen_)
            QVX_THROW(QVXIllegalStateException, u"There is no currently instance to receive this change");
    } else if (instanceOpen_) {
        suspendedInstanceId_ = currentInstanceId_;
        endInstance();
        instanceSuspended_ = true;
    }
}

void N::getModelSceneChanges(QVXModelScene& target)
{
    target.open();
    // Iterates by index up to the original size, because the target may be this node.
    for (std::size_t i = 0, count = changes_.size(); i < count; ++i) {
        QVXModelSceneChangeHandler* const change = changes_[i].get();
        if (change->replay(target)) continue;
        if (dynamic_cast<_Q3DXMLPseudoHandler*>(change))
            QVX_THROW(
                QVXTypeMismatchException, u"An unknown specialized handler class made it's way onto the change stack.");
        QVX_THROW(QVXTypeMismatchException, u"An unknown handler class made it's way onto the change stack.");
    }
    target.close();
}

void N::insertSceneChanges(const N& source)
{
    resetFlags_ |= source.resetFlags_;
    const std::size_t count = source.changes_.size(); // the source may be this node
    try {
        endInstance();
        for (std::size_t i = 0; i < count; ++i) {
            Record change = source.changes_[i]->duplicate();
            _preProcessHandler(*change);
            const auto* const instance = dynamic_cast<const _Q3DInstance*>(change.get());
            const bool opens = instance && !instance->id.empty();
            changes_.push_back(std::move(change));
            if (instance) instanceOpen_ = opens;
            if (opens) instanceSuspended_ = false;
        }
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate handler")
}

void N::parseAttributeList(const char** attributes)
{
    QVXContentPresentationReferenceNode::parseAttributeList(attributes);
    const AttributeReader in(attributes, noPrefix);
    if (const char* const flags = in.find("resetFlags"_x)) resetFlags_ = static_cast<std::uint32_t>(wholeNumber(flags));
    namespaces_.read(attributes); // user attributes need them
}

void N::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    QVXContentPresentationReferenceNode::serializeXML(xml, flags);
}

const QVXXMLNamespaceBase& N::addNamespace(const QVXString& prefix, const QVXString& uri)
{
    const QVXXMLNamespace* const declared = namespaces_.add(prefix, uri);
    if (!declared) QVX_THROW(QVXUnexpectedException, u"This namespace has already been defined.");
    return *declared;
}

void N::writeAttributes(QVXXMLSerializer& xml)
{
    namespaces_.write(xml);
    if (resetFlags_) xml.addAttribute("resetFlags"_x.text, static_cast<int>(resetFlags_));
    QVXContentPresentationReferenceNode::writeAttributes(xml);
}

void N::writeChildren(QVXXMLSerializer& xml, unsigned flags)
{
    QVXContentPresentationReferenceNode::writeChildren(xml, flags | elementOpen);
    QVXModelScene::serializeXML(xml, flags);
}

}
