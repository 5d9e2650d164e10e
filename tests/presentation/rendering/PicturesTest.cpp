// Tests facts about pictures. The camera looks straight down on a white floor of 20 by 20 metres, 4 pixels to the
// metre.
#include "core/assets/AssetLoad.h"
#include "core/views/MaterialExtension.h"
#include "engine/Scene.h"
#include "engine/devices/Display.h"
#include "engine/devices/Graphics.h"
#include "engine/input/Screen.h"
#include "engine/render/Instances.h"
#include "engine/render/Lighting.h"
#include "engine/render/Particles.h"
#include "tests/TestMatch.h"
#include "tests/TestScreen.h"
#include "tests/core/assets/TestContent.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

constexpr Color RED{1, 0, 0, 1}, BLUE{0, 0, 1, 1};

// Each test places a few objects, takes a picture and asks for the colour above a place on the
// floor. Boxes and lights are created in the engine's scene, so no match is run.
class Pictures : public TestScene {
protected:
    Pictures() {
        TestMatch::ConfigsOfGame();  // shaders are content
        Display::OpenOffScreen();
        m_camera.Owner().SetLocalPosition(UP * 15);
        m_camera.Owner().SetLocalRotation(Quaternion::FromEuler({90, 0, 0}));
        // Pitched by 45 degrees and turned by 90, the sun shines towards +x. A shadow therefore
        // falls as far to the side as its object is high.
        m_sun.SetLocalRotation(Quaternion::FromEuler({45, 90, 0}));
        m_sun.Add<DirectionalLight>();
        // The box is 1 m thick and centred at -0.5, which puts the surface of the floor at height
        // 0.
        Box({0, -0.5f, 0}, {20, 1, 20}, WHITE);
    }
    // An error in the log fails the test even if its pixels were right.
    ~Pictures() override {
        for (const LogLine& line : Log.Lines()) EXPECT_NE(line.Level, ELogLevel::Error) << line.Text;
    }

    // The colour is part of the mesh, so giving the box another mesh also changes its colour.
    static MeshRenderer& Box(Vector3 p_place, Vector3 p_size, Color p_color) {
        Object& box = Object::Create("Box");
        box.SetLocalPosition(p_place);
        return box.Add<MeshRenderer>(
            MeshRendererSettings{.Mesh = std::make_shared<RenderMesh>(BoxMesh(p_size, p_color))});
    }
    // Takes a new picture at each call, so changes show without running a frame. Rows count
    // downwards while z points up: (5, 5) becomes pixel (60, 20). A place at x = 10 or z = -10
    // would already be pixel 80, outside the picture.
    static Color32 At(float p_x, float p_z) {
        return Graphics::TakePicture().At(static_cast<int32_t>(40 + 4 * p_x), static_cast<int32_t>(40 - 4 * p_z));
    }
    // Compares two channels instead of an exact colour, as light and shadow change the brightness.
    // White and grey are neither red nor blue.
    static bool IsRed(Color32 p_pixel) { return p_pixel.R > p_pixel.B + 80; }
    static bool IsBlue(Color32 p_pixel) { return p_pixel.B > p_pixel.R + 80; }

    const Replaced m_screen = OnScreen({80, 80});
    const Replaced m_quality{Quality(), {}}, m_lighting{Lighting(), {}};
    // The size is half of the visible height: 20 m on 80 pixels give the 4 pixels per metre that
    // At relies on.
    Camera& m_camera = Object::Create("Camera").Add<Camera>(CameraSettings{.OrthographicSize = 10, .HasFog = false});
    Object& m_sun = Object::Create("Sun");
};

TEST_F(Pictures, HaveTheShadowWhereTheSunPutsIt) {
    // From 15 m up, half of this angle reaches 15 * tan(33.7°), about 10 m. The perspective view
    // thus shows the same piece of floor, and At stays valid for points on it.
    m_camera.Change([](CameraSettings& p_settings) { p_settings = {.FieldOfView = 67.4f, .HasFog = false}; });
    Box({0, 5, 0}, {2, 0.2f, 2}, RED);
    EXPECT_LT(At(5, 0).R, At(-5, 0).R - 30);
    m_sun.SetLocalRotation(Quaternion::FromEuler({45, 0, 0}));
    EXPECT_LT(At(0, 5).R, At(5, 0).R - 30);
    // The Low preset draws no shadows, so the shaded place becomes as bright as the open floor.
    Quality() = RenderSettings::Of(ERenderPreset::Low);
    EXPECT_NEAR(At(0, 5).R, At(5, 0).R, 5);
}

