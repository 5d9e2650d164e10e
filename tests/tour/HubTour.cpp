/*
 * Plays scripted walks from the first sign-in through the hub into a match and back, and calls
 * Stop with a name at each view worth keeping. Input goes in as keys, taps and typed text, or as
 * inputs and commands where a menu is not the point. WAIT then holds the walk until the client's
 * texts or the server's state show the effect. Each step relies on the screen that the step before
 * has left open, so the order within a test matters. The static helpers read back what the map has
 * drawn.
 */
#include "core/life/TimeHelpers.h"
#include "data/ai/Arena.h"
#include "data/world/Factions.h"
#include "data/world/TimedSessions.h"
#include "engine/ui/RectTransform.h"
#include "net/inputs/InputService.h"
#include "presentation/realm/map/MapFrame.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using Engine::EKey;
using Engine::FindTouchable;

// Puts the onboarding over the configs with a realm, since this walk has to pass the steps for
// look and name and still end in a hub.
struct FirstStart : Tour {
    FirstStart() : Tour(TestMatch::WithOnboarding(TestMatch::ConfigsWithRealm())) {}
};

TEST_F(FirstStart, FromTheTitleToTheHub) {
    Online.AddClient(true);
    RunTicks(20);
    Stop("start-splash");
    WAIT(Online, FindTouchable("Play").has_value());
    // Runs until the figures are dressed and the curtain is up.
    for (int i = 0; i < 5; ++i) Assets::FinishLoads(), RunTicks(8);
    Stop("start-title");
    // Enter works the button Play here, while the second visit to the title taps it, so both ways
    // are covered.
    Hold({EKey::Enter});
    WAIT(Online, FindTouchable("Accept").has_value());
    Stop("start-terms");
    Tap("Accept");

    Type("rosa@example.org");
    // An empty entry is sent first to get the complaint. The walk stays at the same field, which
    // the long password fills below.
    Type("");
    EXPECT_TRUE(Shows("Password is empty."));
    Stop("start-sign-in");
    // Held back before the password goes in, because that entry starts the search for a faction.
    // Otherwise the text could be gone before its picture is taken. Heal lets the walk go on.
    Online.Services.Hold("faction.v1.Picker/");
    Type("a long secret");
    WAIT(Online, Shows("Finding your faction"));
    RunTicks(10);
    Stop("start-faction");
    Online.Services.Heal();
    WAIT(Online, FindTouchable("I promise").has_value());
    Stop("start-rules");
    Tap("I promise");

    WAIT(Online, FindTouchable("hair_ponytail").has_value());
    // The button can be there while the loading text is still up, so the picture needs both waits.
    WAIT(Online, !Shows("Loading…"));
    RunTicks(15);
    EXPECT_FALSE(FindTouchable("Back")) << "there is no look to go back to";
    Tap("hair_ponytail");
    Stop("start-avatar");
    Tap("That's me!");

    WAIT(Online, Shows("Choose your name"));
    WAIT(Online, !Shows("Loading…"));
    RunTicks(30);
    Stop("start-name");
    (void)Online.Services.Player("Bob");
    // The line above sees to it that a player Bob exists, so this name has to be refused.
    Type("Bob");
    WAIT(Online, Shows("Another player has this name. Choose another one."));
    Stop("start-name-taken");
    // One press for each letter of Bob. The refused name stays in the field, and a letter left
    // over would become part of the next one.
    for (int letter = 0; letter < 3; ++letter) Hold({EKey::Backspace});
    // Goes in as ROSA and is expected in the hub as Rosa, so the walk also covers the change of
    // case.
    Type("ROSA");
    ASSERT_NO_FATAL_FAILURE(AwaitHub());
    EXPECT_TRUE(Shows("Rosa"));
    Stop("start-hub");
    Hold({EKey::Tab});
    EXPECT_TRUE(Shows("Your team"));
    EXPECT_TRUE(Shows("Rosa"));

    const std::string rosa = Online.Services.UserId("rosa@example.org");
    {
        // Takes the user's tokens away behind the client's back. The scope ends this call to the
        // store before the client makes its own.
        Services::Call call(Online.Services.Store());
        call.Db.Run("DELETE FROM tokens WHERE user = ?", {rosa});
        call.Commit();
    }
    (void)DB::Call(Client().dBIO, Api::Users::GetMany, {});
    // The answer to the request above is thrown away. It is made so that the client notices its
    // lost token and falls back to the title.
    WAIT(Online, Shows("Team up. Take the valley."));
    WAIT(Online, FindTouchable("Play").has_value());
    RunTicks(30);
    Stop("start-again");
    Tap("Play");
    WAIT(Online, FindTouchable("Accept").has_value());
    Tap("Accept");
    RunTicks(15);
    EXPECT_TRUE(Shows("Please sign in again."));
    Stop("start-sign-in-again");
    // The same client now signs in with the other account, so the hub has to come up with Bob's
    // name.
    const auto [email, password] = Online.Services.Player("Bob");
    Type(email);
    Type(password);
    WAIT(Online, Shows("Bob"));
    WAIT(Online, !Shows("Loading…"));
    RunTicks(30);
    Stop("start-another");
}

