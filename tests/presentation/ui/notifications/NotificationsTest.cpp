/*
 * Checks on a simulated match which notifications a player can read on the screen, in which order
 * and for how long. Notices are made directly in the client's UI context or sent from the server,
 * then ticks are run and the visible texts are searched. Components added to a notice change how
 * it is treated: buttons make it a question, and a duration or creation tick decides when it ends
 * or comes up. Appears lets time pass until a text is there, while Shows asks about the present
 * moment, so a test first waits with the one and then checks with the other.
 */
#include "core/assets/AssetsExtensions.h"
#include "core/components/NetworkComponents.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/TermTable.h"
#include "data/cinematics/Cinematics.h"
#include "data/ui/Communication.h"
#include "data/ui/Elements.h"
#include "data/ui/Guidance.h"
#include "data/ui/Menus.h"
#include "data/ui/Overlays.h"
#include "data/world/Factions.h"
#include "data/world/TimedSessions.h"
#include "engine/ui/Canvas.h"
#include "gameplay/common/NotificationsUtil.h"
#include "gameplay/social/Mutes.h"
#include "presentation/ui/elements/Displayables.h"
#include "tests/presentation/ui/TestHud.h"

namespace Drovix::UI::Notifications {
namespace {

using NotificationsUtil::CreateNotification;
using Notices = TestHud;

TEST_F(Notices, TheServersTextShowsNamesAsTheyAreUntilItsTimeIsOver) {
    // The name holds markup on purpose. If the tags were applied, the visible text would read "Ann
    // was knocked out" and the search for the literal tags would fail.
    NotificationsUtil::CreateServerNotification(Match.Server(), {{"Combat.PveKo"}, {}, {"PLAYER_NAME", "<b>Ann</b>"}});
    EXPECT_TRUE(Appears("<b>Ann</b> was knocked out"));
    Match.RunTicks(125);
    EXPECT_FALSE(Shows("<b>Ann</b> was knocked out"));
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(Notices, AnotherPlayerCannotSendOne) {
    // The term is one that does appear when the server sends it, as
    // NewsAreReadAlsoWhenAFullVillageSpeaksAndPings shows. Its absence here therefore comes from
    // the network source on the command and not from a missing translation.
    CreateCommand<ServerNotification>(Client, {ENotificationType::Standard, {"Team.YouJoined"}, {}, {}})
        .Add<Commands::NetworkCommandSource>({7});
    EXPECT_FALSE(Appears("You joined the team"));
}

TEST_F(Notices, APlayerHearsOnceThatTheServerHasThingsThatThisGameLacks) {
    const std::string news = Localization::TermTable::Translate({"Start.OtherVersion"});
    // The client cannot resolve this template name. The player gets a general text, while the name
    // itself must be found in the error log.
    AddEntityTemplateInstance(Match.Server().game.CreateEntity(), AssetReference{"WeaponOfTomorrow"});
    EXPECT_TRUE(Appears(news));
    Match.RunTicks(400);
    EXPECT_FALSE(Shows(news));
    EXPECT_NE(Match.Errors().find("WeaponOfTomorrow"), std::string::npos);
}

TEST_F(Notices, TheOldestTakesThePlaceOfOneThatIsClosed) {
    // The creation ticks are given in the order 3, 1, 2 but the texts are expected as 1, 2, 3, so
    // the queue must go by the tick and not by the order in which the entities were made.
    for (const uint32_t tick : {3, 1, 2})
        CreateNotification(Client.uI, "At " + std::to_string(tick), ENotificationType::Big)
            .Add<NotificationCreationTick>({tick});
    for (const char* text : {"At 1", "At 2", "At 3"}) {
        ASSERT_TRUE(Appears(text)) << text;
        // Big notices take turns: the index holds a single visible one although others are
        // waiting.
        EXPECT_EQ(Client.uI.Find<Indices::VisibleNotifications>(ENotificationType::Big).size(), 1u);
        Match.RunTicks(10);
        Tap("Close");
    }
}

/// A server says things to a player who has just reached it, and whose clock is still wrong.
TEST_F(Notices, TheyOutlastAJumpOfTheClock) {
    UIEntity& loading = Client.uI.CreateEntity();
    loading.Add<LoadingScreenRequest>({});
    CreateNotification(Client.uI, "Welcome");
    Match.RunTicks(1);
    // Measured in server ticks, the notice is about a million ticks old after this jump. An age
    // taken from such a difference would end it before it was ever read. The loading request is
    // removed only afterwards, so the jump happens while loading is still requested.
    Client.game.ReplaceUnique<Networking::Time::ServerTick>({1'000'000});
    Match.RunTicks(1);
    Client.uI.Destroy(loading);
    EXPECT_TRUE(Appears("Welcome"));
}

TEST_F(Notices, AQuestionIsAskedAtOnceWhateverElseIsSaid) {
    // Fifteen big notices arrive within 450 ticks, faster than they can be shown one after the
    // other, so a queue has built up when the question comes.
    for (int second = 0; second < 15; ++second) {
        CreateNotification(Client.uI, "News " + std::to_string(second), ENotificationType::Big);
        Match.RunTicks(30);
    }
    // Created last, the question must still be on screen within 100 ticks, ahead of older news.
    CreateNotification(Client.uI, "Join?", ENotificationType::Big)
        .Add<NotificationButtons>({{}, {}, {}, [] {}, {"PaletteGood"}, {"IconCheck"}});
    Match.RunTicks(100);
    EXPECT_TRUE(Shows("Join?"));
    Match.RunTicks(150);
    EXPECT_FALSE(Shows("Join?"));
    // The question has only interrupted the queue. News 3 was created long before it and must come
    // up after it instead of being dropped.
    EXPECT_TRUE(Shows("News 3")) << "it has waited for its turn";
}

TEST_F(Notices, NewsAreReadAlsoWhenAFullVillageSpeaksAndPings) {
    const auto& phrases = Client.config.Unique<Communication::CommunemotesConfigComponent>();
    // One call sends two server notices, a spoken phrase and a ping, with 3 ticks after each. The
    // 150 calls below thus make 300 notices in 900 ticks, all from the speaker "ann".
    const auto speak = [&] {
        for (const LocalizedString& term : {phrases.NotificationTerm, {"Realm.Marker"}}) {
            NotificationsUtil::CreateServerNotification(
                Match.Server(),
                {term, {}, {"PLAYER_NAME", "Ann", "COMMUNEMOTE", "Hello!", Audio::Voice::SPEAKER_VARIABLE, "ann"}});
            Match.RunTicks(3);
        }
    };
    for (int phrase = 0; phrase < 150; ++phrase) speak();
    EXPECT_TRUE(Shows("Ann: Hello!"));
    NotificationsUtil::CreateServerNotification(Match.Server(), {{"Team.YouJoined"}});
    // The flood goes on while the news waits. It has at most 60 rounds of 6 ticks, 360 in all, to
    // get its turn, and the loop ends as soon as it is seen.
    for (int phrase = 0; phrase < 60 && !Shows("You joined the team"); ++phrase) speak();
    EXPECT_TRUE(Shows("You joined the team"));
}

TEST_F(Notices, AButtonAnswersAndIsGoneWhenItsObjectIsUsedAgain) {
    int accepted = 0;
    UIEntity& question = CreateNotification(Client.uI, "Join?");
    // The first three values belong to Button1, the last three to Button2. Button1 has an icon but
    // no callback, and without a callback it must not be touchable.
    question.Add<NotificationButtons>({{}, {}, {"IconClose"}, [&] { ++accepted; }, {"PaletteGood"}, {"IconCheck"}});
    ASSERT_TRUE(Appears("Join?"));
    Match.RunTicks(10);
    EXPECT_FALSE(Engine::FindTouchable("Button1"));
    // Closing removes a plain notice, but a question has to stay until it is answered.
    Tap("Close");
    EXPECT_TRUE(Shows("Join?")) << "it has no answer yet";
    Tap("Button2");
    EXPECT_EQ(accepted, 1);
    // The callback only counts, so the question is removed by hand. The next notice may then get
    // the same screen object, and Button2 must not remain on it from the question.
    question.Set<Destroyed>(true);
    Match.RunTicks(2);
    CreateNotification(Client.uI, "Joined");
    ASSERT_TRUE(Appears("Joined"));
    Match.RunTicks(10);
    EXPECT_FALSE(Engine::FindTouchable("Button2"));
}

TEST_F(Notices, OfTwoQuestionsOneHasTheKeysUntilItIsAnswered) {
    for (const char* text : {"Ann?", "Bo?"}) {
        UIEntity& question = CreateNotification(Client.uI, text);
        // The address is captured by value because the callback runs long after this pass of the
        // loop. Both buttons get the same callback, so either one removes its own question and not
        // the other.
        const auto answer = [asked = &question] { asked->Set<Destroyed>(true); };
        question.Add<NotificationButtons>({answer, {}, {"IconClose"}, answer, {}, {"IconCheck"}});
    }
    ASSERT_TRUE(Appears("Bo?"));
    for (const int questions : {2, 1}) {
        Match.RunTicks(10);
        // The two results are added as numbers, 2 and then 1, since it does not matter which
        // question is answered first.
        EXPECT_EQ(Shows("Ann?") + Shows("Bo?"), questions);
        // Both questions have buttons, but a single "Y" may be on screen. It marks the question
        // that the key press below will answer.
        EXPECT_EQ(std::ranges::count(Engine::VisibleTexts(), "Y", &Engine::VisibleText::Text), 1);
        Hold({Engine::EKey::Y});
    }
    EXPECT_EQ(Shows("Ann?") + Shows("Bo?"), 0);
}

TEST_F(Notices, AQuestionStaysAtItsPlaceWhenTheNoticeAboveItGoes) {
    UIEntity& news = CreateNotification(Client.uI, "News");
    // With 600 ticks the news cannot run out during this test, so it goes exactly when it is
    // destroyed below.
    news.Add<NotificationDuration>({{600}});
    UIEntity& question = CreateNotification(Client.uI, "Join?");
    question.Add<NotificationButtons>({{}, {}, {}, [] {}, {}, {"IconCheck"}});
    ASSERT_TRUE(Appears("Join?"));
    Match.RunTicks(10);
    // The text must be visible when this is called, because the result of the search is
    // dereferenced at once. Y grows upwards, so the notice above has the greater value.
    const auto heightOf = [](const std::string& p_text) {
        const auto texts = Engine::VisibleTexts();
        return std::ranges::find(texts, p_text, &Engine::VisibleText::Text)->Pixels.Y;
    };
    const float height = heightOf("Join?");
    EXPECT_GT(heightOf("News"), height);
    news.Set<Destroyed>(true);
    Match.RunTicks(10);
    EXPECT_FLOAT_EQ(heightOf("Join?"), height);
}

TEST_F(Notices, AFilmCoversThemUnlessItIsThatOfAClosedWorld) {
    GameEntity& film = Match.Server().game.CreateEntity();
    OnServer().Add<Cinematics::CinematicRef>({IdOf(film)});
    Match.RunTicks(10);
    CreateNotification(Client.uI, "News");
    NotificationsUtil::CreateServerNotification(
        Match.Server(), {{"Realm.Marker"}, {}, {"PLAYER_NAME", "Ann", Audio::Voice::SPEAKER_VARIABLE, "ann"}});
    // The wait is long enough for a notice to have come and gone. News has to be held back all
    // that time without being used up.
    Match.RunTicks(310);
    EXPECT_FALSE(Shows("News"));
    // The same film goes on, and this flag alone must make the notices visible again.
    film.Set<TimedSessions::ClosedHoursCinematic>(true);
    EXPECT_TRUE(Appears("News"));
    // The ping was sent while the film covered the screen and is dropped, whereas the news was
    // kept. One remaining notification entity proves both.
    EXPECT_EQ(Client.uI.GetGroup(AllOf<Notification>()).size(), 1u) << "the ping was for its moment";
}

TEST_F(Notices, OverAMenuIsRoomForOneOfThem) {
    for (const char* text : {"First", "Second"}) CreateNotification(Client.uI, text);
    ASSERT_TRUE(Appears("Second"));
    Client.uI.CreateEntity().Set<CurrentMenu>(true);
    Match.RunTicks(2);
    // Two unequal booleans mean that exactly one notice is shown, and either may be the one.
    EXPECT_NE(Shows("First"), Shows("Second"));
    // When the menu goes, both are back, so the one without room was set aside and not ended.
    Client.uI.UniqueEntity<CurrentMenu>()->Set<Destroyed>(true);
    Match.RunTicks(2);
    EXPECT_TRUE(Shows("First"));
    EXPECT_TRUE(Shows("Second"));
}

TEST_F(Notices, OverAMenuEachCanBeRead) {
    Client.uI.CreateEntity().Set<CurrentMenu>(true);
    CreateNotification(Client.uI, "First");
    ASSERT_TRUE(Appears("First"));
    CreateNotification(Client.uI, "Second");
    // The first keeps its place for 60 ticks after the second was made, then has 30 more to give
    // way. The condition below wants both changes in the same tick.
    Match.RunTicks(60);
    EXPECT_TRUE(Shows("First"));
    EXPECT_TRUE(Match.RunUntil([] { return !Shows("First") && Shows("Second"); }, 30));
}

TEST_F(Notices, OverAMenuIsRoomForTheQuestionThatEndsFirst) {
    // Ann? is created first but lasts 200 ticks, Bo? only 100. Over the menu Bo? gets the room for
    // a question because it would otherwise run out unseen, and after another 100 ticks Ann? still
    // has time left to follow it. The plain news keeps its own place beside them.
    for (const auto& [text, ticks] : {std::pair{"Ann?", 200}, {"Bo?", 100}}) {
        UIEntity& question = CreateNotification(Client.uI, text);
        question.Add<NotificationButtons>({{}, {}, {}, [] {}, {"PaletteGood"}, {"IconCheck"}});
        question.Add<NotificationDuration>({{ticks}});
    }
    CreateNotification(Client.uI, "News");
    ASSERT_TRUE(Appears("News"));
    EXPECT_TRUE(Shows("Ann?"));
    Client.uI.CreateEntity().Set<CurrentMenu>(true);
    Match.RunTicks(2);
    EXPECT_TRUE(Shows("News"));
    EXPECT_TRUE(Shows("Bo?"));
    EXPECT_FALSE(Shows("Ann?"));
    Match.RunTicks(100);
    EXPECT_TRUE(Shows("Ann?")) << "its turn has come";
}

TEST_F(Notices, NoneLiesOnAnotherWhileTheyComeAndGo) {
    size_t most = 0;
    // A new notice every 23 ticks gives 27 in 600 ticks, so some arrive while others are moving or
    // leaving. The positions are checked after each single tick to catch overlaps that last one
    // frame.
    for (int tick = 0; tick < 600; ++tick) {
        if (tick % 23 == 0) CreateNotification(Client.uI, "News " + std::to_string(tick));
        Match.RunTicks(1);
        std::vector<Engine::VisibleText> news = Engine::VisibleTexts();
        std::erase_if(news, [](const auto& p_text) { return !p_text.Text.starts_with("News"); });
        most = std::max(most, news.size());
        for (size_t i = 1; i < news.size(); ++i)
            EXPECT_FALSE(news[i].Pixels.Overlaps(news[i - 1].Pixels))
                << news[i].Text << " on " << news[i - 1].Text << " in tick " << tick;
    }
    // With fewer than two news texts on screen the inner loop compares nothing, so this makes sure
    // that neighbours were really checked.
    EXPECT_GT(most, 1u);
}

TEST_F(Notices, TheLongestNamesFitInBothLanguages) {
    namespace TermTable = Localization::TermTable;
    // Sixteen letters M make a very wide name, and Combat.PvpKo even contains it twice.
    const std::string name(16, 'M');
    const NotificationsUtil::Notice notices[] = {
        {{"Combat.PvpKo"}, {}, {"ATTACKER", name, "VICTIM", name}},
        {{"Combat.Revived"}, {}, {"PLAYER_NAME", name}},
        {{"Team.JoinRequest"}, {}, {"PLAYER_NAME", name}},
    };
    for (const char* language : {"English", "French"}) {
        // Keeps the language for this pass of the loop and puts the former one back at its end.
        // The notices must be sent and shown while it lives.
        const Replaced spoken(TermTable::SetCurrentLanguage, TermTable::CurrentLanguage(), language);
        for (const auto& notice : notices) NotificationsUtil::CreateServerNotification(Match.Server(), notice);
        size_t seen = 0;
        // Runs on each polled tick, so overflow is also checked while the notices are still coming
        // in. The count lives outside the lambda so that a failure can report it.
        const auto isSeen = [&] {
            const auto texts = Engine::VisibleTexts();
            seen = std::ranges::count_if(
                texts, [&](const auto& p_text) { return p_text.Text.find(name) != std::string::npos; });
            for (const Engine::VisibleText& text : texts) EXPECT_FALSE(text.Overflows) << text.Text;
            return seen == std::size(notices);
        };
        EXPECT_TRUE(Match.RunUntil(isSeen, 60)) << seen;
        // The notices must be gone before the next language starts, or they would be counted among
        // its three.
        Match.RunTicks(130);
    }
}

TEST_F(Notices, NewsOfATurretTakeOneLineInBothLanguages) {
    using Localization::LocalizedTextProvider, Localization::TermTable::Translate;
    // Waits up to 300 ticks because earlier notices may still be in the way. A height above 0
    // serves as the sign that exactly this text was found.
    const auto heightOf = [&](const std::string& p_text) {
        CreateNotification(Client.uI, p_text);
        float height = 0;
        const auto isSeen = [&] {
            for (const Engine::VisibleText& text : Engine::VisibleTexts())
                if (text.Text == p_text) height = text.Pixels.Height;
            return height > 0;
        };
        EXPECT_TRUE(Match.RunUntil(isSeen, 300)) << p_text;
        return height;
    };
    // One short word gives the height of a single line. A text that wraps would be clearly higher
    // than this.
    const float line = heightOf("News");
    for (const char* language : {"English", "French"}) {
        const Replaced spoken(Localization::TermTable::SetCurrentLanguage, Localization::TermTable::CurrentLanguage(),
                              language);
        for (const char* turret : {"Top turret", "Mid turret", "Bot turret"})
            for (const char* news : {"Arena.BuildingInDanger", "Arena.TurretDestroyed"}) {
                const std::string text = LocalizedTextProvider::WithTerm({news})
                                             .WithLocalVariable("BUILDING_NAME", Translate({turret}))
                                             .GetText();
                EXPECT_FLOAT_EQ(heightOf(text), line) << text;
            }
    }
}

TEST_F(Notices, AnUnknownTypeIsDroppedAndReportedOnce) {
    // The handle turns false once the entity is gone, which a plain reference could not tell.
    const EntityHandle first(CreateNotification(Client.uI, "?", ENotificationType::None));
    CreateNotification(Client.uI, "?", ENotificationType::None);
    Match.RunTicks(2);
    EXPECT_FALSE(first);
    const std::string errors = Match.Errors();
    EXPECT_THAT(errors, testing::HasSubstr("No configuration"));
    // The first and last place of the message are equal when it occurs once. The check before it
    // is needed, because both searches would also agree if the message were absent.
    EXPECT_EQ(errors.find("No configuration"), errors.rfind("No configuration"));
}

TEST_F(Notices, TheyWaitForTheInfoWindowWhichShowsItsNewestMessageFirst) {
    Client.uI.CreateEntity().Add<InfoWindow::InfoWindow>({"Older", {20}, 5});
    // This one is made later and has the greater last value, 9 against 5, and it must be shown
    // first. The notice has to wait until the older message has had its turn too.
    Client.uI.CreateEntity().Add<InfoWindow::InfoWindow>({"Newer", {20}, 9});
    ASSERT_TRUE(Appears("Newer"));
    CreateNotification(Client.uI, "Later");
    Match.RunTicks(10);
    EXPECT_FALSE(Shows("Later"));
    EXPECT_TRUE(Appears("Older"));
    EXPECT_TRUE(Appears("Later"));
}

TEST_F(Notices, AFadeCoversTheScreenAndEndsTransparent) {
    UIEntity& overlay = *Client.uI.UniqueEntity<ScreenEffectOverlay>();
    const auto& fade = Engine::PartOf<Engine::CanvasGroup>(*overlay.Get<Views::ViewPrefabInstance>().Instance, "Fade");
    overlay.Add<ScreenFade>({{44}, {0, 0, 0, 1}});
    // The 44 ticks cover both halves of the fade: after 22 the screen is almost fully black, and
    // at 47 the alpha must be exactly 0.
    Match.RunTicks(22);
    EXPECT_GT(fade.Alpha(), 0.9f);
    Match.RunTicks(25);
    EXPECT_EQ(fade.Alpha(), 0);
}

}
}
