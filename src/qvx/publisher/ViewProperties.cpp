#include "qvx/publisher/ViewProperties.h"

#include <algorithm>
#include <charconv>

using namespace QVXCore;

namespace QVXToolkit {

namespace {

// The numbers with seven significant digits, separated by spaces.
QVXString textOf(std::initializer_list<float> numbers)
{
    std::string text;
    for (const float number : numbers) {
        char digits[32];
        const auto end = std::to_chars(std::begin(digits), std::end(digits), number, std::chars_format::general, 7).ptr;
        std::replace(digits, end, 'e', 'E');
        if (!text.empty()) text += ' ';
        text.append(digits, end);
    }
    return text.c_str();
}

QVXString textOf(const float (&vector)[3]) { return textOf({vector[0], vector[1], vector[2]}); }

class HiddenProperties {
public:
    explicit HiddenProperties(QVXPropertyContainer& to) : to_(to) {}

    void add(const QVXString& name, const QVXString& value) { to_.addProperty(name, value, u"hidden", {}, {}); }
    void add(const char16_t* prefix, const Q3DCamera& camera)
    {
        const auto put = [&](const char16_t* what, const QVXString& value) {
            QVXString name = prefix;
            name.append(what);
            add(name, value);
        };
        put(u"CameraProjection", camera.projection == 1 ? u"1" : u"0");
        put(u"CameraPosition", textOf(camera.position));
        put(u"CameraTarget", textOf(camera.target));
        put(u"CameraUpVector", textOf(camera.up));
        put(u"CameraField", textOf({camera.width, camera.height, camera.up[2]})); // viewers count on three numbers
    }

private:
    QVXPropertyContainer& to_;
};

}

void addViewProperties(const QVXModel& model, QVXPropertyContainer& to)
{
    const QVXModel::Appearance& looks = model.appearance();
    HiddenProperties hidden(to);
    hidden.add(u"_UseDefaultLighting", u"1");
    hidden.add(u"_PolygonHandedness", u"left");
    hidden.add(u"_UseSilhouetteEdges", u"1");
    if (looks.edges) hidden.add(u"_EdgeColor", textOf({(*looks.edges)[0], (*looks.edges)[1], (*looks.edges)[2]}));
    if (looks.showCompass == 0 || looks.showCompass == 1)
        hidden.add(u"_GyroboxShowCompass", looks.showCompass == 1 ? u"on" : u"off");
    if (looks.home) hidden.add(u"_GyroboxHome", looks.home->camera);
    if (looks.displayMode > 0) hidden.add(u"_DisplayMode", std::to_string(looks.displayMode).c_str());
    if (looks.camera) hidden.add(u"_", *looks.camera);
}

}
