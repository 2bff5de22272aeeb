// The names and values that recorded scenes have in XML, for writing and reading.
#pragma once

#include "qvx/publisher/Camera.h"
#include "qvx/q3dtk/q3dtk.h"
#include "qvx/xml/XMLName.h"

namespace QVXToolkit {

struct SceneWord {
    std::uint32_t value;
    const char* text;
};
inline constexpr SceneWord sceneAttributes[] = {
    {2, "Color"}, {4, "CuttingPlane"}, {8, "ModellingMatrix"}, {16, "TextureMatrix"}, {32, "Visibility"}};
// Unknown modes are written like the last one.
inline constexpr SceneWord displayModes[] = {{1, "Shaded"}, {2, "Edges"}, {3, "ShadedWithEdges"}};

// In the order of writing. Environment and bump have a texture, but no colour.
struct ColorChannel {
    const char* type;
    std::uint16_t bit;
    TK_Color::Channel TK_Color::*channel;
    decltype(TK_Color::environment) TK_Color::*texture;
    bool (TK_Color::*setName)(const char* name);
};
inline constexpr ColorChannel colorChannels[] = {
    {"diffuse", TK_Color::has_diffuse, &TK_Color::diffuse, nullptr, &TK_Color::set_diffuse_name},
    {"specular", TK_Color::has_specular, &TK_Color::specular, nullptr, &TK_Color::set_specular_name},
    {"mirror", TK_Color::has_mirror, &TK_Color::mirror, nullptr, &TK_Color::set_mirror_name},
    {"transmission", TK_Color::has_transmission, &TK_Color::transmission, nullptr, &TK_Color::set_transmission_name},
    {"emission", TK_Color::has_emission, &TK_Color::emission, nullptr, &TK_Color::set_emission_name},
    {"environment", TK_Color::has_environment, nullptr, &TK_Color::environment, &TK_Color::set_environment_name},
    {"bump", TK_Color::has_bump, nullptr, &TK_Color::bump, &TK_Color::set_bump_name},
};

template<class Do> void eachCameraField(Q3DCamera& camera, Do field)
{
    field("positionX"_x, camera.position[0]);
    field("positionY"_x, camera.position[1]);
    field("positionZ"_x, camera.position[2]);
    field("targetX"_x, camera.target[0]);
    field("targetY"_x, camera.target[1]);
    field("targetZ"_x, camera.target[2]);
    field("upVectorX"_x, camera.up[0]);
    field("upVectorY"_x, camera.up[1]);
    field("upVectorZ"_x, camera.up[2]);
    field("fieldWidth"_x, camera.width);
    field("fieldHeight"_x, camera.height);
}

}
