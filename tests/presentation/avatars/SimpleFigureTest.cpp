#include "engine/devices/Display.h"
#include "engine/devices/Graphics.h"
#include "engine/render/Lighting.h"
#include "tests/TestScreen.h"
#include "tests/presentation/avatars/TestAvatars.h"

namespace Drovix::Avatars {
namespace {

/// The nearest place where simple figures are drawn. Nobody may see when one takes the place of the other.
TEST(SimpleFigure, LooksLikeTheAvatarFromAfar) {
    constexpr float DISTANCE = 29;
    constexpr int32_t WIDTH = 1280, HEIGHT = 720;
    const Replaced screen = OnScreen({WIDTH, HEIGHT});
    const Replaced quality{Engine::Quality(), {}}, lighting{Engine::Lighting(), {}};
    TestAvatars avatars;
    Engine::Display::OpenOffScreen();
    const AuthoredAvatar looks[] = {
        {.Items = {{"top_armor", 1}, {"pants_cargo", 2}, {"shoes_steel"}, {"hair_curls", 1}, {"beard_full", 1}}},
        {.SkinColorInColorpalette = 4, .Items = {{"top_vest", 3}, {"pants_shorts", 1}, {"hair_buzz", 3}}},
        {.Items = {{"top_robe", 2}, {"pants_skirt"}, {"shoes_curly", 2}, {"hair_bob", 4}}},
        {.Items = {{"top_hoodie", 4}, {"pants_breeches", 3}, {"hair_buns", 2}}, .Deformations = {{"Stout", 1}}}};
    float x = -1.5f;
    for (const AuthoredAvatar& look : looks) {
        AvatarRenderer& avatar = avatars.Add(look);
        avatar.Owner().SetLocalPosition({x++, 0, DISTANCE});
        avatar.Owner().SetLocalRotation(Quaternion::FromEuler({0, 60 * x, 0}));
        avatar.Apply();
    }
    avatars.Settle();
    Engine::Object& eyes = Engine::Object::Create("Eyes");
    eyes.SetLocalPosition(UP);
    eyes.Add<Engine::Camera>(Engine::CameraSettings{.HasShadows = false});

    const Engine::Pixels simple = Engine::Graphics::TakePicture();
    const uint64_t triangles = Engine::Graphics::Stats().Triangles;
    const Replaced detail(Engine::Quality().DetailBias, 100);
    const Engine::Pixels whole = Engine::Graphics::TakePicture();
    EXPECT_LT(4 * triangles, Engine::Graphics::Stats().Triangles);

    // The figures are some 45 pixels high. Their pixels differ by a few shades on average.
    int32_t difference = 0, count = 0;
    for (int32_t row = HEIGHT / 2 - 30; row < HEIGHT / 2 + 30; ++row) {
        for (int32_t column = WIDTH / 2 - 60; column < WIDTH / 2 + 60; ++column, count += 3) {
            const Engine::Color32 one = simple.At(column, row), other = whole.At(column, row);
            difference += std::abs(one.R - other.R) + std::abs(one.G - other.G) + std::abs(one.B - other.B);
        }
    }
    EXPECT_LT(difference, 5 * count);
}

}
}