TEST_F(Pictures, LeaveOutWhatIsCulledOrHidden) {
    Box({5, 1, 5}, ONE * 2, RED).Owner().SetLayer(3);
    Scene& ofServer = Scene::Create("Server");
    HideScene(ofServer);
    Box({-5, 1, 5}, ONE * 2, RED).Owner().MoveTo(ofServer);
    EXPECT_TRUE(IsRed(At(5, 5)));
    EXPECT_FALSE(IsRed(At(-5, 5)));
    // The box is about 14 m below the camera, beyond the 8 m allowed for its layer.
    m_camera.Change([](CameraSettings& p_settings) { p_settings.LayerCullDistances[3] = 8; });
    EXPECT_FALSE(IsRed(At(5, 5)));
    m_camera.Change([](CameraSettings& p_settings) {
        // Lifts the distance limit again, so that only the mask can be what hides the box.
        p_settings.LayerCullDistances[3] = 0;
        p_settings.CullingMask = {~(1 << 3)};
    });
    EXPECT_FALSE(IsRed(At(5, 5)));
}

TEST_F(Pictures, ShowThePlayersOwnHandsInsideOfAWall) {
    m_camera.Change([](CameraSettings& p_settings) { p_settings = {.FieldOfView = 67.4f, .HasFog = false}; });
    // Reaches from -5 to -1, entirely below the floor, and can be seen only if it is drawn in
    // front.
    MeshRenderer& hand = Box({0, -3, 0}, ONE * 4, RED);
    Box({5, 1, 5}, ONE * 2, BLUE);
    EXPECT_FALSE(IsRed(At(0, 0))) << "below the floor";
    hand.Change([](MeshRendererSettings& p_settings) { p_settings.IsInFront = true; });
    EXPECT_TRUE(IsRed(At(0, 0)));
    EXPECT_TRUE(IsBlue(At(5, 5)));

    Object& muzzle = Object::Create("Muzzle");
    // At height -3 the flash is 18 m from the eye. Perspective moves it from x = -6 to -6 * 15 /
    // 18 = -5, where it is looked for.
    muzzle.SetLocalPosition({-6, -3, 0});
    muzzle.Add<ParticleSystem>(ParticleSettings{
        .Burst = 1, .Speed = {0, 0}, .Size = {4, 4}, .StartColor = RED, .EndColor = RED, .IsInFront = true});
    RunFrame(0);
    EXPECT_TRUE(IsRed(At(-5, 0))) << "the flash of a weapon in these hands";
}

TEST_F(Pictures, DrawWhatIsAlikeInOneCall) {
    // Shadows would add draw calls of their own and blur the count.
    Quality().ShadowDistance = 0;
    const auto mesh = Box({}, ONE, RED).GetMesh();
    At(0, 0);
    const uint32_t forOne = Graphics::Stats().DrawCalls;
    // Nine more boxes share the mesh of the first and must not raise the number of calls. They
    // turn red because SetMesh replaces their blue mesh.
    for (float x = -8; x < 9; x += 2) Box({x, 1, 6}, ONE, BLUE).SetMesh(mesh);
    EXPECT_TRUE(IsRed(At(8, 6)));
    EXPECT_EQ(Graphics::Stats().DrawCalls, forOne);
}

TEST_F(Pictures, StayTheSameWhenTheirSceneryIsCombined) {
    const Assets::TestContent content(
        {{"Heap",
          {"Object", R"({"Position": [2, 0, 0], "Rotation": [0, 90, 0], "Components": {"RuntimeCombine": {}}})"}}});
    const auto heap = Assets::GetOrLoadAssetAsync("Heap");
    Assets::FinishLoads();
    Object& root = heap->Prefab()->Clone(&Object::Create("Scenery"));
    const auto mesh = std::make_shared<RenderMesh>(BoxMesh(ONE * 2, RED));
    for (const float x : {-5.f, 5.f}) {
        MeshRenderer& box = Box({x, 1, 5}, ONE, BLUE);
        box.SetMesh(mesh);
        // The boxes were placed before they get their parent and have to stay there, although the
        // parent is shifted and turned. The combined instances must make up for both.
        box.Owner().SetParent(&root);
    }
    RunFrame(0.01);
    EXPECT_EQ(root.FindBelow<InstancesRenderer>()->Get().Groups->at(0).Instances.size(), 2u);
    // The single renderers are switched off, or the boxes would be drawn twice.
    EXPECT_FALSE(root.FindBelow<MeshRenderer>()->IsEnabled());
    EXPECT_TRUE(IsRed(At(-5, 5)));
    EXPECT_TRUE(IsRed(At(5, 5)));
    EXPECT_FALSE(IsRed(At(0, 5)));
}