TEST_F(Tour, ThroughTheMenusOfTheHub) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Hold({EKey::I});
    RunTicks(15);
    WAIT(Online, Shows("Ann"));
    WAIT(Online, Shows("Fixers"));
    WAIT(Online, Shows("0 / 10"));
    Stop("hub-profile");
    Hold({EKey::Escape});
    Hold({EKey::O});
    Stop("hub-friends");
    // Kept from before the change, because the wait below knows the new faction only by an id that
    // differs.
    const uint32_t faction = Player().Get<Factions::FactionRef>().FactionId;
    Tap("Change faction");
    Stop("hub-other-side");
    ASSERT_NO_FATAL_FAILURE(AwaitDeck());
    for (int presses = 0; presses < 2; ++presses) Hold({EKey::Enter});
    WAIT(Online, Player().Get<Factions::FactionRef>().FactionId != faction);
    // Cancel belongs to a running search for a match, so its absence shows that neither press has
    // joined the line.
    EXPECT_FALSE(Shows("Cancel")) << "the second press must not start a match";

    CreateCommand<Transforms::Teleport>(Online.Server(), {{-597.4f, 0.5f, -608.3f}}, IdOf(Player()));
    RunTicks(30);
    Stop("hub-herald");

    GameContext& game = Online.Server().game;
    // The session comes first, since the timer is put on the entity that holds it.
    game.ReplaceUnique<TimedSessions::TimedSession>({TimedSessions::ETimedSessionState::Closed, {}});
    TimeHelpers::ReplaceTimer(*game.UniqueEntity<TimedSessions::TimedSession>(), Online.Server(), 270);
    RunTicks(20);
    Stop("hub-closed");
}

TEST_F(Tour, LateIntoAMatchThatRuns) {
    using Episodes::Matchmaking::MatchmakingConfigComponent;
    // Changes the limit while the server runs, so that the test can first shut the match to the
    // player and later open it.
    const auto setPlaces = [this](uint8_t p_places) {
        Configure<MatchmakingConfigComponent>(Online.Server(),
                                              [&](auto& p_config) { p_config.MaxPlayersPerFaction = p_places; });
    };
    AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    ASSERT_TRUE(SendIntoMatch(Online, Player("Bo"))) << Online.EndOfLog();
    {
        // In milliseconds: 6 * 60 * 1000 = 360,000. Moving the start back by this much makes the
        // match look six minutes old.
        constexpr int64_t SIX_MINUTES = 360'000;
        Services::Call call(Online.Services.Store());
        call.Db.Run("UPDATE sessions SET started = started - ?", {SIX_MINUTES});
        call.Commit();
    }
    // Must be set before the player joins the line: with one place for each faction she has to
    // wait, and with ten she gets in below.
    setPlaces(1);
    ASSERT_NO_FATAL_FAILURE(JoinLine());
    WAIT(Online, std::ranges::any_of(Engine::VisibleTexts(), [](const Engine::VisibleText& p_text) {
             return p_text.Text.starts_with("A match is running.");
         }));
    RunTicks(10);
    Stop("waiting-for-a-place");
    setPlaces(10);
    WAIT(Online, HasArrived(Player()));
    WAIT(Online, !Shows("Loading…"));
    RunTicks(60);
    Stop("match-late");
}

