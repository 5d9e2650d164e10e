/*
 * Sends a problem report and then works through the debug tools, checking the files that appear in
 * the device's data folder as well as the state of client and server. The account gets its grant
 * before the arrival, and later steps need the panels that earlier ones opened or closed.
 * ContentOf gives an empty text for a missing file, so that such a file fails a check with a
 * readable message.
 */
#include <gmock/gmock.h>

#include "data/ai/AIState.h"
#include "data/combat/Health.h"
#include "data/telemetry/Reports.h"
#include "presentation/ui/guidance/Hints.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using Engine::EKey;
using testing::HasSubstr;
using TelemetryTour = Tour;

/// The content of the file with that name in the user's data; empty when there is none.
static std::string ContentOf(const char* p_name) {
    // Searches all subfolders and takes the first match, so a name has to be unique below the data
    // folder for the result to be certain.
    for (const auto& file : std::filesystem::recursive_directory_iterator(DeviceFolders::Current->Data))
        if (file.path().filename() == p_name) return *ReadDeviceFile(file.path());
    return "";
}

TEST_F(TelemetryTour, AReportIsSentAndADeveloperLooksInside) {
    Online.Services.Grant(Online.Services.Player("Ann").Email, "Privileged");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Hold({EKey::Escape});
    WAIT(Online, Engine::FindTouchable("OpenDebugPanel").has_value());
    Tap("OpenDebugPanel");
    Stop("debug-settings");
    Tap("CloseDebugPanel");

    Tap("ReportProblem");
    WAIT(Online, Engine::FindTouchable("Summary").has_value());
    Tap("Bug");
    Tap("Summary");
    Type("The fountain is dry");
    Stop("report-form");
    Tap("Submit");
    WAIT(Online, !Client().uI.Is<Reporting::UI::UserReportMenu>());
    EXPECT_THAT(ContentOf("report.json"),
                testing::AllOf(HasSubstr(R"("Summary":"The fountain is dry")"),
                               HasSubstr(R"({"Name":"Category","Value":"Bug"})"), HasSubstr(Online.IdOf("Ann"))));
    // Every JPEG file begins with these two bytes, so this tells a real picture from an empty or
    // foreign file.
    EXPECT_THAT(ContentOf("screenshot.jpg"), testing::StartsWith("\xFF\xD8"));
    EXPECT_THAT(ContentOf("gamecontextdump.json"), HasSubstr("LocalPlayer"));

    Hold({EKey::F3});
    WAIT(Online, Engine::FindTouchable("Charts").has_value());
    WAIT(Online, Client().game.HasUnique<Reporting::MemoryInfo>());
    Tap("DisplayCharts");
    Tap("DisplayActions");
    UI::Hints::HintsUtil::CheckHint(UI::Hints::EHintType::TapOnPlay);
    Tap("ResetHints");
    EXPECT_FALSE(UI::Hints::HintsUtil::IsAlreadySeen(UI::Hints::EHintType::TapOnPlay));
    const Vector3 before = PlaceOf(Player());
    Tap("SendJoystick");
    EXPECT_NE(PlaceOf(Player()), before);
    Tap("LocalDump");
    EXPECT_THAT(ContentOf("Game.json"), HasSubstr("LocalPlayer"));
    // The dump shows the state of the game, but the token of the session must not get into it.
    EXPECT_THAT(ContentOf("Game.json"), testing::Not(HasSubstr(*Client().dBIO.Unique<DB::AuthToken>().Token)));
    RunTicks(80);
    Tap("DisplayCriticalActions");
    WAIT(Online, Engine::FindTouchable("FreezeServer").has_value());
    Stop("debug-hud");
    Tap("SwitchTrees");
    WAIT(Online, Online.Server().game.Is<AI::GraphsUpdateDisabled>());
    Tap("GiveBooster");
    Tap("CloseDebug");
    EXPECT_FALSE(Shows("Charts"));
    WAIT(Online, Shows("Continue"));
    Stop("debug-booster");

    // Five fingers, at x from 400 to 640 in steps of 60, stay down together. That brings back the
    // panel that was closed above.
    for (int finger = 0; finger < 5; ++finger) Engine::Feed::Touch(finger, {400.f + 60 * finger, 300});
    WAIT(Online, Shows("Charts"));
}

}
