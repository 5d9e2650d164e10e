#include "data/body/Players.h"
#include "engine/input/Feed.h"
#include "engine/ui/Gui.h"
#include "tests/TestOnline.h"

namespace Drovix::UI {
namespace {

TEST(SettingsMenu, AnAccountIsDeletedOnlyAfterAYesAndLoggedOutOnlyThen) {
    TestOnline online;
    online.AddPlayer("Ann");
    const auto tap = [&](const char* p_button) {
        WAIT(online, Engine::FindTouchable(p_button).has_value());
        online.Match().RunTicks(10);
        Engine::Feed::Touch(0, Engine::FindTouchable(p_button)->Point);
        Engine::Feed::Lift(0);
        online.Match().RunTicks(3);
    };
    online.Services.Fail("user.v1.Users/Delete", Services::EStatus::Internal, 1);
    for (const char* button : {"Settings", "Delete account", "No", "Delete account", "Yes"}) tap(button);
    WAIT(online, online.Match().Log.Contains("Failed to delete the account"));
    EXPECT_FALSE(Engine::FindTouchable("Close"));
    for (const char* button : {"Delete account", "Yes", "Close"}) tap(button);
    EXPECT_EQ(online.Services.CallsTo("user.v1.Users/Delete"), 2);
    Engine::Feed::Reset();
}

}
}