/// Checks that no name on the map covers another one, while all friends stand in one place.
static void ExpectNoNameOnAnother() {
    std::vector<Engine::VisibleText> names = Engine::VisibleTexts();
    std::erase_if(names, [](const Engine::VisibleText& p_text) {
        return p_text.Element->Name() != "UserName" && p_text.Element->Name() != "Title";
    });
    // Without any names, the loops below would compare nothing and pass.
    EXPECT_FALSE(names.empty());
    // The inner loop stops before the outer name, so each pair is compared once and no name with
    // itself. Three names give the pairs 1-0, 2-0 and 2-1.
    for (auto name = names.begin(); name != names.end(); ++name)
        for (auto other = names.begin(); other != name; ++other) {
            // One direction is enough to be apart. Centres at (100, 100) and (110, 116) pass, as
            // 16 is more than 14, but (100, 100) and (110, 110) fail.
            const Vector2 apart = Engine::CenterOf(name->Pixels) - Engine::CenterOf(other->Pixels);
            EXPECT_TRUE(std::abs(apart.X) > 20 || std::abs(apart.Y) > 14) << name->Text << " lies on " << other->Text;
        }
}

TEST_F(Tour, AFriendWhoComesTooLateReadsHowLongTheMatchLastsAndPlaysTheNext) {
    const auto showsLine = [](std::string_view p_begin) {
        return std::ranges::any_of(Engine::VisibleTexts(),
                                   [&](const auto& p_text) { return p_text.Text.starts_with(p_begin); });
    };
    Contexts& bo = AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    // Both need a team by now, because the id of Bo's team is read further down for the player to
    // join.
    for (const char* name : {"Ann", "Bo"}) WAIT(Online, Player(name).Has<Teams::TeamRef>()) << name;
    CreateInput<Episodes::Spawning::Inputs::ToggleWantToPlay>(bo);
    WAIT(Online, Player("Bo").Has<Episodes::InWaitingLine>());
    Online.Services.Skip(std::chrono::seconds(10));
    WAIT(Online, HasArrived(Player("Bo")));
    {
        Services::Call call(Online.Services.Store());
        // Makes the match 25 minutes old. With six minutes, in the test above, the player still
        // gets in, but here she waits until the episode has ended.
        call.Db.Run("UPDATE sessions SET started = started - ?", {25 * Services::MINUTE});
        call.Commit();
    }
    CreateCommand<Teams::Inputs::JoinTeam>(Online.Server(), {Player("Bo").Get<Teams::TeamRef>().TeamId},
                                           IdOf(Player()));
    // Play has to be tapped as a member of Bo's team, so the tap waits until the server has
    // carried out the command.
    WAIT(Online, Player().Get<Teams::TeamRef>().TeamId == Player("Bo").Get<Teams::TeamRef>().TeamId);
    RunTicks(60);
    Tap("Play");
    WAIT(Online, showsLine("A match is running."));
    RunTicks(60);
    Stop("late-friend");
    Online.Server().game.ReplaceUnique<Episodes::Episode>({Episodes::EPhase::Ended});
    WAIT(Online, showsLine("Looking for a match"));
    AwaitMatch();
}

/// Checks that each marker on the map has a place: without one it would be in the corner.
static void ExpectEachMarkerAtItsPlace() {
    int markers = 0;
    for (const auto& scene : Engine::Scene::All())
        for (const Engine::Object* root : scene->Roots())
            for (const auto* marker : root->FindAllBelow<Tracking::UI::MapElement>()) {
                // Other objects on the map carry a MapElement too, and they must not count towards
                // the number below.
                if (marker->Owner().Name() != "Marker") continue;
                EXPECT_GT(marker->NormalizedPosition.SqrLength(), 0);
                ++markers;
            }
    // Guards against a search that finds nothing, in which case no position would have been
    // checked. At least 16 markers are needed.
    EXPECT_GT(markers, 15) << "turrets, cores, bridges, landmarks";
}

