#include "engine/ui/Canvas.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using Engine::EKey;

TEST_F(Tour, ShowsTheLoadingScreenUntilThereIsAPlayer) {
    Online.AddClient();
    WAIT(Online, Shows("Loading…"));
    RunTicks(30);
    Stop("loading");
}

TEST_F(Tour, ThroughTheSettings) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Hold({EKey::Escape});
    Stop("settings");
    Tap("Controls");
    EXPECT_TRUE(Shows("Turning speed"));
    Stop("settings-controls");
    Tap("Back");
    Tap("Delete account");
    Stop("settings-delete-account");
    Tap("No");
    Tap("Back");
    EXPECT_FALSE(Shows("Log out"));
}

TEST_F(Tour, ShowsEveryWidget) {
    const auto sheet = Assets::GetOrLoadAssetAsync("WidgetSheet");
    WAIT(Online, sheet->Prefab());
    Engine::Object& canvas = Engine::Object::Create("Canvas");
    canvas.Add<Engine::Canvas>();
    sheet->Prefab()->Clone(&canvas);
    RunTicks(30);
    Stop("widgets");
}

}
