#include "engine/devices/Display.h"
#include "engine/devices/Graphics.h"
#include "engine/render/Camera.h"
#include "engine/render/Lighting.h"
#include "engine/render/MeshRenderers.h"
#include "presentation/avatars/JoinedClothes.h"
#include "tests/TestScreen.h"
#include "tests/presentation/avatars/TestAvatars.h"

namespace Drovix::Avatars {
namespace {

/// Four avatars in different clothes, side by side, and a camera that looks at them.
struct FourBefore {
    static constexpr int32_t WIDTH = 1280, HEIGHT = 720;

    explicit FourBefore(float p_distance) {
        Engine::Display::OpenOffScreen();
        const AuthoredAvatar looks[] = {
            {.Items = {{"top_armor", 1}, {"pants_cargo", 2}, {"shoes_steel"}, {"hair_curls", 1}, {"beard_full", 1}}},
            {.SkinColorInColorpalette = 4, .Items = {{"top_vest", 3}, {"pants_shorts", 1}, {"hair_buzz", 3}}},
            {.Items = {{"top_robe", 2}, {"pants_skirt"}, {"shoes_curly", 2}, {"hair_bob", 4}}},
            {.Items = {{"top_hoodie", 4}, {"pants_breeches", 3}, {"hair_buns", 2}}, .Deformations = {{"Stout", 1}}}};
        float x = -1.5f;
        for (const AuthoredAvatar& look : looks) {
            AvatarRenderer& avatar = *Four.emplace_back(&Avatars.Add(look));
            avatar.Owner().SetLocalPosition({x++, 0, p_distance});
            avatar.Owner().SetLocalRotation(Quaternion::FromEuler({0, 60 * x, 0}));
            avatar.Apply();
        }
        Avatars.Settle();
        Engine::Object& eyes = Engine::Object::Create("Eyes");
        eyes.SetLocalPosition(UP);
        eyes.Add<Engine::Camera>(Engine::CameraSettings{.HasShadows = false});
    }