TEST_F(Pictures, ShowAnOverlayInFrontAndTargetsCanBeReadBack) {
    Box({0, -5, 0}, ONE * 2, BLUE).Owner().SetLayer(4);
    Camera& overlay = *m_camera.Owner().Clone().Find<Camera>();
    overlay.Change([](CameraSettings& p_settings) {
        p_settings.IsOverlay = true;
        p_settings.CullingMask = {1 << 4};
    });
    EXPECT_FALSE(IsBlue(At(0, 0))) << "below the floor";
    // The overlay camera draws only as part of another camera's stack. It sees nothing but layer
    // 4, so the floor can't hide the box from it.
    m_camera.Change([&](CameraSettings& p_settings) { p_settings.Stack = {overlay}; });
    EXPECT_TRUE(IsBlue(At(0, 0)));
    Quality().RenderScale = 0.5f;
    EXPECT_TRUE(IsBlue(At(0, 0)));

    Box({0, 1, 8}, ONE * 2, RED);
    // 20 pixels for 20 m make one pixel per metre: the red box at z = 8 is in row 10 - 8 = 2.
    const Pixels photo = Graphics::Photograph(m_camera, {20, 20});
    EXPECT_TRUE(IsRed(photo.At(10, 2)));
    EXPECT_TRUE(IsBlue(photo.At(10, 10)));
}

TEST_F(Pictures, ShowTexturesUprightAndAsTheyChange) {
    const auto texture = TextureExtention::GenerateWhite();
    MaterialExtension::SetBaseTexture(Box(UP, {16, 1, 16}, WHITE).OwnMaterial(), texture);
    EXPECT_FALSE(IsRed(At(-4, 4)));
    // Pixel (0, 0) is the upper left corner. The red block covers one quarter of the texture, so
    // the other corners must stay white.
    texture->Write(Pixels(16, 16, Color32::From(RED)), 0, 0);
    EXPECT_TRUE(IsRed(At(-4, 4)));
    EXPECT_FALSE(IsRed(At(4, 4)));
    EXPECT_FALSE(IsRed(At(-4, -4)));

    const auto small = Texture::Target(4, 4);
    Graphics::Copy(*texture, *small);
    // Shrunk to 4 by 4, the red quarter is 2 by 2 pixels: (0, 0) lies within it and (0, 3) below
    // it.
    const Pixels copy = Graphics::ReadPixels(*small);
    EXPECT_TRUE(IsRed(copy.At(0, 0)));
    EXPECT_FALSE(IsRed(copy.At(0, 3)));
}

TEST_F(Pictures, KeepTheirShapeInAVideoOfAnotherShape) {
    const auto video = Texture::Target(80, 40), similar = Texture::Target(80, 78);
    Graphics::DrawFrameInto(*video);
    const Pixels wide = Graphics::ReadPixels(*video);
    // The square picture becomes 40 by 40 in the middle of the 80 by 40 video, from column 20 to
    // 59, with black bars on both sides.
    for (const auto& [x, isBlack] : {std::pair(18, true), {22, false}, {57, false}, {61, true}})
        EXPECT_EQ(wide.At(x, 20) == (Color32{0, 0, 0, 255}), isBlack) << x;
    Graphics::DrawFrameInto(*similar);
    // Exact proportions would leave a bar one pixel wide here. For so small a difference the
    // picture fills the whole target.
    EXPECT_NE(Graphics::ReadPixels(*similar).At(0, 20), (Color32{0, 0, 0, 255}));
}

TEST_F(Pictures, KeepACameraInItsViewportAndAPreviewTransparent) {
    MeshRenderer& glass = Box(UP, ONE * 10, {1, 0, 0, 0.5f});
    glass.OwnMaterial().Blend = EBlend::Transparent;
    glass.Owner().SetLayer(5);
    Camera& preview = *m_camera.Owner().Clone().Find<Camera>();
    preview.Change([](CameraSettings& p_settings) {
        p_settings.CullingMask = {1 << 5};
        p_settings.Background = EBackground::Color;
    });
    const Pixels photo = Graphics::Photograph(preview, {20, 20});
    // The glass covers the middle 10 of 20 pixels. In the corner there is only background, which
    // has to stay transparent.
    EXPECT_EQ(photo.At(0, 0).A, 0);
    EXPECT_NEAR(photo.At(10, 10).A, 128, 2);
    EXPECT_GT(photo.At(10, 10).R, 200) << "not darkened by its alpha";

    preview.Change([](CameraSettings& p_settings) {
        // The upper right quarter of each side, pixels 60 to 79 across. The corner at (9.5, 9.5)
        // shows the blue background beside the glass, and the other corners still belong to the
        // main camera.
        p_settings.Viewport = {0.75f, 0.75f, 0.25f, 0.25f};
        p_settings.BackgroundColor = BLUE;
        p_settings.Order = 1;
    });
    for (const ERenderPreset preset : {ERenderPreset::Low, ERenderPreset::High}) {
        Quality() = RenderSettings::Of(preset);
        EXPECT_TRUE(IsBlue(At(9.5f, 9.5f)));
        EXPECT_FALSE(IsBlue(At(9.5f, -9.5f)));
        EXPECT_FALSE(IsBlue(At(-9.5f, 9.5f)));
    }
}

