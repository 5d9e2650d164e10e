#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "data/body/Players.h"
#include "data/net/Clocks.h"
#include "data/replication/Snapshots.h"
#include "ecs/Systems.h"
#include "net/sessions/NetworkSetup.h"
#include "tests/net/TestInputs.h"

namespace Drovix::Networking::Time {

struct LocalPlayerFailedPredictionChecker;
struct LocalPlayerPredictedPositionSaver;

namespace {

using enum ETarget;

TEST(Clock, OfALateClientJumpsToTheServersAndRunsAheadByTheRoundTripWithinItsBounds) {
    for (const auto& [delay, margin] : {std::pair(0.0, 5), {0.11, 11}, {0.7, 31}}) {
        TestMatch match({Server});
        match.Wires.Delay = delay;
        match.RunTicks(1000);
        Contexts& client = match.Add(Client);
        match.RunTicks(150);
        const int told = match.Connection()->Get<ClientPrediction>().Value;
        EXPECT_EQ(client.game.Unique<ServerTick>().Current, TickOf(match.Server()));
        EXPECT_EQ(told, client.game.Unique<PredictionDuration>().Value);
        EXPECT_NEAR(told, margin, 1) << "a round trip of whole ticks may be cut to the one below";
        EXPECT_NEAR(TickOf(client) - TickOf(match.Server()), told, 2);
    }
}

TEST(Clock, MakesUpForASmallErrorByThePaceAlone) {
    const struct {
        ETarget Roles;
        int Behind;
        float Rate;
        bool Jumps;
    } CASES[] = {{Client, 1, 31, false}, {Client, 5, 32, false},       {Client, -4, 28, false},
                 {Client, 6, 30, true},  {ClientServer, 3, 30, false}, {ClientServer, -6, 30, true}};
    for (const auto& row : CASES) {
        TestMatch match;
        match.Client().State<NetworkSetup>().RolesOfProcess = row.Roles;
        match.Server().game.ReplaceUnique<Times::Tick>({100});
        match.Client().game.ReplaceUnique<ServerTick>({static_cast<uint32_t>(100 - row.Behind)});
        match.RunTicks(60);
        EXPECT_EQ(GameUpdate::Instance()->TargetTickRate(), row.Rate) << row.Behind;
        EXPECT_EQ(match.Client().game.Unique<ServerTick>().Current == TickOf(match.Server()), row.Jumps) << row.Behind;
    }
}

TEST(Clock, OfOneWhoComesBackToAServerThatHasJumpedFollowsItsFirstAnswer) {
    TestMatch match;
    match.RunTicks(100);
    match.Disconnect();
    match.Server().game.ReplaceUnique<Times::Tick>({TickOf(match.Server()) + 7});
    ASSERT_TRUE(match.RunUntil([&] { return !match.Connection(); }));
    ASSERT_TRUE(match.RunUntil([&] { return match.Connection(); }));
    match.RunTicks(12);
    EXPECT_EQ(match.Client().game.Unique<ServerTick>().Current, TickOf(match.Server()));
}

TEST(Clock, OfAClientThatHasRunForAMonthMeasuresTheSameDelay) {
    // During the test, the clock of its pings begins again at 0.
    constexpr double MONTH = 633 * 4096 - 3;
    TestMatch match({Server, Client, Client});
    match.Wires.Delay = 0.11;
    auto& now = match.Client(0).State<NetworkSetup>().Now;
    now = [real = now] { return real() + MONTH; };
    match.Connect();
    const auto roundTrip = [&](int p_client) { return match.Client(p_client).network.UniqueEntity<Rtt>()->Get<Rtt>(); };
    for (int i = 0; i < 12; ++i) {
        match.RunTicks(10);
        EXPECT_NEAR(roundTrip(0).Value, roundTrip(1).Value, 0.002);
    }
}

TEST(Prediction, HasFailedWhenTheSnapshotShowsThePlayerElsewhereThanInItsTick) {
    const BareRole client(Client);
    GameContext& game = client.State->game;
    const auto saver = NeedsSCHEDULED<LocalPlayerPredictedPositionSaver>::InItsSourceFile(*client.State);
    const auto checker = NeedsSCHEDULED<LocalPlayerFailedPredictionChecker>::InItsSourceFile(*client.State);
    GameEntity& player = game.CreateEntity();
    player.Add<Id>({1});
    player.Set<Players::LocalPlayer>(true);
    const auto place = [&](float p_x, float p_degrees) {
        player.Replace<Transforms::Position>({{p_x, 0, 0}});
        player.Replace<Transforms::Rotation>({Quaternion::FromEuler({0, p_degrees, 0})});
    };
    for (uint32_t tick = 1; tick <= 100; ++tick) {
        game.ReplaceUnique<Times::Tick>({tick});
        place(static_cast<float>(tick), 0);
        saver->Execute();
    }
    game.Set<Snapshots::SnapshotApplied>(true);
    const std::tuple<uint32_t, float, float, bool> CASES[] = {
        {90, 90.05f, 2, false}, {90, 90.2f, 0, true}, {39, 39, 0, true}, {40, 40, 0, false}, {90, 90, 4, true}};
    for (const auto& [tick, x, degrees, hasFailed] : CASES) {
        game.ReplaceUnique<Snapshots::LastSnapshotAppliedTick>({tick});
        place(x, degrees);
        checker->Execute();
        EXPECT_EQ(game.Is<PredictionFailed>(), hasFailed) << tick << " " << x;
    }
    saver->TearDown();
}

}
}
