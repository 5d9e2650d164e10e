/*
 * Plays through the screens of the hub and the match as one player sees them, with a server and
 * three clients. A test sets up state in the contexts of the server or a client, acts through
 * keys, taps or inputs, runs ticks so that changes travel between the two sides, and then checks
 * visible texts, touchable buttons and the contexts. The ticks between steps are part of the
 * tests: a check made too early sees the old state, and hasty key presses may count as one.
 */
#include "core/device/PushNotifications.h"
#include "core/life/TimeHelpers.h"
#include "data/backend/RecordCache.h"
#include "data/combat/Health.h"
#include "data/meta/Cards.h"
#include "data/meta/CardsConfig.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Progression.h"
#include "data/replication/Snapshots.h"
#include "data/telemetry/Reports.h"
#include "data/ui/AvatarItems.h"
#include "data/ui/Menus.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "gameplay/common/NotificationsUtil.h"
#include "presentation/world/Standing.h"
#include "tests/TestEpisode.h"
#include "tests/TestHands.h"

namespace Drovix {
namespace {

using Engine::EKey;
using Engine::FindTouchable;
using namespace Episodes;

/// Three players of one faction in the hub. The screen belongs to the last player.
class Screens : public testing::Test, public TestHands {
protected:
    static constexpr int ME = 2;

    Screens() {
        for (int i = 0; i < ME; ++i) PutAway(Game.Match.Client(i));
        Await("Profile");
    }
    // A test fails here for errors that the match has gathered, even when its own checks have
    // passed.
    ~Screens() override { EXPECT_EQ(Game.Match.Errors(), ""); }
    void RunTicks(int p_ticks) override { Game.Match.RunTicks(p_ticks); }

    // Waits until the button can be touched and then half a second more, at 30 ticks a second.
    void Await(const std::string& p_button) {
        Game.Await(p_button, [&] { return FindTouchable(p_button).has_value(); });
        RunTicks(15);
    }
    // Counts in the given client's own copy of the team, so a change made on the server shows here
    // only after ticks have run. The player must have a team.
    size_t TeamSize(int p_client) {
        return Standing::Team(Game.Match.Client(p_client))->Get<Teams::TeamPlayers>().PlayersData.size();
    }
    size_t FullDeck() const { return Client.config.Unique<Cards::CardsConfigComponent>().DeckSize; }
    // Writes on the server, then runs ticks for the client to receive it. The collection is full
    // whatever p_cards is, so a short deck is never short for want of cards. A later call finds
    // the deck entity by the player's id and replaces its contents.
    void SetDeck(size_t p_cards) {
        const uint32_t me = IdOf(Game.OnServer(ME));
        GameEntity* deck = Game.Server().game.Find<Indices::CardsDeck>(me);
        if (!deck) deck = &Game.Server().game.CreateEntity();
        deck->Replace<Cards::CardsCollection>({me, std::vector<Cards::CardInstance>(FullDeck())});
        deck->Replace<Cards::CardsDeck>({me, std::vector<Cards::CardInstance>(p_cards)});
        RunTicks(10);
    }
    void Search() {
        Hold({EKey::Tab});
        Tap("Invite");
    }

