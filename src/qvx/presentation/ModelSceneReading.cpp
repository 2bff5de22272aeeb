// Reads recorded scenes for the presentation reader. Changes are ignored if the innermost node has no scene.
#include "qvx/presentation/ContentPresentationModelViewNode.h"
#include "qvx/presentation/ContentPresentationReader.h"
#include "qvx/presentation/ModelSceneXML.h"
#include "qvx/xml/Attributes.h"

using namespace QVXCore;

namespace QVXToolkit {
namespace {

using R = QVXContentPresentationReader;

float number(const char* text) { return text ? decimalNumber<float>(text) : 0; }
bool is(const char* text, const char* word) { return text && std::strcmp(text, word) == 0; }

// 0 when there is no such word.
template<std::size_t N> std::uint32_t valueOf(const SceneWord (&words)[N], const char* text)
{
    for (const SceneWord& word : words)
        if (is(text, word.text)) return word.value;
    return 0;
}

}

QVXModelScene* R::scene() const
{
    return openNodes_.empty() ? nullptr : dynamic_cast<QVXContentPresentationModelViewNode*>(openNodes_.back().get());
}

template<class Handler> Handler* R::change() const { return dynamic_cast<Handler*>(change_); }

template<class Handler> void R::endChange()
{
    Handler* const handler = change<Handler>();
    change_ = nullptr;
    if (handler) handler->serialize(0);
}
template void R::endChange<TK_Matrix>();
template void R::endChange<TK_Visibility>();
template void R::endChange<TK_Color>();

void R::camera(const char** attributes)
{
    const AttributeReader in(attributes, noPrefix);
    if (!scene() || !in.find("positionX"_x)) return;
    Q3DCamera camera;
    eachCameraField(camera, [&](const XMLName& name, float& field) { field = number(in.find(name)); });
    camera.projection = is(in.find("projectionType"_x), "Perspective");
    scene()->setCamera(camera, is(in.find("smoothTransition"_x), "true"));
}

void R::instance(const char** attributes)
{
    const char* const id = AttributeReader(attributes, noPrefix).find("id"_x);
    if (scene()) scene()->setCurrentInstanceID(id ? QVXString(id) : QVXString());
}

void R::instanceVisibility(const char** attributes)
{
    if (scene()) scene()->setVisibility(is(AttributeReader(attributes, noPrefix).find("state"_x), "on"));
}

void R::instanceTransparency(const char** attributes)
{
    if (scene()) scene()->setTransparency(is(AttributeReader(attributes, noPrefix).find("state"_x), "on"));
}

void R::geometricVariation(const char** attributes)
{
    const char* const index = AttributeReader(attributes, noPrefix).find("index"_x);
    if (scene() && index) scene()->setGeometricVariationIndex(wholeNumber(index));
}

void R::attributeLock(const char** attributes)
{
    const std::uint32_t attribute = valueOf(sceneAttributes, AttributeReader(attributes, noPrefix).find("type"_x));
    if (scene() && attribute) scene()->lockAttribute(attribute);
}

void R::attributeUnlock(const char** attributes)
{
    const std::uint32_t attribute = valueOf(sceneAttributes, AttributeReader(attributes, noPrefix).find("type"_x));
    if (scene() && attribute) scene()->unlockAttribute(attribute);
}

void R::displayMode(const char** attributes)
{
    const std::uint32_t mode = valueOf(displayModes, AttributeReader(attributes, noPrefix).find("mode"_x));
    if (scene() && mode) scene()->setDisplayMode(mode);
}

template<auto getter> void R::startMatrix(const char** attributes)
{
    const char* const elements = AttributeReader(attributes, noPrefix).find("elements"_x);
    if (!scene() || !elements) return;
    float matrix[16];
    std::size_t count = 0;
    eachWord(std::string_view(elements), [&](std::string_view word) {
        if (count < std::size(matrix)) matrix[count] = number(std::string(word).c_str());
        ++count;
    });
    if (count < std::size(matrix)) return; // too few numbers
    TK_Matrix& handler = (scene()->*getter)();
    handler.set_matrix(matrix);
    change_ = dynamic_cast<QVXModelSceneChangeHandler*>(&handler);
}
template void R::startMatrix<&QVXModelScene::getModellingMatrixHandler>(const char**);
template void R::startMatrix<&QVXModelScene::getTextureMatrixHandler>(const char**);

void R::startVisibility(const char** attributes)
{
    const AttributeReader in(attributes, noPrefix);
    const char *const mask = in.find("mask"_x), *const value = in.find("value"_x);
    if (!scene() || !mask || !value) return;
    TK_Visibility& handler = scene()->getVisibilityHandler();
    handler.set_geometry(static_cast<std::uint32_t>(wholeNumber(mask)));
    handler.value = static_cast<std::uint32_t>(wholeNumber(value));
    change_ = dynamic_cast<QVXModelSceneChangeHandler*>(&handler);
}

void R::startColor(const char** attributes)
{
    if (!scene()) return;
    const AttributeReader in(attributes, noPrefix);
    TK_Color& handler = scene()->getColorHandler();
    if (const char* const mask = in.find("mask"_x)) handler.set_geometry(static_cast<std::uint32_t>(wholeNumber(mask)));
    if (const char* const gloss = in.find("gloss"_x)) {
        handler.channels |= TK_Color::has_gloss;
        handler.gloss = number(gloss);
    }
    if (const char* const index = in.find("index"_x)) {
        handler.channels |= TK_Color::has_index;
        handler.index = number(index);
    }
    change_ = dynamic_cast<QVXModelSceneChangeHandler*>(&handler);
}

void R::channel(const char** attributes)
{
    auto* const color = change<TK_Color>();
    if (!color) return;
    const AttributeReader in(attributes, noPrefix);
    const char* const type = in.find("type"_x);
    const auto kind = std::ranges::find_if(colorChannels, [&](const ColorChannel& c) { return is(type, c.type); });
    if (kind == std::end(colorChannels)) return;
    const char *const red = in.find("red"_x), *const green = in.find("green"_x), *const blue = in.find("blue"_x);
    if (kind->channel && red && green && blue) {
        float(&rgb)[3] = (color->*kind->channel).rgb;
        rgb[0] = number(red);
        rgb[1] = number(green);
        rgb[2] = number(blue);
        color->channels |= kind->bit;
    }
    if (const char* const name = in.find("name"_x))
        if (!(color->*kind->setName)(name)) QVX_THROW(QVXMemoryException, u"Failed to allocate a texture name");
}

void R::startCuttingPlane(const char** attributes)
{
    if (!scene()) return;
    planes_.clear();
    const char* const count = AttributeReader(attributes, noPrefix).find("count"_x);
    planeCount_ = count ? wholeNumber(count) : 0;
    change_ = dynamic_cast<QVXModelSceneChangeHandler*>(&scene()->getCuttingPlaneHandler());
}

void R::plane(const char** attributes)
{
    const AttributeReader in(attributes, noPrefix);
    if (!change<TK_Cutting_Plane>() || !in.find("a"_x)) return;
    for (const XMLName* const name : {&"a"_x, &"b"_x, &"c"_x, &"d"_x})
        planes_.push_back(number(in.find(*name)));
}

void R::endCuttingPlane()
{
    auto* const handler = change<TK_Cutting_Plane>();
    if (handler) {
        const int count = std::min(std::max(planeCount_, 0), static_cast<int>(planes_.size() / 4));
        if (!handler->set_planes(count, planes_.data())) QVX_THROW(QVXMemoryException, u"Failed to allocate planes");
    }
    endChange<TK_Cutting_Plane>();
    planes_.clear();
}

void R::userAttributes(const char** attributes)
{
    auto* const node =
        openNodes_.empty() ? nullptr : dynamic_cast<QVXContentPresentationModelViewNode*>(openNodes_.back().get());
    if (!change_ || !node) return;
    node->declareAll(attributes);
    for (const char** a = attributes; *a; a += 2) {
        const std::string_view name(*a);
        const std::size_t colon = name.find(':');
        if (colon == name.npos || name.starts_with("xmlns:")) continue;
        const std::string nameSpace(name.substr(0, colon + 1));
        change_->addUserAttribute(*a + colon + 1, a[1], nameSpace.c_str());
    }
}

}
