#include "data/ui/Communication.h"
#include "data/ui/Notifications.h"
#include "tests/TestEpisode.h"

namespace Drovix::Communication {

using Inputs::UseCommunemote;

static bool IsTold(Contexts& p_client) {
    for (const UIEntity& note : p_client.uI.GetGroup(AllOf<Drovix::UI::Notifications::NotificationText>()))
        if (View(note.Get<Drovix::UI::Notifications::NotificationText>().Value).ends_with(": Thanks!")) return true;
    return false;
}

TEST(Communemotes, APhraseOfTheMenuShowsForItsTimeAndOnlyTheFactionIsTold) {
    TestEpisode players({"occult", "occult", "fixers"});
    TestMatch& match = players.Match;
    GameEntity& speaker = players.OnServer();
    match.Client().Inputs->Create<UseCommunemote>({{{"Settings.DeleteQuestion"}}});
    match.RunTicks(10);
    EXPECT_FALSE(speaker.Has<ActiveCommunemote>());

    match.Client().Inputs->Create<UseCommunemote>({{{"Chat.HQThanks"}}});
    ASSERT_TRUE(match.RunUntil([&] { return speaker.Has<ActiveCommunemote>(); }));
    match.RunTicks(10);
    EXPECT_TRUE(IsTold(match.Client(0)));
    EXPECT_TRUE(IsTold(match.Client(1)));
    EXPECT_FALSE(IsTold(match.Client(2)));
    match.RunTicks(109);
    EXPECT_TRUE(speaker.Has<ActiveCommunemote>());
    match.RunTicks(1);
    EXPECT_FALSE(speaker.Has<ActiveCommunemote>());

    CreateCommand<UseCommunemote>(match.Server(), {{{"Common.Yes"}}}, IdOf(speaker));
    match.RunTicks(1);
    EXPECT_TRUE(speaker.Has<ActiveCommunemote>()) << "the server's own bots may say anything";
}

}
