// The way of a snapshot, step by step. RandomWorldTest.cpp covers who sees what.
#include <gtest/gtest.h>

#include "core/base/NetworkOptimizationOptions.h"
#include "core/components/TransformComponents.h"
#include "data/body/Physics.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Attacks.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/net/Statistics.h"
#include "replication/authority/SyncComponentChecker.h"
#include "replication/mirror/SnapshotData.h"
#include "replication/snapshots/SnapshotFormat.h"
#include "tests/core/types/Hex.h"
#include "tests/replication/SnapshotRig.h"

namespace Drovix::Networking::Snapshots {
namespace {

using namespace Combat::Damages;
using Drovix::Serialization::Binary::ReadSnapshot;
using Transforms::Position;
using Transforms::Rotation;

// The server has a crate and one client with a player. Nothing is sent before a test body begins,
// so its first cycle brings the first snapshot. A cycle is three ticks long, which gives the
// snapshots the ticks 3, 6, 9 and so on.
class Snapshots : public testing::Test, protected SnapshotRig {
protected:
    Snapshots() {
        Crate.Add<Health>({100});
        Crate.Add<Position>({});
    }

    GameContext& Game() { return Server().Game(); }
    // The result of Find is followed unchecked, so this is for entities that the client must have.
    // Tests that expect none ask Client.Find themselves.
    GameEntity& Seen(const GameEntity& p_entity) { return *Client.Find(IdOf(p_entity)); }
    Inputs::SnapshotInputMessage LastSent() const { return *ReadSnapshot(std::span(Client.Wire->Last).subspan(1)); }
    /// True when the client is sent anything in the next cycle.
    bool IsServed() {
        // Emptied first, or a packet of an earlier cycle would count for this one.
        Client.Wire->Last.clear();
        RunCycle();
        return !Client.Wire->Last.empty();
    }

