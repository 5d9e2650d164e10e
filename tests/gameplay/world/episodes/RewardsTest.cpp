/*
 * Checks that the reward for a match reaches the stored money and experience once, although
 * services fail or servers restart. Each test notes the totals, lets Ann win through Earn and
 * compares the totals when no unpaid reward is left. Ann must have arrived before Earn is called.
 */
#include "data/backend/Rewards.h"

#include "core/components/Components.h"
#include "data/body/Players.h"
#include "data/world/Episodes.h"
#include "net/commands/CommandHandler.h"
#include "tests/TestOnline.h"
#include "tests/gameplay/body/TestPlayers.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Episodes {
namespace {

struct Rewards : testing::Test {
    /// Ann opens the results of the match that she has won. Returns her points.
    int32_t Earn() {
        Contexts& server = Online.Server();
        GameEntity& ann = *server.game.Find<Indices::PlayerByUser>(Ann);
        // The fixed id makes a second call earn for the same match again, which the restarts below
        // rely on.
        ann.Replace<MatchId>({Guid{1, 2}});
        ann.Add<EpisodeGameOver>({true});
        CreateCommand<Inputs::OpenEpisodeResults>(server, {}, IdOf(ann));
        const auto rewards = server.game.GetGroup(AllOf<DB::UnpaidReward>());
        const size_t before = rewards.size();
        // The group follows the world while the server runs. After a restart, the restored rewards
        // are already part of the count before, so two more are awaited in either case.
        EXPECT_TRUE(Online.Wait([&] { return rewards.size() == before + 2; }));
        int32_t points = 0;
        for (const GameEntity& reward : rewards) points = std::max(points, reward.Get<DB::UnpaidReward>().Money);
        return points;
    }
    bool IsUnpaid() { return !Online.Server().game.GetGroup(AllOf<DB::UnpaidReward>()).empty(); }
    int32_t Money() { return std::stoi(Online.Stored("SELECT CAST(SUM(money) AS TEXT) FROM users")); }
    int32_t Experience() { return std::stoi(Online.Stored("SELECT CAST(SUM(xp) AS TEXT) FROM users")); }

    const TestFolder Folder;
    const std::string Backup = Folder / "world.json";
    const Replaced Options{CLIOptions::Current, StartOptions{.BackupPath = Backup, .OnlineBackup = false}};
    // A member for the sake of its place: the file is written once the options name it and before
    // Online starts a server.
    const bool IsEmptyWorld = (WriteDeviceFile(Backup, ""), true);
    TestOnline Online;
    const std::string Ann = Online.IdOf("Ann");
};

TEST_F(Rewards, AreNeitherLostNorPaidTwiceWhenTheirServerEnds) {
    Online.AddPlayer("Ann");
    WAIT(Online, Online.Server().game.Find<Indices::PlayerByUser>(Ann));
    const int32_t money = Money(), experience = Experience();
    Online.Services.Fail("shop.v1.Bank/AddMoney");
    Online.Services.Fail("progression.v3.UserProgressions/AddXP");
    const int32_t points = Earn();
    EXPECT_GT(points, 0);
    // Stopped before the services heal, so this server has no chance to pay.
    Online.StopServer(0);
    Online.Services.Heal();

    // The second server has crashed after the payment, and the third finds the backup from before it.
    const std::string backup = *ReadDeviceFile(Backup);
    for (int restart = 0; restart < 2; ++restart) {
        WriteDeviceFile(Backup, backup);
        Online.AddServer("main");
        EXPECT_TRUE(IsUnpaid());
        Earn();  // the same match once more
        WAIT(Online, !IsUnpaid());
        // Both rounds expect the same total. A second payment would show as money + 2 * points.
        EXPECT_EQ(Money(), money + points);
        EXPECT_EQ(Experience(), experience + points);
        Online.StopServer(0);
    }
}

TEST_F(Rewards, ArePaidByTheSameServerWhenTheServicesHaveFailedForAWhile) {
    Online.AddPlayer("Ann");
    WAIT(Online, Online.Server().game.Find<Indices::PlayerByUser>(Ann));
    const int32_t money = Money(), experience = Experience();
    // One failure for each service, so the next attempt of the running server can succeed.
    for (const char* method : {"shop.v1.Bank/AddMoney", "progression.v3.UserProgressions/AddXP"})
        Online.Services.Fail(method, TestServices::EStatus::Internal, 1);
    const int32_t points = Earn();
    WAIT(Online, !IsUnpaid());
    EXPECT_EQ(Money(), money + points);
    EXPECT_EQ(Experience(), experience + points);
    EXPECT_TRUE(Online.Match().Log.Contains("Failed to add money: Internal"));
}

}
}