TEST_F(Pictures, BendSkinsWithBonesAndShapes) {
    RenderMesh mesh = BoxMesh(ONE * 2, RED);
    mesh.Bones = {{"Arm"}};
    mesh.Skin.resize(mesh.Vertices.size());
    // The shape moves all vertices 6 m forward at full weight. A weight of 50 counts as half,
    // which gives 3 m.
    mesh.BlendShapes = {{"Tall", std::vector<Vector3>(mesh.Vertices.size(), FORWARD * 6)}};
    mesh.Finish();
    auto& skin = Object::Create("Figure").Add<SkinnedMeshRenderer>();
    skin.SetMesh(std::make_shared<RenderMesh>(std::move(mesh)));
    // Moving the only bone takes the whole box along, from the centre to x = 4.
    skin.FindBone("Arm")->SetLocalPosition(RIGHT * 4);
    EXPECT_TRUE(IsRed(At(4, 0)));
    EXPECT_FALSE(IsRed(At(0, 0)));
    skin.SetBlendShapeWeight("Tall", 50);
    EXPECT_TRUE(IsRed(At(4, 3)));
    EXPECT_FALSE(IsRed(At(4, 0)));
}

TEST_F(Pictures, ShowParticlesWhileTheyLive) {
    Object& source = Object::Create("Sparks");
    auto& sparks = source.Add<ParticleSystem>(ParticleSettings{
        .Burst = 3, .Spread = 0, .Speed = {10, 10}, .Size = {2, 2}, .StartColor = RED, .EndColor = RED});
    source.SetLocalPosition(UP);
    // This pitch turns the up axis of the source towards +z, the way the sparks fly. At 10 m/s
    // they are 5 m away after half a second.
    source.SetLocalRotation(Quaternion::FromEuler({90, 0, 0}));
    // A frame of no length releases the burst, so that the next one ages it by exactly 0.5 s.
    RunFrame(0);
    RunFrame(0.5);
    EXPECT_EQ(sparks.Count(), 3u);
    EXPECT_TRUE(IsRed(At(0, 5)));
    EXPECT_FALSE(IsRed(At(0, 0)));
    // The sparks are now 1.1 s old, past the end of their life.
    RunFrame(0.6);
    EXPECT_FALSE(sparks.IsPlaying());
}

TEST_F(Pictures, StayClearWhenSmokeIsRightBeforeTheEye) {
    // The eye is at 15 m, so the smoke is 10 m away at first and then 1 m. The near one must not
    // be drawn.
    for (const float height : {5.f, 14.f}) {
        Object& smoke = Object::Create("Smoke");
        smoke.SetLocalPosition(UP * height);
        smoke.Add<ParticleSystem>(
            ParticleSettings{.Burst = 1, .Speed = {0, 0}, .Size = {3, 3}, .StartColor = RED, .EndColor = RED});
        RunFrame(0);
        EXPECT_EQ(IsRed(At(0, 0)), height == 5);
        // Smoke left over from the first round would still colour the pixel in the second.
        smoke.Destroy();
    }
}

TEST_F(Pictures, ShowLinesTrailsAndMaskedSprites) {
    Object::Create("Line").Add<LineRenderer>(LineSettings{{}, {{-8, 1, -8}, {8, 1, -8}}, 2, 2, RED, BLUE});
    EXPECT_TRUE(IsRed(At(-7, -8)));
    EXPECT_TRUE(IsBlue(At(7, -8)));

    Object& ball = Object::Create("Ball");
    ball.Add<TrailRenderer>(TrailSettings{{}, 0.25f, 0.1f, 2, 2, RED, RED});
    // The ball moves 4 m per 0.1 s. It passed x = 5 in the last step but x = -5 more than 0.25 s
    // ago, so that end of the trail has faded.
    for (float x = -8; x < 9; x += 4) {
        ball.SetLocalPosition({x, 1, 8});
        RunFrame(0.1);
    }
    EXPECT_TRUE(IsRed(At(5, 8)));
    EXPECT_FALSE(IsRed(At(-5, 8)));

    // The masked sprite is 8 m wide and its mask 2 m. At x = 3 the sprite would be there, but the
    // mask isn't, so nothing blue may show.
    for (const auto& [size, masking] : {std::pair(8.0f, EMasking::InsideMask), {2, EMasking::IsMask}}) {
        Object& sprite = Object::Create("Sprite");
        sprite.SetLocalPosition(UP);
        sprite.Add<SpriteRenderer>(
            SpriteSettings{.Size = {size, size}, .Color = BLUE, .FacesCamera = true, .Masking = masking});
    }
    EXPECT_TRUE(IsBlue(At(0, 0)));
    EXPECT_FALSE(IsBlue(At(3, 0)));
}

}
}