    // Client refers into Game, so Game has to be declared first. Both are ready before the
    // constructor's body uses them.
    TestEpisode Game{{"fixers", "fixers", "fixers"}};
    Contexts& Client = Game.Match.Client(ME);
};

TEST_F(Screens, PlayNeedsAFullDeckAndCancelDoesNot) {
    const size_t full = FullDeck();
    const auto press = [&](size_t p_cards) {
        SetDeck(p_cards);
        Hold({EKey::Enter});
        return Standing::WantsToPlay(Client);
    };
    EXPECT_FALSE(press(full)) << "the player may still press the key that led to the town";
    RunTicks(60);
    // Nothing looks after the waiting line now, so nobody is sent into a match meanwhile.
    Game.Server().game.ReplaceUnique<Episode>({EPhase::Ended});
    SetDeck(full);
    // Had each press counted, the second would have taken back the first, and WantsToPlay would be
    // false at the end.
    for (int presses = 0; presses < 2; ++presses) {
        Engine::Feed::Press(EKey::Enter);
        RunTicks(4);
        Engine::Feed::Release(EKey::Enter);
        RunTicks(4);
    }
    RunTicks(15);
    EXPECT_TRUE(Standing::WantsToPlay(Client)) << "two hasty presses are one";
    EXPECT_TRUE(Shows("Cancel"));
    RunTicks(30);
    // The first Enter cancels the wait, which a missing card must not prevent. The second asks to
    // play again, is refused for that card and opens the deck menu instead.
    EXPECT_FALSE(press(full - 1));
    EXPECT_FALSE(press(full - 1));
    EXPECT_TRUE(Client.uI.HasUnique<Cards::UI::CardsCollectionMenu>());
}

TEST_F(Screens, AnIncompleteDeckKeepsThePlayerInItsMenuUntilTheTeamWaitsForAMatch) {
    SetDeck(0);
    Game.Server().game.ReplaceUnique<Episode>({EPhase::Ended});
    Client.dB.ReplaceUnique<DB::Cards::CardTemplatesList>({});
    Tap("Deck");  // the first finger after keys
    const auto isOpen = [&] { return Client.uI.HasUnique<Cards::UI::CardsCollectionMenu>(); };
    Tap("Back");
    EXPECT_TRUE(isOpen());
    // The client's team entity belongs to the client's context, so the server finds its own by the
    // shared id.
    Game.Server().game.Find<Indices::Id>(IdOf(*Standing::Team(Client)))->Add<InWaitingLine>({});
    RunTicks(15);
    Tap("Back");
    EXPECT_FALSE(isOpen());
}

TEST_F(Screens, ThePassShowsCoinsForClothesThatThePlayerHas) {
    // The id glasses_goggles ties three lists together: the reward of the step, the price of 4321
    // and, further down, what the user owns. The price must not show until the last of them is
    // there.
    Client.dB.ReplaceUnique<DB::Progression::AdventurePassStepsList>(
        {{{.Level = 1, .Xp = 10, .Reward = {{.AvatarAsset = {{"glasses_goggles"}}}}}}});
    Client.uI.ReplaceUnique<Drovix::UI::CustoItemList>({{{.Id = "glasses_goggles", .Cost = 4321}}});
    const Text& user = LocalPlayerOf(Client.game)->Get<Users::UserRef>().UserID;
    Client.game.CreateEntity().Add<Progression::UserProgression>({user});
    Tap("Pass");
    EXPECT_FALSE(Shows("4,321"));
    Client.dB.UniqueEntity<Users::LocalUser>()->Replace<DB::OwnedItems>({{"glasses_goggles"}});
    RunTicks(2);
    EXPECT_TRUE(Shows("4,321")) << "the list of clothes may arrive after the menu has opened";
}

TEST_F(Screens, ThePassShowsTheNextRewardThoughItIsTheFirstMenu) {
    std::vector<Backend::ProgressionAPI::V3::AdventurePassStep> steps(20);
    // Levels run from 1 to 20 and ten steps are claimed, so the next reward is that of level 11.
    // Its button has to be within reach as soon as the menu opens, since the test does not scroll.
    for (size_t i = 0; i < steps.size(); ++i) steps[i].Level = static_cast<int32_t>(i + 1);
    Client.dB.ReplaceUnique<DB::Progression::AdventurePassStepsList>({steps});
    const Text& user = LocalPlayerOf(Client.game)->Get<Users::UserRef>().UserID;
    Client.game.CreateEntity().Add<Progression::UserProgression>({.UserID = user, .ClaimedStep = 10});
    Tap("Pass");
    EXPECT_TRUE(FindTouchable("Claim!"));
}

TEST_F(Screens, TheCharacterTakesATeamIntoTheLineAndOut) {
    Game.Server().game.ReplaceUnique<Episode>({EPhase::Ended});
    const auto stand = [&](float p_place) {
        CreateCommand<Transforms::Teleport>(Game.Server(), {{-597, 0.5f, p_place}}, IdOf(Game.OnServer(ME)));
        RunTicks(30);
    };
    // The player comes from afar. The last step, from 3.6 m to 3.2 m, brings him within reach of the character.
    stand(-612);
    stand(-609);
    EXPECT_FALSE(Shows("Let's go!"));
    stand(-608.6f);
    Await("Let's go!");
    // With one card missing, E opens the deck menu instead of putting the team in line. Escape
    // leaves that menu before E is tried again with a full deck.
    SetDeck(FullDeck() - 1);
    Hold({EKey::E});
    EXPECT_TRUE(Client.uI.HasUnique<Cards::UI::CardsCollectionMenu>());
    SetDeck(FullDeck());
    Hold({EKey::Escape});
    // The first E joins the line and hides the prompt, the second leaves it and brings the prompt
    // back. The ticks in between keep the two presses well apart.
    for (const bool waits : {true, false}) {
        Hold({EKey::E});
        EXPECT_EQ(Standing::WantsToPlay(Client), waits);
        EXPECT_EQ(Shows("Let's go!"), !waits);
        RunTicks(30);
    }
}

TEST_F(Screens, APlayerInvitesIsAskedToTakeAThirdAndLeaves) {
    Search();
    EXPECT_FALSE(Shows("user2")) << "its own team";
    Tap("user0");
    CreateInput<Teams::Inputs::AcceptPlayerInvitation>(Game.Match.Client(0));
    RunTicks(15);
    EXPECT_EQ(TeamSize(ME), 2);
    EXPECT_TRUE(Shows("user0")) << "the open menu follows";
    Tap("Back");
    RunTicks(150);

    const auto ask = [&] {
        CreateInput<Teams::Inputs::JoinTeamRequest>(Game.Match.Client(1), {IdOf(*Standing::Team(Client))});
        RunTicks(20);
    };
    ask();
    EXPECT_TRUE(Shows("user1 wants to join your team"));
    Hold({EKey::N});
    EXPECT_FALSE(Shows("user1 wants to join your team"));
    // The No closes the question for this player alone; the team mate on client 0 still has it to
    // answer.
    EXPECT_EQ(Game.Match.Client(0).uI.GetGroup(AllOf<Teams::Inputs::JoinTeamRequestNotification>()).size(), 1);

    // N keeps the team of two, so the same steps can be taken again with Y, which leaves a team of
    // one.
    for (const EKey answer : {EKey::N, EKey::Y}) {
        Hold({EKey::Tab});
        Tap("Leave team");
        RunTicks(150);  // longer than news stays
        EXPECT_TRUE(Shows("Leave your team?"));
        Hold({answer});
        EXPECT_FALSE(Shows("Leave your team?"));
        EXPECT_EQ(TeamSize(ME), answer == EKey::Y ? 1 : 2);
    }
}

TEST_F(Screens, ACrowdThatWantsIntoTheTeamIsAskedAboutOneAfterTheOther) {
    const uint32_t team = IdOf(*Standing::Team(Client));
    int32_t ticks = 900;
    for (const char* name : {"Ann", "Bob", "Cyd", "Dan"}) {
        GameEntity& request = Game.Server().game.CreateEntity();
        request.Add<Times::Timer>({TimeHelpers::Now(Game.Server()), {++ticks}});
        // All four requests carry the id of client 0, so the name is what tells the questions
        // apart.
        request.Add<Teams::PendingJoinTeamRequest>({team, IdOf(Game.OnServer(0)), name, {}});
        request.Add<Networking::Snapshots::PrivateToTeam>({team});
    }
    RunTicks(20);
    // The news comes while Ann's question is open. It must neither wait for the answer nor push
    // the question away.
    NotificationsUtil::CreateNotification(Client.uI, "News");
    RunTicks(10);
    EXPECT_TRUE(Shows("News"));
    for (const char* name : {"Ann", "Bob", "Cyd", "Dan"}) {
        const std::string question = std::string(name) + " wants to join your team";
        EXPECT_TRUE(Shows(question)) << name;
        Hold({EKey::N});
        RunTicks(15);
        EXPECT_FALSE(Shows(question)) << name;
    }
}

TEST_F(Screens, TheTeamMenuFollowsAChangeOfSides) {
    const auto changeSides = [&](int p_client, const char* p_faction) {
        SetFaction(Game.Server(), TestPlayers::NameOf(p_client), p_faction);
        RunTicks(20);
    };
    Hold({EKey::Tab});
    EXPECT_TRUE(Shows("user0"));
    changeSides(ME, "occult");
    EXPECT_FALSE(Shows("user0"));
    EXPECT_TRUE(Shows("On the other side (press O to go over): user1, user0"));
    // A tap turns the hints from keys to touch, which is why the line says "press O" after Tab and
    // "tap the heart" after this.
    Tap("Invite");
    EXPECT_TRUE(Shows("Find teammates"));
    EXPECT_TRUE(Shows("On the other side (tap the heart to go over): user1, user0"));
    Hold({EKey::Escape});
    changeSides(0, "occult");
    EXPECT_TRUE(Shows("user0"));
    EXPECT_TRUE(Shows("On the other side (press O to go over): user1"));
    for (const EKey key : {EKey::O, EKey::C}) Hold({key});
    EXPECT_TRUE(Shows("Go over to the other side? You will leave any team and stop waiting for a match."));
}

TEST_F(Screens, TheTeamMenuLeavesOutANewPlayerWhoHasNoNameYet) {
    auto record = *DB::UserDBUtil::Find(Game.Server().dB, "user1");
    record.DisplayName = "";
    DB::Upsert(Game.Server().dB, record);
    RunTicks(20);
    Hold({EKey::Tab});
    EXPECT_TRUE(Shows("user0"));
    // A row without a name offers no text to search for, so the buttons are counted: one means
    // that only user0 has a row.
    EXPECT_EQ(std::ranges::count(Engine::VisibleTexts(), "Team up", &Engine::VisibleText::Text), 1);
    SetFaction(Game.Server(), TestPlayers::NameOf(ME), "occult");
    RunTicks(20);
    EXPECT_TRUE(Shows("On the other side (press O to go over): user0"));
}

TEST_F(Screens, ALonePlayerAsksToJoinATeamOfTwo) {
    CreateInput<Teams::Inputs::InvitePlayer>(Game.Match.Client(0), {"user1"});
    Search();
    // The acceptance comes while the list is open, so two single players have to turn into one
    // entry for their team.
    CreateInput<Teams::Inputs::AcceptPlayerInvitation>(Game.Match.Client(1));
    RunTicks(15);
    EXPECT_FALSE(Shows("user1"));
    Tap("user0, user1");
    EXPECT_TRUE(Shows("Request sent"));
    EXPECT_EQ(Game.Server().game.GetGroup(AllOf<Teams::PendingJoinTeamRequest>()).size(), 1);
}

TEST_F(Screens, AMatchClosesTheHubsMenusAndADefeatLeadsBackByItself) {
    Hold({EKey::O});
    EXPECT_FALSE(FindTouchable("Profile"));
    // The hub's overlay is open and the team menu is asked for just before the start, so it is the
    // match that has to close them.
    CreateInput<Teams::UI::Inputs::OpenTeamMenu>(Client);
    Game.Start();
    CreateCommand<Progression::Inputs::ShowReward>(Client, {{.Case = Progression::ERewardCase::RewardMoney}});
    RunTicks(5);
    EXPECT_EQ(Client.uI.Unique<Progression::UI::GettingRewardOverlay>().Reward.Case, Progression::ERewardCase::None)
        << "a purchase may end only now";
    EXPECT_FALSE(Client.uI.Is<Drovix::UI::CurrentMenu>());
    EXPECT_FALSE(Client.uI.Is<Drovix::HQ::UI::HQOverlay>());
    Await("Team");
    Hold({EKey::Tab});
    EXPECT_FALSE(Shows("Invite"));
    EXPECT_FALSE(Shows("Leave team"));

    Game.OnServer(ME).Add<EpisodeGameOver>({false});
    Game.Await("the verdict", [] { return Shows("DEFEAT"); });
    EXPECT_FALSE(Client.uI.Is<Drovix::UI::CurrentMenu>());
    RunTicks(45);
    // Enter goes down before Continue exists and comes up after it has appeared. The release must
    // not press the button: EpisodeGameOver, still on the server, shows that the player has not
    // gone on.
    Engine::Feed::Press(EKey::Enter);  // a player may still press the key for "Respawn"
    Game.Await("the way on", [] { return FindTouchable("Continue").has_value(); });
    RunTicks(5);
    Engine::Feed::Release(EKey::Enter);
    RunTicks(5);
    EXPECT_TRUE(Game.OnServer(ME).Has<EpisodeGameOver>());
    Await("Continue");
    EXPECT_TRUE(Shows("DEFEAT"));
    EXPECT_FALSE(Shows("VICTORY!"));
    EXPECT_FALSE(Engine::Input::IsMouseCaptured());
    // Nothing is tapped here, so the screen has to go on from Continue by itself.
    Await("Back to the village");
    EXPECT_TRUE(Shows("Total"));
    EXPECT_FALSE(Shows("Knock-outs"));
    EXPECT_FALSE(Shows("Winner's bonus"));
    // The results change while their screen is open, and it has to follow: 206 and 60 turn up as
    // "206" and "+60".
    Game.OnServer(ME).Replace<EpisodeResults>({206, true, 0, 2, 4, 0, 3, 60, 0, 0});
    RunTicks(60);
    EXPECT_TRUE(Shows("+60"));
    EXPECT_TRUE(Shows("x2.0"));
    EXPECT_TRUE(Shows("206"));
    EXPECT_FALSE(Shows("Level reached"));
    Tap("Back to the village");
    Await("Profile");
}

TEST_F(Screens, TheRowAboutAPlayerIsForTheVillage) {
    const auto openRow = [&] {
        CreateInput<Moderation::UI::OpenPlayerInfoOverlay>(Client, {"user0"});
        RunTicks(15);
    };
    openRow();
    EXPECT_TRUE(Shows("Team up"));
    Game.Start();
    Await("Team");
    EXPECT_FALSE(Shows("Team up"));
    openRow();
    EXPECT_FALSE(Shows("Team up")) << "a touch that aims may hit a friend";
}

TEST_F(Screens, TheNewsOfAKnockOutMakesWayForThePhrases) {
    Game.Start();
    Await("Team");
    Await("QuickChat");
    // The health is set to 0 again at each check until the knock-out is there, since healing could
    // undo a single change.
    Game.Await("the knock-out", [&] {
        // A player who has just left the village is still healed.
        Game.OnServer(ME).Replace<Combat::Damages::CurrentHealth>({0});
        return Game.OnServer(ME).Has<Combat::Damages::KnockedOut>();
    });
    Game.Await("the news", [] { return Shows("Knocked out!"); });
    RunTicks(30);
    // The key stays down during the checks, because the phrases show while it is held and the news
    // returns after the release.
    Engine::Feed::Press(EKey::X);
    RunTicks(5);
    EXPECT_TRUE(Shows("I need help!"));
    EXPECT_FALSE(Shows("Knocked out!")) << "the phrases lie on it";
    Engine::Feed::Release(EKey::X);
    RunTicks(15);
    EXPECT_TRUE(Shows("Knocked out!"));
}

TEST_F(Screens, AReportThatThePlayerWritesWaitsForTheEndOfTheResults) {
    const auto isThere = [] { return Shows("Report a problem"); };
    Game.Start();
    CreateCommand<Reporting::Inputs::OpenUserReportMenu>(Client);
    Game.Await("the report", isThere);
    Game.OnServer(ME).Add<EpisodeGameOver>({false});
    Await("Continue");
    EXPECT_FALSE(isThere());
    // The report is not asked for a second time, so the first request has to outlive the results.
    Game.OnServer(ME).Remove<EpisodeGameOver>();
    Game.Await("the report again", isThere);
}

TEST_F(Screens, ARewardThatComesAfterItsMenuIsGoneCanBeClicked) {
    EXPECT_TRUE(Engine::Input::IsMouseCaptured());
    CreateCommand<Progression::Inputs::ShowReward>(
        Client, {{.Case = Progression::ERewardCase::RewardMoney, .Money = {{.Amount = 50}}}});
    Game.Await("the reward", [] { return Shows("Continue"); });
    EXPECT_FALSE(Engine::Input::IsMouseCaptured());
    Hold({EKey::MouseLeft});
    Game.Await("its end", [] { return !Shows("Continue") && Engine::Input::IsMouseCaptured(); });
}

TEST_F(Screens, AButtonCarriesThePlayerHomeUnlessItIsPressedAgain) {
    Game.Start();
    Await("Teleport");
    EXPECT_FALSE(Shows("Back to base: stand still"));
    GameEntity& me = Game.OnServer(ME);
    const Vector3 away{140, 15, 140};
    CreateCommand<Transforms::Teleport>(Game.Server(), {away}, IdOf(me));
    RunTicks(30);
    Await("Teleport");
    // The first B starts the way home, the second stops it, and the third is left to run its
    // course.
    for (const bool isGoing : {true, false, true}) {
        Hold({EKey::B});
        RunTicks(15);
        EXPECT_EQ(Shows("Back to base: stand still"), isGoing);
    }
    Game.Await("home", [&] { return !Shows("Back to base: stand still"); });
    RunTicks(5);
    // The text also disappears when the way home is broken off, so the distance is what proves the
    // arrival.
    EXPECT_GT(Distance(PlaceOf(me), away), 100);
}

TEST_F(Screens, AClosedWorldOffersAnAlertUntilThePhoneAllowsIt) {
    using Native::EPermissionStatus;
    // Starts undecided and turns to Authorized when asked. The callback is not called, so the
    // screen has to notice the change from the status itself.
    struct Phone : PushNotifications::IPushNotificationsImpl {
        EPermissionStatus GetPermissionStatus() override { return Status; }
        void PromptPermission(Native::PermissionCallback) override { Status = EPermissionStatus::Authorized; }
        void SetUserId(const std::string&) override {}
        void SetTag(const std::string&, const std::string&) override {}
        EPermissionStatus Status = EPermissionStatus::Unknown;
    };
    const Replaced phone(PushNotifications::PushNotificationsService, std::make_shared<Phone>());
    GameContext& game = Game.Server().game;
    game.DestroyUnique<TimedSessions::TimedSessionRange>();
    game.ReplaceUnique<TimedSessions::TimedSession>({TimedSessions::ETimedSessionState::Closed, {}});
    TimeHelpers::ReplaceTimer(*game.UniqueEntity<TimedSessions::TimedSession>(), Game.Server(), 270);
    RunTicks(20);
    for (const std::string answer : {"No", "Yes"}) {
        Tap("GetAlerted");
        Tap(answer);
        EXPECT_EQ(FindTouchable("GetAlerted").has_value(), answer == "No");
    }
}

TEST_F(Screens, AClosedWorldCountsDownInPlaceOfPlay) {
    using namespace TimedSessions;
    // The text runs one second ahead of the timer: 59 shows as 1m and 58 as 59s. 3930 seconds are
    // 1 h 5 min 30 s, of which the seconds are dropped, and 30 hours stay hours, without days or
    // zero minutes. At 0 there is nothing left to count, so the text says "soon".
    const std::pair<int, const char*> CASES[] = {{3930, "Matches open in 1h5m"},
                                                 {59, "Matches open in 1m"},
                                                 {58, "Matches open in 59s"},
                                                 {30 * 3600, "Matches open in 30h"},
                                                 {0, "Matches open soon"}};
    GameEntity& session = *Client.game.UniqueEntity<TimedSession>();
    Game.Server().game.DestroyUnique<TimedSessionRange>();
    Game.Server().game.ReplaceUnique<TimedSession>({ETimedSessionState::Closed, {}});
    RunTicks(15);
    EXPECT_FALSE(FindTouchable("Play"));
    EXPECT_FALSE(Shows("You will be told when the valley opens.")) << "no desktop can do that";
    for (const auto& [seconds, text] : CASES) {
        // No tick passes between setting the timer and reading the screen, so the text is exact.
        session.Replace<Times::Timer>({TimeHelpers::Now(Client), {30 * seconds}});
        Engine::RunFrame(0);
        EXPECT_TRUE(Shows(text)) << text;
    }
    GameEntity& player = *LocalPlayerOf(Client.game);
    // The timer still stands at 0 from the last case, so "Matches open soon" would show if the
    // state set here did not hide it.
    player.Set<Episodes::InExploration>(true);
    Engine::RunFrame(0);
    EXPECT_FALSE(Shows("Matches open soon")) << "the match goes on, and has the chosen cards there";
    player.Set<Episodes::InExploration>(false);
    Client.uI.Set<Episodes::UI::EpisodeResultsOverlay>(true);
    Engine::RunFrame(0);
    EXPECT_FALSE(Shows("Matches open soon")) << "it would lie below the button of the results";
}

TEST(PassLevel, IsFullWhereThereIsNoWayToGo) {
    using Standing::PassLevel;
    // The share is the way made from the fourth number to the fifth: (150 - 100) / (300 - 100) =
    // 0.25. With both at 100 the divisor would be 0, and without a fifth number there is no goal;
    // both cases count as full.
    EXPECT_EQ((PassLevel{3, 3, 150, 100, 300}.Share()), 0.25f);
    EXPECT_EQ((PassLevel{3, 3, 100, 100, 100}.Share()), 1);
    EXPECT_EQ((PassLevel{20, 3, 150, 100, {}}.Share()), 1);
}

}
}