    // The order of these three matters: members are made in the order of their declaration, and
    // AddPlayer needs the client.
    Node& Client = AddClient();
    GameEntity& Player = AddPlayer(Client);
    GameEntity& Crate = Game().CreateEntity();
};

TEST_F(Snapshots, TheFirstIsFullAndReliableAndTheNextHoldsOnlyWhatChanged) {
    GameEntity& mortal = Game().CreateEntity();
    mortal.Set<Alive>(true);
    Crate.Set<Alive>(true);
    RunCycle();
    EXPECT_EQ(Client.Wire->LastMode, PacketMode::Reliable);
    // A reference tick of 0 means that the snapshot builds on no other, so it is a full one.
    EXPECT_EQ(LastSent().SnapshotRefTick, 0u);
    EXPECT_TRUE(Seen(Crate).Is<Networked>());

    Crate.Replace<Health>({1});
    Crate.Set<Alive>(false);
    Crate.Add<Rotation>({});
    Crate.Add<CascadeDestroyed>({IdOf(Player)});
    Crate.Add<Physics::RigidbodyMemberRuntime>({});
    Game().Destroy(mortal);
    // Neither of these two writes changes a value.
    Crate.Replace<Position>({});
    Player.Replace<NetworkClientRef>({Client.ClientId});
    RunCycle();
    EXPECT_EQ(Client.Wire->LastMode, PacketMode::Unreliable);
    const auto health = static_cast<uint8_t>(DATA_KEY<Health>), alive = static_cast<uint8_t>(NUMBER<In::Game, Alive>);
    // The body is too short to be compressed, so it stands at the end as it is.
    const std::string body = "06 03 d2 00 00 00 02 02 cc " + Hex({&health, 1}) +
                             " 91 ca 3f 80 00 00 cd 01 3c 91 91 cc " + Hex({&alive, 1}) +
                             " 03 00 00 00 00 01 cd 01 34 90 00";
    EXPECT_TRUE(Hex(Client.Wire->Last).ends_with(body)) << Hex(Client.Wire->Last) << "\n" << body;
    EXPECT_EQ(Server().Role->network.Unique<Drovix::Network::SnapshotServerStats>().DeltaSnapshotCount, 1);
    RunTicks();
    EXPECT_EQ(Server().Role->network.Unique<Drovix::Network::SnapshotServerStats>().DeltaSnapshotCount, 0);
}

TEST_F(Snapshots, AClientWithoutAPlayerGetsNone) {
    Player.Remove<NetworkClientRef>();
    EXPECT_FALSE(IsServed());
}

TEST_F(Snapshots, AClientThatAcknowledgesNothingGetsAFullOneAgainAfterTheDelay) {
    Network.Loss = 1;
    EXPECT_TRUE(IsServed());
    // The first cycle sends, the next nine stay silent and the one after them sends again: the
    // delay is ten cycles, or 30 ticks.
    for (int cycle = 0; cycle < 9; ++cycle) EXPECT_FALSE(IsServed());
    EXPECT_TRUE(IsServed());
    EXPECT_EQ(LastSent().SnapshotRefTick, 0u);
}

TEST_F(Snapshots, AnAcknowledgementOfATickThatWasNeverSentBringsNoFullOneBeforeTheDelay) {
    Network.Loss = 1;
    EXPECT_TRUE(IsServed());
    EXPECT_FALSE(IsServed());
    // The cycle before sent nothing, so no snapshot has the current tick. An answer to it must not
    // end the wait.
    Acknowledge(Client, Tick);
    EXPECT_FALSE(IsServed());
}

TEST_F(Snapshots, TheNextOwnerOfAClientIdGetsAFullOneAtOnce) {
    Network.Loss = 1;
    EXPECT_TRUE(IsServed());
    constexpr uint64_t OTHER = 77;
    // The peer changes while the ClientId stays. Both ends of the link have to change together,
    // since NetworkPeerId is how the client names its peer. Judged by its ClientId alone, the
    // newcomer would have to wait out the delay of its predecessor.
    Client.Connection->Change<NetworkPeer>([](NetworkPeer& p_peer) { p_peer.Id = OTHER; });
    Client.Connection->Change<NetworkClient>([](NetworkClient& p_client) { p_client.NetworkPeerId = OTHER; });
    EXPECT_TRUE(IsServed());
}

TEST_F(Snapshots, AcknowledgementsFromTheFutureOrThePastChangeNothing) {
    // By now the snapshots of ticks 3 and 6 have gone out. Neither 1'000'000, which is yet to
    // come, nor 3, which is older, may replace 6 as the reference for tick 9.
    RunTicks(7);
    Acknowledge(Client, 1'000'000);
    Acknowledge(Client, 3);
    RunCycle();
    EXPECT_EQ(LastSent().SnapshotRefTick, 6u);
}

TEST_F(Snapshots, ARepeatedOneAndOneWithoutItsReferenceAreNotAcknowledged) {
    RunTicks(6);
    const std::vector<uint8_t> delta = Client.Wire->Last;
    // Takes away the acknowledgements sent so far, so that the last check sees just those that the
    // two repeats would cause.
    Client.Wire->Up.Take({});
    Receive(Client, delta);
    EXPECT_TRUE(Log.Contains("Snapshot already received (Tick=6)"));
    // Closing the connection makes the client forget its snapshots, so the reference, tick 3, is
    // missing when the same delta comes again.
    Client.Receiver->ConnectionClosed(Sender);
    Receive(Client, delta);
    EXPECT_TRUE(Log.Contains("Snapshot ref not found (Tick=6, RefTick=3) LastTick : 0"));
    EXPECT_TRUE(Client.Wire->Up.Take({}).empty());
}

TEST_F(Snapshots, ATickThatStandsStillLosesNoChange) {
    RunCycle();
    Crate.Replace<Health>({1});
    // The server runs again at the same tick, after the crate has changed. If it took that tick
    // for finished, the change would fall between two snapshots. The name is qualified because
    // testing::Test has a Run of its own, which would make the bare name ambiguous.
    SnapshotRig::Run(Server());
    RunCycle();
    EXPECT_EQ(Seen(Crate).Get<Health>().Value, 1);
}

TEST_F(Snapshots, ARelayFollowsAServerThatComesBackAtALowerTick) {
    Node& relay = AddRelay();
    Node& behind = AddClient(&relay);
    AddPlayer(behind);
    Tick = 3000;
    RunTicks(6);

    NetworkEntity& upstream = *relay.Role->network.GetGroup(AllOf<ClientTypeServer>()).Single();
    upstream.Set<ClientTypeServer>(false);
    relay.Receiver->ConnectionClosed(Sender);
    // The relay runs alone once to notice that its server is gone and to put its tick back to 0.
    // With a tick above 3000 it would take the new tick 3 for an old one.
    SnapshotRig::Run(relay);
    EXPECT_EQ(relay.AppliedTick(), 0u);

    upstream.Set<ClientTypeServer>(true);
    Tick = 0;
    Crate.Replace<Health>({1});
    RunCycle();
    EXPECT_EQ(behind.AppliedTick(), 3u);
    EXPECT_EQ(behind.Find(IdOf(Crate))->Get<Health>().Value, 1);
}

TEST_F(Snapshots, OnlyWhatIsPredictedGoesBackToTheServersValues) {
    Player.Add<Position>({});
    RunCycle();
    Seen(Player).Set<Players::LocalPlayer>(true);
    // Both copies are altered on the client alone while the server changes nothing. The next cycle
    // undoes this for the predicted player and leaves the crate as it is.
    for (GameEntity* entity : {&Seen(Player), &Seen(Crate)}) {
        entity->Replace<Position>({{5, 0, 0}});
        entity->Set<Alive>(true);
    }
    RunCycle();
    EXPECT_EQ(Seen(Player).Get<Position>().Value.X, 0);
    EXPECT_FALSE(Seen(Player).Is<Alive>());
    EXPECT_FALSE(Seen(Player).Has<InterpolatePosition>());
    EXPECT_TRUE(Seen(Player).Is<Players::LocalPlayer>());
    EXPECT_TRUE(Seen(Player).Is<Authority>());
    EXPECT_EQ(Seen(Crate).Get<Position>().Value.X, 5);
    EXPECT_TRUE(Seen(Crate).Is<Alive>());
}

TEST_F(Snapshots, WhatAClientDestroyedComesBackWithItsNextChange) {
    RunCycle();
    Client.Game().Destroy(Seen(Crate));
    Crate.Set<Alive>(true);
    RunCycle();
    // The server changed nothing but Alive, yet the health is back too: the entity is rebuilt from
    // what the client was told before, not from the last change alone.
    EXPECT_EQ(Seen(Crate).Get<Health>().Value, 100);
    EXPECT_TRUE(Log.Contains("Networked game entity has been destroyed by client with Id = 2"));
}

TEST_F(Snapshots, OthersAreInterpolatedFromWhereTheyWereHeading) {
    Crate.Add<Predicted>({IdOf(Player)});  // so a client that doesn't know its player yet gets exact places
    // Moves the crate on the server, runs one cycle and returns the start and end of the client's
    // way with their ticks. Four zeros mean that there is no way.
    const auto moveTo = [&](float p_x) {
        Crate.Replace<Position>({{p_x, 0, 0}});
        RunCycle();
        const auto* way = Seen(Crate).TryGet<InterpolatePosition>();
        return way ? std::tuple(way->Start.X, way->End.X, way->StartTick, way->EndTick) : std::tuple(0.f, 0.f, 0u, 0u);
    };
    EXPECT_EQ(moveTo(1), std::tuple(0.f, 0.f, 0u, 0u));
    EXPECT_EQ(moveTo(3), std::tuple(1.f, 3.f, 6u, 9u));
    Seen(Crate).Replace<Position>({{2, 0, 0}});  // as the interpolator would
    // The way starts at 3, the end of the one before, although the crate stands at 2 on the
    // client. Measured from there, the new target 2 would look like no move.
    EXPECT_EQ(moveTo(2), std::tuple(3.f, 2.f, 9u, 12u)) << "it would have walked on to 3 and stayed there";
    // A step of 0.0005 is too small for a way, and the next one, of 48, is too large.
    EXPECT_EQ(moveTo(2.0005f), std::tuple(0.f, 0.f, 0u, 0u));
    EXPECT_EQ(moveTo(50), std::tuple(0.f, 0.f, 0u, 0u)) << "a jump";
    EXPECT_EQ(Seen(Crate).Get<Position>().Value.X, 50);

    for (const float yaw : {10.f, 20.f}) {
        Crate.Replace<Rotation>({Quaternion::FromEuler({0, yaw, 0})});
        RunCycle();
    }
    EXPECT_NEAR(Seen(Crate).Get<InterpolateRotation>().Start.EulerAngles().Y, 10, 0.1);
}

TEST_F(Snapshots, OnlyWhoPredictsAnEntityGetsItsExactPlace) {
    // This number must not survive the rounding. A place like 1 arrives unchanged and would prove
    // nothing below.
    constexpr float PLACE = 1.2345f;
    Node& other = AddClient();
    AddPlayer(other);
    const auto placesAfter = [&](float p_x) {
        Crate.Replace<Position>({{p_x, 0, 0}});
        RunCycle();
        RunCycle();
        return std::pair(Seen(Crate).Get<Position>().Value.X, other.Find(IdOf(Crate))->Get<Position>().Value.X);
    };
    const auto [first, second] = placesAfter(PLACE);
    EXPECT_EQ(first, second);
    EXPECT_NE(first, PLACE);
    EXPECT_NEAR(first, PLACE, 0.005);

    Crate.Add<Predicted>({IdOf(Player)});
    RunCycle();
    EXPECT_EQ(Seen(Crate).Get<Position>().Value.X, PLACE) << "although it has not moved since";
    EXPECT_EQ(other.Find(IdOf(Crate))->Get<Position>().Value.X, second);
}

TEST_F(Snapshots, AnItemIsToldWithoutItsPlaceWhileSomebodyHoldsIt) {
    GameEntity& holder = Game().CreateEntity();
    const auto seenPlaceAfter = [&](float p_ofItem, float p_ofHolder) {
        Crate.Replace<Position>({{p_ofItem, 0, 0}});
        holder.Replace<Position>({{p_ofHolder, 0, 0}});
        RunCycle();
        const auto* way = Seen(Crate).TryGet<InterpolatePosition>();
        return way ? way->End.X : Seen(Crate).Get<Position>().Value.X;
    };
    EXPECT_EQ(seenPlaceAfter(1, 2), 1);
    Crate.Add<Holdables::HoldableOwner>({IdOf(holder)});
    // While it is held, the client's crate takes its holder's place, 4 and then 6, although its
    // own on the server is 3 and then 5.
    EXPECT_EQ(seenPlaceAfter(3, 4), 4);
    EXPECT_EQ(seenPlaceAfter(5, 6), 6);
    EXPECT_EQ(LastSent().Data->Entities.size(), 1) << "the holder alone";
    Crate.Remove<Holdables::HoldableOwner>();
    // The item's own place is 5 before and after the release, so there is no change to notice. The
    // client still has 6, so the release itself must bring the place.
    EXPECT_EQ(seenPlaceAfter(5, 8), 5) << "although it has not moved since";
}

TEST_F(Snapshots, APlayerWhoGivesAWeaponAwayLosesWhatOnlyItsHolderIsTold) {
    using Combat::Weapon::WeaponInCooldown;
    Crate.Add<Predicted>({IdOf(Player)});
    Crate.Set<WeaponInCooldown>(true);
    RunCycle();
    Seen(Player).Set<Players::LocalPlayer>(true);
    EXPECT_TRUE(Seen(Crate).Is<WeaponInCooldown>());
    // From here on the client is told nothing about the cooldown, so it would not hear of its end.
    // The component has to go when the right to see it goes.
    Crate.Remove<Predicted>();
    RunCycle();
    Crate.Set<WeaponInCooldown>(false);
    RunCycle();
    EXPECT_FALSE(Seen(Crate).Is<WeaponInCooldown>());
}

TEST_F(Snapshots, AnItemIsPredictedByWhoHoldsItAndAProjectileByItsFirstShooter) {
    const auto ownedWithId = Game().GetGroup(AllOf<Id, Authority>());
    GameEntity& shot = Game().CreateEntity();
    EXPECT_TRUE(ownedWithId.Contains(shot));
    shot.Add<Combat::Weapon::BallisticProjectile>({77, 0});
    Crate.Add<Holdables::Holdable>({});
    Crate.Add<Holdables::HoldableOwner>({IdOf(Player)});
    RunCycle();
    Seen(Player).Set<Players::LocalPlayer>(true);
    GameEntity& own = Client.Game().CreateEntity();
    RunTicks();
    EXPECT_TRUE(Seen(Crate).Is<Authority>());
    EXPECT_TRUE(own.Is<Authority>());
    EXPECT_FALSE(Seen(shot).Is<Authority>());

    // The client's player becomes the shooter too late: the first one, 77, still counts.
    shot.Replace<Combat::Weapon::BallisticProjectile>({IdOf(Player), 0});
    // The player still holds the crate, but a tool owner outweighs the holder. With 77 the crate
    // is predicted by somebody else, and with 0 by nobody.
    Crate.Add<Holdables::HoldableToolOwner>({77});
    RunCycle();
    EXPECT_FALSE(Seen(Crate).Is<Authority>());
    EXPECT_FALSE(Seen(shot).Is<Authority>());
    Crate.Replace<Holdables::HoldableToolOwner>({0});
    RunCycle();
    EXPECT_FALSE(Seen(Crate).Has<Predicted>());
}

TEST_F(Snapshots, TheCheckerReportsTheClientsChangesButNotTheServers) {
    SyncComponentChecker checker;
    checker.SetContexts(*Client.Role);
    checker.Initialize();
    RunCycle();
    Crate.Replace<Health>({1});
    RunCycle();
    EXPECT_FALSE(Log.Contains("modified on entity"));
    Seen(Crate).Replace<Health>({2});
    EXPECT_TRUE(Log.Contains("Health modified on entity 2\nYou cannot change sync components"));
}

TEST_F(Snapshots, NothingIsKeptOfWhoHasLeft) {
    SnapshotData mirror(Game());
    // The place is looked up while the crate exists and inspected again once it is gone. Its
    // capacity is checked first, or the 0 at the end would prove nothing.
    const auto& crate = mirror.Entities()[mirror.PlaceOf(IdOf(Crate))];
    EXPECT_GT(crate.Components.capacity(), 0u);
    Game().Destroy(Crate);
    mirror.UpdateSerializableData();
    mirror.ReusePlacesDroppedBefore(UINT32_MAX);
    EXPECT_EQ(crate.Components.capacity(), 0u) << "a server would grow until every place has the list of a player";
}

TEST_F(Snapshots, WithoutDeltasWhatVanishesStillGoes) {
    const Replaced noDeltas(NetworkOptimizationOptions::DisableSnapDiff, true);
    RunCycle();
    Crate.Set<PrivateToServer>(true);
    RunCycle();
    // The second snapshot is full as well. It has no earlier one to differ from, and still the
    // crate that became private must leave the client.
    EXPECT_EQ(LastSent().SnapshotRefTick, 0u);
    EXPECT_FALSE(Client.Find(IdOf(Crate)));

    const Replaced noFilters(NetworkOptimizationOptions::DisableSnapFilters, true);
    RunCycle();
    EXPECT_TRUE(Client.Find(IdOf(Crate)));
}

TEST(SnapshotsWithoutData, ChangesAreNotMarked) {
    // The option is set before the rig is built. The fixture could not do that, as its rig exists
    // before a test body runs.
    const Replaced noMarks(NetworkOptimizationOptions::DisableSnapData, true);
    SnapshotRig rig;
    SnapshotRig::Node& client = rig.AddClient();
    const GameEntity& player = rig.AddPlayer(client);
    rig.RunCycle();
    EXPECT_EQ(client.AppliedTick(), 3u);
    EXPECT_FALSE(client.Find(IdOf(player)));
}

TEST(NewerServer, MayRemoveComponentsThatItsClientDoesNotKnow) {
    const std::unique_ptr<Contexts> client = PartsOfProgram().MakeContexts(ETarget::Client);
    const std::shared_ptr<Plugin> receiver = std::make_shared<SnapshotReceiver>(*client, [](uint32_t) {});
    Peer server(std::make_shared<TestPeer>(1, EClientType::Server));
    // Sends one entity with one component as a delta against the tick before. For tick 1 that is
    // 0, so the first snapshot is full.
    const auto send = [&](uint32_t p_tick, ComponentNumber p_number, AnyComponent p_value) {
        Serialization::SerializableEntity entity{.Id = 5};
        entity.Put(p_number, std::move(p_value), p_tick);
        const auto news = std::make_shared<Serialization::SerializableContext>();
        news->Entities.push_back(std::make_shared<Serialization::SerializableEntity>(std::move(entity)));
        receiver->MessageReceived(server, *Serialization::Binary::WriteSnapshot({p_tick, p_tick - 1, news}));
    };
    constexpr ComponentNumber HEALTH = NUMBER<In::Game, Health>;
    send(1, HEALTH, MakeComponent(Health{7}));
    // One number in this list belongs to no component of the client and the other is negative.
    // Both must be passed over without taking the health away.
    send(2, NUMBER<In::Game, RemovedComponents>, MakeComponent(RemovedComponents{{32512, -1}}));
    const Snapshot seen = client->State<SnapshotProgress>().Received.Get(2);
    ASSERT_TRUE(seen);
    ASSERT_EQ(seen->Entities[0]->Components.size(), 1u);
    EXPECT_EQ(seen->Entities[0]->Find(HEALTH)->Value.As<Health>().Value, 7);
}

TEST(HostileServer, CannotLetTheWorldOfItsClientGrowWithoutEnd) {
    const std::unique_ptr<Contexts> client = PartsOfProgram().MakeContexts(ETarget::Client);
    uint32_t lastReceived = 0;
    const std::shared_ptr<Plugin> receiver =
        std::make_shared<SnapshotReceiver>(*client, [&](uint32_t p_tick) { lastReceived = p_tick; });
    Peer server(std::make_shared<TestPeer>(1, EClientType::Server));
    const auto addEntities = [&](uint32_t p_tick) {
        // No id comes twice: tick 1 brings 30'000 to 59'999 and tick 2 the next 30'000. Each
        // message is acceptable in size, but the third would bring the world to 90'000 entities
        // and is refused.
        constexpr uint32_t COUNT = 30'000;
        const auto news = std::make_shared<Serialization::SerializableContext>();
        for (uint32_t id = p_tick * COUNT; id < (p_tick + 1) * COUNT; ++id) {
            auto entity = std::make_shared<Serialization::SerializableEntity>();
            entity->Id = id;
            news->Entities.push_back(std::move(entity));
        }
        receiver->MessageReceived(server, *Serialization::Binary::WriteSnapshot({p_tick, p_tick - 1, news}));
    };
    addEntities(1);
    addEntities(2);
    EXPECT_THROW(addEntities(3), Serialization::Binary::SnapshotError);
    EXPECT_EQ(lastReceived, 2u);
}

TEST(HostileServer, CannotFillTheMemoryWhileItsClientAppliesNothing) {
    ReceivedSnapshots received;
    const auto add = [&](uint32_t p_tick) {
        Serialization::SerializableContext snapshot;
        // Just the stated size is large: 4 MiB each, 400 MiB for the hundred. Older ones have to
        // make room, so tick 90 is gone while 99 stays.
        snapshot.ReceivedBytes = 4 << 20;
        received.Add(p_tick, std::make_shared<const Serialization::SerializableContext>(snapshot));
    };
    for (uint32_t tick = 1; tick <= 100; ++tick) add(tick);
    EXPECT_FALSE(received.Get(90));
    EXPECT_TRUE(received.Get(99)) << "the client needs the newest ones";
    EXPECT_EQ(received.LastTick(), 100u);
}

}
}
