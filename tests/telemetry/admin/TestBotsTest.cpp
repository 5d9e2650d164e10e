/*
 * Starts both clients as bots and gives both users the name "Bot", but marks only one as a bot on
 * the server. That one must walk by itself and leave the match when it is over.
 */
#include "data/net/Connections.h"
#include "tests/TestEpisode.h"

namespace Drovix::Bots {

using namespace Episodes;

TEST(TestBots, WalkByThemselvesAndAreLedThroughAMatchButNobodyIsForTheNameAlone) {
    StartOptions asBots = LocalWorld();
    asBots.IsBot = true;
    const Replaced options(CLIOptions::Current, asBots);
    TestPlayers players(2);
    TestMatch& match = players.Match;
    Contexts& server = match.Server();
    GameEntity &bot = players.OnServer(0), &person = players.OnServer(1);
    for (GameEntity* player : {&bot, &person}) {
        auto user = *DB::UserDBUtil::Find(server.dB, View(player->Get<Users::UserRef>().UserID));
        user.DisplayName = "Bot";
        DB::Upsert(server.dB, user);
        // Takes the mark from the second client, which leaves it only the name.
        server.network.Find<Indices::NetworkClientId>(player->Get<Networking::NetworkClientRef>().Id)
            ->Set<Networking::ClientTypeBot>(player == &bot);
    }
    const Vector3 start = PlaceOf(bot);
    EXPECT_TRUE(match.RunUntil([&] { return Distance(PlaceOf(bot), start) > 3; }));

    StartEpisode(match);
    server.game.UniqueEntity<Episode>()->Set<PhaseCompleted>(true);
    EXPECT_TRUE(match.RunUntil([&] { return !bot.Is<InExploration>(); }));
    // The bot has left by now, while the person still stands at the end of the game.
    EXPECT_TRUE(person.Has<EpisodeGameOver>());
    EXPECT_EQ(match.Errors(), "");
}

}
