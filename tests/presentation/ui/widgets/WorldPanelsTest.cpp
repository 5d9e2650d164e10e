/*
 * Tests panels that stand in the 3D world and are worked by fingers. A panel is built from a JSON
 * text or a view prefab, the finger is handed straight to a control or sent as a touch on the
 * screen, and the result is read back from colliders, images, scroll position and focus. Distance
 * and what a mask leaves visible decide whether a control can be touched.
 */
#include "presentation/ui/widgets/WorldPanels.h"

#include "engine/physics/Collider.h"
#include "engine/ui/controls/TextField.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/widgets/FingerReceivers.h"
#include "tests/TestScreen.h"
#include "tests/presentation/ui/TestHud.h"

namespace Drovix::UI3D {
namespace {

// The mask List fills the canvas of 200 units while Content is 400 high, so at first only its
// upper half shows. Half runs from 150 to 250 below the top of Content, so the mask cuts it at 200
// and leaves its upper 50 units. Out runs from 300 to 400 and lies wholly outside.
constexpr const char* PANEL = R"({"Size": 200, "Position": [0, 0, 3], "Scale": 0.01, "UI3D.Canvas": {}, "Children": [
    {"Name": "List", "UI3D.Mask": {}, "ScrollView": {}, "UI3D.ScrollRect": {}, "Children": [
        {"Name": "Content", "At": "Top", "Size": [0, 400], "Children": [
            {"Name": "Half", "At": "Top", "Size": 100, "Margin": 150, "Image": "blue", "UI3D.Button": {"ClickColor": "ink"}},
            {"Name": "Out", "At": "Bottom", "Size": 100, "UI3D.Button": {}}]}]}]})";

TEST(WorldPanels, AButtonIsTouchedWhereItsMaskShowsIt) {
    TestScreen screen(PANEL, false);
    const auto& collider = screen.Get<Engine::BoxCollider>("Half").Get();
    EXPECT_LT(Distance(collider.Size, {100, 50, 0.1f}), 0.01f);
    // The centre is measured from the button's top edge: the visible strip runs from 0 to -50, so
    // its middle is at -25.
    EXPECT_LT(Distance(collider.Center, {0, -25, -0.2f}), 0.01f);
    EXPECT_FALSE(screen.Get<Engine::BoxCollider>("Out").IsEnabled());

    Button& button = screen.Get<Button>("Half");
    int clicks = 0;
    button.OnClick.Always([&] { ++clicks; });
    Engine::Finger finger;
    EXPECT_FALSE(button.FingerTap({finger, {.Distance = 12}, true}));
    EXPECT_FALSE(button.FingerTap({finger, {.Distance = 3}, false}));
    for (int tap = 0; tap < 2; ++tap) EXPECT_TRUE(button.FingerTap({finger, {.Distance = 3}, true}));
    EXPECT_EQ(screen.Get<Engine::Image>("Half").GetColor(), button.Get().ClickColor);
    screen.Run(0.2f);
    EXPECT_EQ(screen.Get<Engine::Image>("Half").GetColor(), Engine::WHITE);
    EXPECT_EQ(clicks, 2);
    EXPECT_EQ(screen.Errors(), "");
}

TEST(WorldPanels, ContentFollowsTheFinger) {
    TestScreen screen(PANEL, false);
    auto& camera = Engine::Object::Create("Camera").Add<Engine::Camera>();
    const Replaced player(Cameras::PlayerCamera::Instance, camera);
    screen.Touch({640, 360});
    screen.Get<ScrollRect>("List").FingerDown(
        {*Engine::Touches::Fingers()[0], {.Point = {0, 0, 3}, .Distance = 3}, false});
    screen.Touch({640, camera.WorldToScreen({0, 0.2f, 3}).Y});
    // A move of 0.2 in the world is 20 panel units at scale 0.01, and Content can travel 400 - 200
    // = 200, so the position falls by 20 / 200 from 1 to 0.9.
    EXPECT_NEAR(screen.Get<Engine::ScrollView>("List").NormalizedPosition().Y, 0.9f, 0.001f);
}

using SignInTheWorld = TestHud;

TEST_F(SignInTheWorld, ATapFromAfarGivesItsFieldTheKeyboardAndTheNextTakesItAway) {
    GameEntity& entity = Client.game.CreateEntity();
    entity.Add<Views::ClientViewPrefab>({{"SampleSign"}});
    entity.Set<Views::ShouldLoadView>(true);
    ASSERT_TRUE(Match.RunUntil([&] { return entity.Has<Views::ViewPrefabInstance>(); }));
    Engine::Object& panel = *entity.Get<Views::ViewPrefabInstance>().Instance;
    panel.SetLocalScale(ONE * 0.005f);
    panel.SetWorldPosition({0, 1.4f, 8});
    Match.RunTicks(5);
    EXPECT_TRUE(Engine::PartOf<Engine::Image>(panel, "Emblem").IsEnabled());

    auto& field = Engine::PartOf<Engine::TextField>(panel, "Note");
    const Vector3 point = Cameras::PlayerCamera::Instance->WorldToScreen(field.Owner().WorldPosition());
    // A drag of no length serves as the tap, at the point where the player's camera sees the
    // field.
    Drag({point.X, point.Y}, {});
    ASSERT_TRUE(field.IsFocused());
    Engine::Feed::Type("Hello");
    Match.RunTicks(2);
    Drag({point.X, point.Y}, {});
    EXPECT_FALSE(field.IsFocused());
    EXPECT_EQ(field.Text(), "Hello");
    EXPECT_EQ(Match.Errors(), "");
}

TEST(FingerReceivers, OnlyATapIsTakenWithoutAListener) {
    Engine::Finger finger;
    UI::FingerDownReceiver down;
    EXPECT_TRUE(UI::FingerTapReceiver().FingerTap({finger, {}, true}));
    // The down receiver takes a finger only once something listens, and then only when the last
    // argument is true.
    EXPECT_FALSE(down.FingerDown({finger, {}, true}));
    down.OnFingerDown.Always([](Engine::Finger&) {});
    EXPECT_TRUE(down.FingerDown({finger, {}, true}));
    EXPECT_FALSE(down.FingerDown({finger, {}, false}));
}

}
}
