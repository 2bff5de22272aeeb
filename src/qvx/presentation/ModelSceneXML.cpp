#include "qvx/presentation/ModelSceneXML.h"

#include "qvx/presentation/ModelSceneRecords.h"

#include <set>

using namespace QVXCore;

namespace QVXToolkit {

void QVXModelSceneChangeHandler::serializeXML(QVXXMLSerializer& xml, unsigned)
{
    if (userAttributes_.empty()) return;
    xml.startElement("UserAttributes"_x.text);
    std::set<std::u16string> written; // an element can't have the same attribute twice
    for (const UserAttribute& attribute : userAttributes_) {
        std::u16string name(attribute.nameSpace.view());
        if (written.insert(name.append(attribute.name.view())).second)
            xml.addAttribute(attribute.name, attribute.value, attribute.nameSpace);
    }
    xml.endElement();
}

void QVXModelScene::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    xml.startElement("ModelScene"_x.text);
    for (const Record& change : changes_)
        change->serializeXML(xml, flags);
    if (instanceOpen_) xml.endElement();
    xml.endElement();
}

void QVXModelScene::_Q3DInstance::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (id.empty()) {
        QVXModelSceneChangeHandler::serializeXML(xml, flags);
        xml.endElement();
    } else {
        xml.startElement("InstanceAttributes"_x.text); // contains the changes that follow
        xml.addAttribute("id"_x.text, id);
    }
}

void QVXModelScene::_Q3DInstanceOptions::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    const auto write = [&](const XMLName& name, int state) {
        if (state < 0) return;
        xml.startElement(name.text);
        xml.addAttribute("state"_x.text, QVXString(state == 1 ? u"on" : u"off"));
        xml.endElement();
    };
    write("InstanceVisibility"_x, visibility);
    write("InstanceTransparency"_x, transparency);
    if (geometricVariation >= 0) {
        xml.startElement("GeometricVariation"_x.text);
        xml.addAttribute("index"_x.text, geometricVariation);
        xml.endElement();
    }
    QVXModelSceneChangeHandler::serializeXML(xml, flags);
}

void QVXModelScene::_Q3DAttributeLock::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    xml.startElement(lock ? "AttributeLock"_x.text : "AttributeUnlock"_x.text);
    for (const SceneWord& word : sceneAttributes)
        if (word.value == attribute) xml.addAttribute("type"_x.text, QVXString(word.text));
    QVXModelSceneChangeHandler::serializeXML(xml, flags);
    xml.endElement();
}

void QVXModelScene::_Q3DDisplayMode::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    xml.startElement("DisplayMode"_x.text);
    const SceneWord* word = displayModes;
    while (word->value != mode && word != std::end(displayModes) - 1)
        ++word;
    xml.addAttribute("mode"_x.text, QVXString(word->text));
    QVXModelSceneChangeHandler::serializeXML(xml, flags);
    xml.endElement();
}

void QVXModelScene::_Q3DCamera::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    xml.startElement("Camera"_x.text);
    eachCameraField(*this, [&](const XMLName& name, float& field) { xml.addAttribute(name.text, field); });
    xml.addAttribute("projectionType"_x.text, QVXString(projection ? u"Perspective" : u"Orthographic"));
    xml.addAttribute("smoothTransition"_x.text, QVXString(smoothTransition ? u"true" : u"false"));
    QVXModelSceneChangeHandler::serializeXML(xml, flags);
    xml.endElement();
}

void QVXModelScene::_Q3DColor::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    xml.startElement("Color"_x.text);
    xml.addAttribute("mask"_x.text, static_cast<int>(mask));
    if (channels & has_gloss) xml.addAttribute("gloss"_x.text, gloss);
    if (channels & has_index) xml.addAttribute("index"_x.text, index);
    xml.startElement("Channels"_x.text);
    for (const ColorChannel& kind : colorChannels) {
        if (!(channels & kind.bit)) continue;
        xml.startElement("Channel"_x.text);
        xml.addAttribute("type"_x.text, QVXString(kind.type));
        const Channel* const channel = kind.channel ? &(this->*kind.channel) : nullptr;
        const auto& name = channel ? channel->name : this->*kind.texture;
        if (name.data()) {
            xml.addAttribute("name"_x.text, QVXString(name.c_str()));
        } else if (channel) {
            xml.addAttribute("red"_x.text, channel->rgb[0]);
            xml.addAttribute("green"_x.text, channel->rgb[1]);
            xml.addAttribute("blue"_x.text, channel->rgb[2]);
        }
        xml.endElement();
    }
    xml.endElement();
    QVXModelSceneChangeHandler::serializeXML(xml, flags);
    xml.endElement();
}

void QVXModelScene::_Q3DCuttingPlanes::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    const int written = static_cast<int>(std::min<std::size_t>(std::max(count, 0), planes.size() / 4));
    xml.startElement("CuttingPlane"_x.text);
    xml.addAttribute("count"_x.text, written);
    xml.startElement("Planes"_x.text);
    for (const float *plane = planes.data(), *end = plane + 4 * written; plane != end; plane += 4) {
        xml.startElement("Plane"_x.text);
        xml.addAttribute("a"_x.text, plane[0]);
        xml.addAttribute("b"_x.text, plane[1]);
        xml.addAttribute("c"_x.text, plane[2]);
        xml.addAttribute("d"_x.text, plane[3]);
        xml.endElement();
    }
    xml.endElement();
    QVXModelSceneChangeHandler::serializeXML(xml, flags);
    xml.endElement();
}

void QVXModelScene::_Q3DTransform::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    xml.startElement(opcode() == '%' ? "ModellingMatrix"_x.text : "TextureMatrix"_x.text);
    xml.addAttribute("elements"_x.text, matrix, std::size(matrix));
    QVXModelSceneChangeHandler::serializeXML(xml, flags);
    xml.endElement();
}

void QVXModelScene::_Q3DVisibility::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    xml.startElement("Visibility"_x.text);
    xml.addAttribute("mask"_x.text, static_cast<int>(mask));
    xml.addAttribute("value"_x.text, static_cast<int>(value));
    QVXModelSceneChangeHandler::serializeXML(xml, flags);
    xml.endElement();
}

}