/// The widest dot of a friend on the map, in pixels.
static float WidestDot() {
    // Stays 0 when no dot is found, so a check for an upper limit also passes while a friend has
    // none.
    float widest = 0;
    for (const auto& scene : Engine::Scene::All())
        for (const Engine::Object* root : scene->Roots())
            for (const auto* marker : root->FindAllBelow<Tracking::UI::MapElement>())
                if (const auto* dot = Engine::FindPart<Engine::RectTransform>(marker->Owner(), "Dot");
                    dot && marker->Owner().Name() == "Marker")
                    widest = std::max(widest, dot->WorldRect().Width);
    return widest;
}

TEST_F(Tour, AsATeamOfTwoIntoAMatchAndBack) {
    Contexts& bo = AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Hold({EKey::Tab});
    Tap("Invite");
    WAIT(Online, FindTouchable("Bo").has_value());
    Stop("team-search");
    Tap("Back");
    Tap("Back");
    // Bo's part is played by inputs on his own contexts, while the player answers through the
    // keys.
    CreateInput<Teams::Inputs::InvitePlayer>(bo, {Online.IdOf("Ann")});
    WAIT(Online, Shows("Join the team of Bo?"));
    RunTicks(10);
    Stop("team-invitation");
    Hold({EKey::Y});
    Hold({EKey::Tab});
    WAIT(Online, Shows("Leave team"));
    WAIT(Online, Shows("Bo"));
    Stop("team-of-two");
    Hold({EKey::Escape});

    ASSERT_NO_FATAL_FAILURE(JoinLine());
    WAIT(Online, Shows("Looking for a match…"));
    RunTicks(130);
    Stop("waiting-line");
    ASSERT_NO_FATAL_FAILURE(AwaitMatch());
    WAIT(Online, HasArrived(Player("Bo")));
    // The server having Bo in the match is not enough: the client must know him as well before his
    // dot can be measured.
    WAIT(Online, Client().game.Find<Indices::PlayerByUser>(Online.IdOf("Bo")));
    Stop("match-start");
    // A friend who stands beside the player has no dot. It must not be large when it comes.
    for (const float away : {0.5f, 6.f}) {
        const Vector3 place = PlaceOf(Player()) + Vector3{away, 0, 0};
        CreateCommand<Transforms::Teleport>(Online.Server(), {place}, IdOf(Player("Bo")));
        // Measured after every single tick, since a dot that starts too large may shrink again
        // within a few.
        for (int tick = 0; tick < 15; ++tick) {
            RunTicks(1);
            EXPECT_LT(WidestDot(), 30);
        }
    }
    Hold({EKey::M});
    WAIT(Online, Shows("Marked place"));
    RunTicks(10);
    Stop("match-map");
    // Both checks read what is on the screen, so they have to run before the next M closes the
    // map.
    ExpectNoNameOnAnother();
    ExpectEachMarkerAtItsPlace();
    Hold({EKey::M});

    for (GameEntity& core : Online.Server().game.GetGroup(AllOf<Arena::Core, Factions::FactionNameRef>()))
        if (core.Get<Factions::FactionNameRef>().FactionName != Player().Get<Factions::FactionNameRef>().FactionName)
            core.Set<Destroyed>(true);
    // The loop above destroys the cores whose faction name differs from the player's, which must
    // end the match as her victory.
    WAIT(Online, Shows("VICTORY!"));
    RunTicks(40);
    Stop("match-victory");
    Hold({EKey::Enter});
    WAIT(Online, FindTouchable("Back to the village").has_value());
    Stop("match-results");
    Hold({EKey::Enter});
    ASSERT_NO_FATAL_FAILURE(AwaitHub());
    Stop("hub-after-match");
    ExpectHeard({"Victory"});
}

}
