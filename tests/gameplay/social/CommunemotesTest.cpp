/*
 * Sends phrases as a client's input and then counts the notices that the clients of the match have
 * received. The tests cover which phrases are accepted, how long the speaker keeps the active one,
 * and which listeners are told: those of the same faction, unless they have muted the speaker or
 * the speaker has no name or is muted by a moderator. Each listener's language and repeated
 * phrases are checked by the same count. The server needs some ticks between the input and the
 * count, so each test runs the match first.
 */
#include "core/localization/TermTable.h"
#include "data/audio/Voice.h"
#include "data/net/Statistics.h"
#include "data/ui/Communication.h"
#include "data/ui/Notifications.h"
#include "data/world/Moderation.h"
#include "tests/TestEpisode.h"

namespace Drovix::Communication {

using Inputs::UseCommunemote;

// Compares just the end of a notice, so the speaker's name in front of it does not matter. The
// default is the English text of Chat.HQThanks, the phrase that most tests send.
static int NoticesOf(Contexts& p_client, std::string_view p_end = ": Thanks!") {
    int notices = 0;
    for (const UIEntity& note : p_client.uI.GetGroup(AllOf<Drovix::UI::Notifications::NotificationText>()))
        notices += View(note.Get<Drovix::UI::Notifications::NotificationText>().Value).ends_with(p_end);
    return notices;
}

TEST(Communemotes, APhraseOfTheMenuShowsForItsTimeAndOnlyTheFactionIsTold) {
    TestEpisode players({"occult", "occult", "fixers"});
    TestMatch& match = players.Match;
    GameEntity& speaker = players.OnServer();
    // Neither a term that is not a phrase of the menu nor an empty one may become active.
    for (const char* forged : {"Settings.DeleteQuestion", ""}) {
        CreateInput<UseCommunemote>(match.Client(), {{{forged}}});
        match.RunTicks(10);
        EXPECT_FALSE(speaker.Has<ActiveCommunemote>()) << forged;
    }

    CreateInput<UseCommunemote>(match.Client(), {{{"Chat.HQThanks"}}});
    ASSERT_TRUE(match.RunUntil([&] { return speaker.Has<ActiveCommunemote>(); }));
    match.RunTicks(10);
    EXPECT_EQ(NoticesOf(match.Client(0)), 1);
    EXPECT_EQ(NoticesOf(match.Client(1)), 1);
    EXPECT_EQ(NoticesOf(match.Client(2)), 0);
    // 10 ticks have already run since the phrase was seen. With these 109 it is at 119 and must
    // still be active; the next tick makes 120 and must end it.
    match.RunTicks(109);
    EXPECT_TRUE(speaker.Has<ActiveCommunemote>());
    match.RunTicks(1);
    EXPECT_FALSE(speaker.Has<ActiveCommunemote>());

    // This command is made on the server with the speaker's id and does not come from a client, so
    // the limit to phrases of the menu does not hold for it.
    CreateCommand<UseCommunemote>(match.Server(), {{{"Common.Yes"}}}, IdOf(speaker));
    match.RunTicks(1);
    EXPECT_TRUE(speaker.Has<ActiveCommunemote>()) << "the server's own bots may say anything";
}

TEST(Communemotes, OfAMutedPlayerAreNotRead) {
    TestEpisode players({"occult", "occult", "occult"});
    TestMatch& match = players.Match;
    // The mute is set in the context of client 1 alone, so client 2, of the same faction, must
    // still get the notice.
    match.Client(1).network.ReplaceUnique<Audio::Voice::LocalMutes>({{Text(TestPlayers::NameOf(0))}});
    CreateInput<UseCommunemote>(match.Client(), {{{"Chat.HQThanks"}}});
    match.RunTicks(10);
    EXPECT_EQ(NoticesOf(match.Client(1)), 0);
    EXPECT_EQ(NoticesOf(match.Client(2)), 1);
}

TEST(Communemotes, OfANewcomerWithoutANameAreNotRead) {
    TestEpisode players({"occult", "occult"});
    TestMatch& match = players.Match;
    // The record is a copy, so the empty name counts only after Upsert has written it back.
    auto record = *DB::UserDBUtil::Find(match.Server().dB, TestPlayers::NameOf(0));
    record.DisplayName = "";
    DB::Upsert(match.Server().dB, record);
    CreateInput<UseCommunemote>(match.Client(), {{{"Chat.HQThanks"}}});
    match.RunTicks(10);
    EXPECT_EQ(NoticesOf(match.Client(1)), 0);
}

TEST(Communemotes, APlayerWhomAModeratorHasMutedIsToldSoAndSaysNothing) {
    TestEpisode players({"occult", "occult"});
    TestMatch& match = players.Match;
    players.OnServer().Set<Moderation::ForceMuted>(true);
    CreateInput<UseCommunemote>(match.Client(), {{{"Chat.HQThanks"}}});
    match.RunTicks(10);
    EXPECT_TRUE(WasTold(match.Client(), "A moderator has muted you"));
    EXPECT_EQ(NoticesOf(match.Client(1)), 0);
    EXPECT_FALSE(players.OnServer().Has<ActiveCommunemote>());
}

TEST(Communemotes, EachReadsAPhraseInTheOwnLanguage) {
    TestEpisode players({"occult", "occult", "occult"});
    TestMatch& match = players.Match;
    // The languages are set on the server, at the user entities of the two listeners, because that
    // is where each reader's language is looked up by the test's setup.
    for (const auto& [player, language] : {std::pair(1, "French"), {2, "German"}})
        match.Server()
            .network.Find<Indices::UniqueUserRef>(TestPlayers::NameOf(player))
            ->Replace<Networking::ClientSystemInfo>({.Language = language});
    const Replaced ofTheServer(Localization::TermTable::SetCurrentLanguage, "English", "French");
    CreateInput<UseCommunemote>(match.Client(), {{{"Chat.HQThanks"}}});
    match.RunTicks(10);
    EXPECT_EQ(NoticesOf(match.Client(1), ": Merci !"), 1);
    EXPECT_EQ(NoticesOf(match.Client(2), ": Thanks!"), 1) << "the game of a German is in English";
}

TEST(Communemotes, APlayerWhoRepeatsHimselfDoesNotBuryTheOtherNotices) {
    TestEpisode players({"occult", "occult"});
    // The phrase is sent 60 times, once a tick, and the listener must still have a single notice
    // of it.
    for (int tick = 0; tick < 60; ++tick) {
        CreateInput<UseCommunemote>(players.Match.Client(), {{{"Chat.HQThanks"}}});
        players.Match.RunTicks(1);
    }
    EXPECT_EQ(NoticesOf(players.Match.Client(1)), 1);
}

}