    const Replaced Screen = OnScreen({WIDTH, HEIGHT});
    const Replaced Quality{Engine::Quality(), {}};
    const Replaced Lighting{Engine::Lighting(), {}};
    TestAvatars Avatars;
    std::vector<AvatarRenderer*> Four;
};

/// The avatars stand as near as simple figures are ever drawn. Nobody may see when one takes the place of an avatar.
TEST(SimpleFigure, LooksLikeTheAvatarFromAfar) {
    const FourBefore scene(29);
    constexpr int32_t WIDTH = FourBefore::WIDTH, HEIGHT = FourBefore::HEIGHT;
    const Engine::Pixels simple = Engine::Graphics::TakePicture();
    const uint64_t triangles = Engine::Graphics::Stats().Triangles;
    const Replaced detail(Engine::Quality().DetailBias, 100);
    const Engine::Pixels whole = Engine::Graphics::TakePicture();
    EXPECT_LT(4 * triangles, Engine::Graphics::Stats().Triangles);

    // The figures are some 45 pixels high. Their pixels differ by a few shades on average, more or less with their
    // pose, which depends on how long they took to load.
    int32_t difference = 0, count = 0;
    for (int32_t row = HEIGHT / 2 - 30; row < HEIGHT / 2 + 30; ++row) {
        for (int32_t column = WIDTH / 2 - 60; column < WIDTH / 2 + 60; ++column, count += 3) {
            const Engine::Color32 one = simple.At(column, row), other = whole.At(column, row);
            difference += std::abs(one.R - other.R) + std::abs(one.G - other.G) + std::abs(one.B - other.B);
        }
    }
    EXPECT_LT(difference, 6 * count);
}

/// The share of pixels that differ by more than so many shades.
static float Difference(const Engine::Pixels& p_one, const Engine::Pixels& p_other, int32_t p_shades = 4) {
    size_t different = 0;
    for (size_t i = 0; i < p_one.Values.size(); ++i) {
        const Engine::Color32 one = p_one.Values[i], other = p_other.Values[i];
        different += std::abs(one.R - other.R) > p_shades || std::abs(one.G - other.G) > p_shades ||
                     std::abs(one.B - other.B) > p_shades;
    }
    return static_cast<float>(different) / static_cast<float>(p_one.Values.size());
}

/// So many pixels may differ: where two layers of clothes lie on each other, the order of drawing decides.
static constexpr float HARDLY_ANY = 1 / 2000.f;

TEST(MergedMesh, ShowsNoSkinThroughClothesWhenItsTrianglesAreCoarse) {
    const FourBefore scene(13);
    const Replaced low(Engine::Quality().DetailBias, 0.5f);
    const Engine::Pixels coarse = Engine::Graphics::TakePicture();
    const uint64_t triangles = Engine::Graphics::Stats().Triangles;
    const Replaced detail(Engine::Quality().DetailBias, 100);
    const Engine::Pixels whole = Engine::Graphics::TakePicture();
    EXPECT_LT(4 * triangles, 3 * Engine::Graphics::Stats().Triangles);
    // The pose depends on how long the avatars took to load, and so do these pixels: they are 1 of 6,000. Bare legs
    // would be twice as many.
    constexpr float SOME_EDGES = 1 / 4200.f;
    constexpr int32_t SHADES_OF_SKIN = 90;
    EXPECT_LT(Difference(coarse, whole, SHADES_OF_SKIN), SOME_EDGES);
}

TEST(JoinedClothes, LookAsTheyDoOneByOne) {
    const FourBefore scene(3.5f);
    const Engine::Pixels joined = Engine::Graphics::TakePicture();
    const uint64_t calls = Engine::Graphics::Stats().DrawCalls;
    for (const AvatarRenderer* avatar : scene.Four) avatar->BodyRenderer()->SetPieces({}, nullptr);
    const Engine::Pixels single = Engine::Graphics::TakePicture();
    EXPECT_GE(Engine::Graphics::Stats().DrawCalls, calls + 8);
    EXPECT_LT(Difference(joined, single), HARDLY_ANY);
}

TEST(JoinedClothes, AllPartsOfAnItemGetItsShadows) {
    Engine::RenderMesh merged;
    merged.Vertices.resize(6);
    for (Engine::Vertex& vertex : merged.Vertices) vertex.Openness = 100;
    merged.Indices = {0, 1, 2, 3, 4, 5};
    merged.SubMeshes = {{.FirstIndex = 0, .IndexCount = 3}, {.FirstIndex = 3, .IndexCount = 3}};
    const auto material = Engine::Material::Default()->Copy();
    material->SetFloat("_VertexShadowStrength", 1);
    const std::vector materials(2, material);
    JoinClothes(merged, TakeDyes(materials, *material));
    EXPECT_LT(merged.Vertices[0].Openness, 100);
    EXPECT_EQ(merged.Vertices[5].Openness, merged.Vertices[0].Openness);
}

TEST(AvatarAnimator, PosesAnAvatarWithoutItsJointsAsWithThem) {
    const FourBefore scene(9);
    for (const AvatarRenderer* avatar : scene.Four) {
        auto& animator = *avatar->Owner().Find<Animation::AvatarAnimator>();
        animator.SetMotion({0.05f, 0, 0.1f});
        animator.XRotation = 50;
    }
    for (int frame = 0; frame < 20; ++frame) Engine::RunFrame(1 / 30.0);
    const Engine::Pixels alone = Engine::Graphics::TakePicture();
    for (const AvatarRenderer* avatar : scene.Four) avatar->BodyAnimator()->Advance(0);
    const Engine::Pixels withJoints = Engine::Graphics::TakePicture();
    EXPECT_LT(Difference(alone, withJoints), HARDLY_ANY);
    for (int frame = 0; frame < 10; ++frame) Engine::RunFrame(1 / 30.0);
    EXPECT_GT(Difference(alone, Engine::Graphics::TakePicture()), 4 * HARDLY_ANY) << "they walk";
}

}
}
