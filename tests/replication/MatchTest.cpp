// Tests replication together with all other systems: real connections, inputs and clocks.
#include "core/base/Format.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "data/combat/Health.h"
#include "data/meta/Cards.h"
#include "data/net/ClientIds.h"
#include "data/net/NetworkConfig.h"
#include "data/realm/Realms.h"
#include "data/replication/Snapshots.h"
#include "ecs/ContextListener.h"
#include "net/inputs/NetworkPeerResolver.h"
#include "tests/TestMatch.h"

namespace Drovix::Networking::Snapshots {
namespace {

using Combat::Damages::Health;

// Client 0 hangs directly on the server and client 1 on the relay, so each step is checked on both
// paths at once. The steps build on each other: the same crate is shown to both users, then only
// to one, then only to the other, and is destroyed at last.
TEST(ReplicationInAMatch, WhatTheServerDoesReachesClientsDirectlyAndBehindARelay) {
    using enum ETarget;
    TestMatch match({Server, Client, Relay, Client});
    match.Server().game.Set<Realms::RealmSpawned>(true);
    match.Connect();
    match.LogIn(0, "ann");
    match.LogIn(1, "bo");
    match.Wires.Delay = 0.03;
    match.Wires.Jitter = 0.1;
    match.Wires.Loss = match.Wires.Doubling = 0.2;

    GameEntity& crate = match.Server().game.CreateEntity();
    const uint32_t id = crate.Get<Id>().Value;
    // Gives 0 when the client doesn't have the crate, so an expected 0 below means that the crate
    // is gone there. The lookup goes by id each time, because a client's copy comes and goes.
    const auto healthFor = [&](int p_client) {
        const GameEntity* seen = match.Client(p_client).game.Find<Indices::Id>(id);
        return seen ? seen->Get<Health>().Value : 0;
    };
    // Both values must be right at the same moment; on failure the message tells what each client
    // had at the end.
    const auto comesTo = [&](float p_direct, float p_behind) {
        const bool hasCome = match.RunUntil([&] { return healthFor(0) == p_direct && healthFor(1) == p_behind; });
        return (hasCome ? testing::AssertionSuccess() : testing::AssertionFailure())
               << "directly: " << healthFor(0) << ", behind the relay: " << healthFor(1);
    };
    crate.Add<Health>({100});
    EXPECT_TRUE(comesTo(100, 100));
    crate.Replace<Health>({50});
    // Health and owner change before another tick runs: client 1 must come to 50, while client 0
    // must lose the crate instead of keeping the old 100.
    crate.Add<PrivateToUser>({"bo"});
    EXPECT_TRUE(comesTo(0, 50));
    // The health stays as it is here, so client 0 reaches 50 only if it gets the crate anew with
    // all it needs.
    crate.Replace<PrivateToUser>({"ann"});
    EXPECT_TRUE(comesTo(50, 0));
    crate.Set<Destroyed>(true);
    EXPECT_TRUE(comesTo(0, 0));

    // Only the relay makes deltas for its clients.
    EXPECT_TRUE(match.RunUntil([&] { return match.Connection(0)->Has<SnapshotReceived>(); }));
    // Checked only after connection 0 has shown the component, so that it isn't missing just
    // because it is too early.
    EXPECT_FALSE(match.Connection(1)->Has<SnapshotReceived>());
    EXPECT_EQ(match.Errors(), "");
}

void AddCards(Contexts& p_server, const std::string& p_user, size_t p_count) {
    GameEntity& companion = p_server.game.CreateEntity();
    const uint32_t owner = companion.Get<Id>().Value;
    Cards::CardsCollection collection{owner, {}};
    // The numbers behind the ids don't overlap between owners: with 75,000 cards, owner 2 has
    // 150,001 to 225,000 and owner 3 goes on at 225,001. The factor is odd, so different numbers
    // stay different when the product wraps at 64 bits.
    for (size_t card = 0; card < p_count; ++card) {
        // Like a real id, it can't be compressed much.
        const unsigned long long id = (owner * p_count + card + 1) * 0x9e3779b97f4a7c15;
        collection.Cards.push_back({Format("%016llx-%016llx", id, id * id), "card_of_strength"});
    }
    companion.Add<PrivateToUser>({p_user});
    companion.Add<Cards::CardsCollection>(std::move(collection));
}

// Adds up all collections that the role holds, so one that belongs to another user raises the sum
// and breaks an exact comparison.
size_t CardsAt(Contexts& p_role) {
    size_t cards = 0;
    for (const GameEntity& owner : p_role.game.GetGroup(AllOf<Cards::CardsCollection>()))
        cards += owner.Get<Cards::CardsCollection>().Cards.size();
    return cards;
}

TEST(ReplicationInAMatch, ARelayGetsAllCardsAndItsClientOnlyItsOwn) {
    using enum ETarget;
    TestMatch match({Server, Relay, Client});
    constexpr size_t CARDS = 75'000;  // of two players, together too many for a client
    for (const char* user : {"bo", "cy"}) AddCards(match.Server(), user, CARDS);
    match.Connect();
    match.LogIn(0, "bo");
    EXPECT_TRUE(match.RunUntil([&] { return CardsAt(match.Client()) == CARDS; })) << CardsAt(match.Client());
    // The relay needs 150,000 cards, also those of cy, who never logs in. The exact 75,000 at the
    // client shows that cy's cards didn't come along.
    EXPECT_EQ(CardsAt(match.Relay()), 2 * CARDS);
    EXPECT_EQ(match.Errors(), "");
}

TEST(ReplicationInAMatch, ThousandsOfCardsArriveWithinASecondOnABadNetwork) {
    TestMatch match;
    match.Connect();
    match.LogIn(0, "ann");
    match.Wires.Delay = match.Wires.Jitter = 0.05;
    match.Wires.Loss = 0.05;
    // The connection first runs for a while on the bad wires, so that the 30 ticks below measure
    // only the way of the cards.
    match.RunTicks(30);
    constexpr size_t CARDS = 5'000;
    AddCards(match.Server(), "ann", CARDS);
    EXPECT_TRUE(match.RunUntil([&] { return CardsAt(match.Client()) == CARDS; }, 30));
}

TEST(ReplicationInAMatch, AClientCallsAgainWhenTheServerAnswersButItsWorldStandsStill) {
    TestMatch match;
    match.Connect();
    match.LogIn(0, "ann");
    const auto hasWorld = [&] { return match.Client().game.HasUnique<LastSnapshotAppliedTick>(); };
    const auto sendEvery = [&](uint8_t p_ticks) {
        match.Server().config.UniqueEntity<NetworkConfigComponent>()->Change<NetworkConfigComponent>(
            [&](auto& p_config) { p_config.SnapshotFrequency = p_ticks; });
    };
    ASSERT_TRUE(match.RunUntil(hasWorld));
    sendEvery(0);
    match.RunTicks(400);
    EXPECT_TRUE(hasWorld());
    // The client has to keep its world through the 400 ticks above and must drop it within the
    // next 100.
    EXPECT_TRUE(match.RunUntil([&] { return !hasWorld(); }, 100));
    // The interval must be set again before the client connects, or there would be no new snapshot
    // to wait for.
    sendEvery(3);
    match.Connect();
    match.LogIn(0, "ann");
    EXPECT_TRUE(match.RunUntil(hasWorld));
}

/// Counts how often the clock of a role is set.
struct ClockWatch : AContextListener {
    explicit ClockWatch(Contexts& p_role) { Listen(p_role.game); }
    void OnReplaced(Entity&, ComponentNumber p_number, const AnyComponent&, const AnyComponent&) override {
        // The comparison adds 1 or 0, so replacing other components leaves the count alone.
        Count += p_number == NUMBER<In::Game, Times::Tick>;
    }
    int Count = 0;
};

TEST(ReplicationInAMatch, AClientDoesNotRepeatAllTicksByWhichItsServerIsSetBack) {
    TestMatch match;
    const auto setServerTo = [&](uint32_t p_tick) { match.Server().game.ReplaceUnique<Times::Tick>({p_tick}); };
    const auto applied = [&] { return match.Client().game.UniqueOrDefault<LastSnapshotAppliedTick>().Value; };
    match.Connect();
    match.LogIn(0, "ann");
    // Whether the first snapshot comes before the answer to a ping depends on the tick.
    for (int phase = 0; phase < 6; ++phase) {
        setServerTo(30'000);
        ASSERT_TRUE(match.RunUntil([&] { return applied() > 30'000; }));
        match.RunTicks(60 + phase);
        setServerTo(1'000);
        // Made anew in each phase and after the server is set back, so it counts just the next 30
        // ticks. Going through all ticks in between would take about 29,000 settings.
        const ClockWatch clock(match.Client());
        match.RunTicks(30);
        EXPECT_LT(clock.Count, 1'000) << phase;
        EXPECT_LT(applied(), 2'000u) << phase;
    }
    EXPECT_EQ(match.Errors(), "");
}

TEST(ReplicationInAMatch, ARelayThatIsBackAtOnceFollowsAServerThatWasSetBackMeanwhile) {
    TestMatch match({ETarget::Server, ETarget::Relay});
    const auto applied = [&] { return match.Relay().game.UniqueOrDefault<LastSnapshotAppliedTick>().Value; };
    for (int round = 0; round < 30; ++round) {
        // Ten delays and four lengths of the break (0 to 3 ticks) meet in 20 different pairs
        // within the 30 rounds.
        match.Wires.Delay = 0.01 * (round % 10);
        match.Server().game.ReplaceUnique<Times::Tick>({30'000});
        ASSERT_TRUE(match.RunUntil([&] { return applied() > 30'000; })) << round;
        // The test doesn't connect the relay again; it has to come back by itself.
        match.Relay().State<NetworkPeerResolver>().TryResolveClient(SERVER_ID)->Disconnect();
        match.RunTicks(round % 4);
        match.Server().game.ReplaceUnique<Times::Tick>({1'000});
        // The lower bound shuts out the default of 0 when there is no snapshot, the upper one the
        // time before the server was set back.
        ASSERT_TRUE(match.RunUntil([&] { return applied() > 1'000 && applied() < 2'000; })) << round;
    }
}

}
}
