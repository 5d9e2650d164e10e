// Random changes and a bad network: each snapshot that a client applies is still exactly the server's state of that
// tick, as the client's filters leave it.
#include <gtest/gtest.h>

#include <set>

#include "core/components/TransformComponents.h"
#include "core/views/WorldTransformComputer.h"
#include "data/avatars/Animation.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/realm/Markers.h"
#include "data/realm/Tracking.h"
#include "data/world/Factions.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "replication/SyncComponents.h"
#include "replication/snapshots/ForWatchers.h"
#include "tests/replication/SnapshotRig.h"

namespace Drovix::Networking::Snapshots {
namespace {

using namespace Combat::Damages;
using Factions::FactionRef;
using Teams::TeamRef;
using Tracking::WorldPointIdentified;
using Transforms::Position;
using Node = SnapshotRig::Node;

/// The rules of who sees what in their plainest form, one filter after the other over one list.
class PlainFilters {
public:
    // Each rule that hides an entity adds its id once more, and each readmission takes one entry
    // away, whatever rule it came from. An entity that is both too far away and private to another
    // team therefore stays hidden when it is readmitted once. The order matters: what is added
    // after the readmissions can't be lifted by them.
    PlainFilters(GameContext& p_game, const GameEntity& p_player) : m_game(p_game), m_player(p_player) {
        const auto* team = p_player.TryGet<TeamRef>();
        const auto* faction = p_player.TryGet<FactionRef>();
        const auto* user = p_player.TryGet<Users::UserRef>();
        const auto* marker = p_player.TryGet<Markers::CurrentMarker>();
        IgnoreWhoIsFar();
        Ignore<PrivateToClient>([&](auto& p_to) { return p_to.ClientId != p_player.Get<NetworkClientRef>().Id; });
        Ignore<PrivateToPlayer>([&](auto& p_to) { return p_to.PlayerId != IdOf(p_player); });
        // A player without a user gets nothing that is private to a user. The next two rules
        // differ: a player without a team or faction is not kept from what is private to one.
        Ignore<PrivateToUser>([&](auto& p_to) { return !user || p_to.UserId != user->UserID; });
        Ignore<PrivateToTeam>([&](auto& p_to) { return team && p_to.TeamId != team->TeamId; });
        Ignore<PrivateToFaction>([&](auto& p_to) { return faction && p_to.FactionId != faction->FactionId; });
        Ignore<PrivateToServer>([](auto&) { return true; });
        // Hides the entity that carries the identification from other teams; the loop below then
        // lifts one entry of the point it names for the player's own team.
        Ignore<WorldPointIdentified>([&](auto& p_by) { return !team || p_by.TeamId != team->TeamId; });
        if (team)
            for (const GameEntity& entity : m_game.Find<Indices::WorldPointIdentifiedTeamId>(team->TeamId))
                Readmit(entity.Get<WorldPointIdentified>().PointId);
        // Mates of the faction are seen even from far away, unless they are private to a player or
        // a client.
        if (faction)
            for (const GameEntity& mate : m_game.Find<Indices::PlayersByFaction>(faction->FactionId))
                if (!mate.Has<PrivateToPlayer>() && !mate.Has<PrivateToClient>()) Readmit(IdOf(mate));
        // Comes after the readmissions, so that no faction or identified point can bring back a
        // marker other than the player's current one.
        for (const GameEntity& entity : m_game.GetGroup(AllOf<Markers::Marker>()))
            if (!marker || marker->MarkerId != IdOf(entity)) Ignored.insert(IdOf(entity));
        // Goes over a copy, because the loop adds to the set. This also ends the cascade after one
        // step: if B depends on a hidden A, and C on B, then B is hidden, but C isn't hidden on
        // account of B.
        for (const uint32_t owner : std::multiset(Ignored))
            for (const GameEntity& dependant : m_game.Find<Indices::CascadeDestroyed>(owner))
                if (!dependant.Is<IgnoreCascadeDestroyFilter>()) Ignored.insert(IdOf(dependant));
    }

    // May hold an id several times; for a reader only it counts whether the id is there at all.
    std::multiset<uint32_t> Ignored;

private:
    template <class T>
    void Ignore(auto p_isHidden) {
        for (const GameEntity& entity : m_game.GetGroup(AllOf<T>()))
            if (p_isHidden(entity.Get<T>())) Ignored.insert(IdOf(entity));
    }
    // Erases through the iterator to take away a single entry. Erasing by the id would remove all
    // of them and show entities that another rule still hides.
    void Readmit(uint32_t p_id) {
        if (const auto found = Ignored.find(p_id); found != Ignored.end()) Ignored.erase(found);
    }
    // Two areas have to touch: with 40 for the player and 20 for the entity, it is seen up to a
    // distance of 60 and hidden beyond. Entities without an area or a position are not judged
    // here.
    void IgnoreWhoIsFar() {
        const auto group = m_game.GetGroup(AllOf<NetworkAreaOfInterest, Position>());
        for (const GameEntity& entity : group) {
            const auto& area = entity.Get<NetworkAreaOfInterest>();
            Vector3 way =
                WorldTransformComputer::GetWorldPosition(&entity) - WorldTransformComputer::GetWorldPosition(&m_player);
            // Height doesn't count for a flat area: an entity 50 above and 10 to the side is 10
            // away.
            if (area.Is2D) way.Y = 0;
            // The group is asked first, because a player outside it may have no area to read. Such
            // a player sees none of the entities in the group.
            if (!group.Contains(m_player) || way.Length() > m_player.Get<NetworkAreaOfInterest>().Value + area.Value)
                Ignored.insert(IdOf(entity));
        }
    }

    GameContext& m_game;
    const GameEntity& m_player;
};

using State = std::map<uint32_t, std::string>;

/// The state of the test's entities, which all have Health, as the player should get it. With player 0, the complete
/// state.
State StateOf(GameContext& p_game, const ComponentMarks& p_components, uint32_t p_player) {
    // Maps each id to the names and JSON of its components, one after the other. Server and client
    // go through the same function, so that equal states give equal text.
    State state;
    for (const GameEntity& entity : p_game.GetGroup(AllOf<Health>())) {
        const auto* predicted = entity.TryGet<Predicted>();
        // An entity is watched by everybody except the player who predicts it, and by everybody if
        // nobody does.
        const bool isWatched = p_player != 0 && (!predicted || predicted->PlayerId != p_player);
        for (const ComponentNumber number : entity.Numbers()) {
            if (!p_components[number] || number == NUMBER<In::Game, Id>) continue;
            const TypeRecord& type = *SyncComponents::OfGame().Types[number];
            const AnyComponent value = entity.Get(number);
            // There are three outcomes: no answer leaves the value as it is, an empty answer
            // withholds the component, and a filled one replaces the value. This also runs over
            // the client's copy, so reducing a value that is already reduced must not change it
            // again.
            const auto watched = isWatched ? ForWatchers(WatchedPlaceOf(entity), number, value) : std::nullopt;
            // Components that only a predictor gets must not stay behind on a client that only watches.
            const bool isLeftBehind = isWatched && entity.Is<Networked>() && IsForPredictorOnly(number);
            // A withheld component is normally skipped on both sides. If it was left behind on a
            // networked copy, it goes into the text and makes the comparison fail.
            if (watched && !*watched && !isLeftBehind) continue;
            // The entry is made with the first component written, so an entity of which nothing
            // gets through is missing from the state.
            state[IdOf(entity)].append(type.Name).append(type.ToJson(watched && *watched ? *watched : value));
        }
    }
    return state;
}

// Changes the server's world at random, notes for each snapshot tick what every node should hold,
// and compares when a node applies that tick. The parameter decides whether the rig uses threads.
class RandomWorld : public testing::TestWithParam<bool> {
protected:
    RandomWorld() {
        Relay = &Rig.AddRelay();
        // Two clients hang directly on the server and three behind the relay, so both paths see
        // the same world with different players.
        for (Node* upstream : {&Rig.Server(), &Rig.Server(), Relay, Relay, Relay}) {
            Clients.push_back(&Rig.AddClient(upstream));
            GameEntity& player = Rig.AddPlayer(*Clients.back());
            Players.push_back(&Equip(player));
        }
        while (Others.size() < 120) Others.push_back(&Equip(Game().CreateEntity()));
    }

    GameContext& Game() { return Rig.Server().Game(); }
    // Gives 0 to p_count - 1, so p_count must not be 0. All choices draw from the same generator,
    // and one more call changes everything that follows.
    uint32_t Below(size_t p_count) { return static_cast<uint32_t>(Random() % p_count); }
    GameEntity& AnyPlayer() { return *Players[Below(Players.size())]; }
    GameEntity& AnyOther() { return *Others[Below(Others.size())]; }
    /// The place has more digits than watchers get.
    Vector3 AnyPlace() { return Vector3{Below(400) - 200.f, Below(60) - 30.f, Below(400) - 200.f} * 1.001f; }
    Text AnyUser() { return "user" + std::to_string(Below(3)); }

    // Health is what brings an entity into StateOf, so no entity of the test may go without it.
    GameEntity& Equip(GameEntity& p_entity) {
        p_entity.Add<Health>({100});
        p_entity.Add<Position>({AnyPlace()});
        // Three of four entities get an area. Most areas are below 60, but one in twenty is 200,
        // which reaches far across places that lie between about -200 and 200.
        if (Below(4) > 0) p_entity.Add<NetworkAreaOfInterest>({Below(20) == 0 ? 200.f : Below(60), Below(2) == 0});
        return p_entity;
    }

    /// Sets the component in one of p_rarity cases, and removes it in the others.
    template <class T>
    void Toggle(GameEntity& p_entity, uint32_t p_rarity, T p_value = {}) {
        // With a rarity of 1 the component is set in any case. A rarity of 1 + Below(2) thus sets
        // it in three of four cases.
        if (Below(p_rarity) == 0)
            p_entity.Replace<T>(std::move(p_value));
        else
            p_entity.TryRemove<T>();
    }

    void ChangeAnybody(GameEntity& p_entity) {
        using Combat::Weapon::WeaponInCooldown, Holdables::HoldableOwner;
        // Cases 15 and 16 fall to the default, so moving is twice as likely as any other change.
        switch (Below(17)) {
            case 0:
                return Toggle<PrivateToClient>(p_entity, 8, {Clients[Below(Clients.size())]->ClientId});
            case 1:
                return Toggle<PrivateToPlayer>(p_entity, 8, {IdOf(AnyPlayer())});
            case 2:
                return Toggle<PrivateToUser>(p_entity, 8, {AnyUser()});
            case 3:
                return Toggle<PrivateToTeam>(p_entity, 8, {Below(2)});
            case 4:
                return Toggle<PrivateToFaction>(p_entity, 8, {Below(2)});
            case 5:
                return Toggle<PrivateToServer>(p_entity, 10);
            case 6:
                return Toggle<CascadeDestroyed>(p_entity, 3, {IdOf(AnyOther())});
            case 7:
                return Toggle<IgnoreCascadeDestroyFilter>(p_entity, 4);
            case 8:
                return Toggle<Markers::Marker>(p_entity, 10);
            case 9:
                return Toggle<Alive>(p_entity, 2);
            case 10:
                return Toggle<CurrentHealth>(p_entity, 2, {static_cast<float>(Below(5))});
            case 11:
                return Toggle<NetworkAreaOfInterest>(p_entity, 1 + Below(2), {static_cast<float>(Below(60)), false});
            case 12:
                return Toggle<WeaponInCooldown>(p_entity, 2);
            case 13:
                return Toggle<Animations::Motion>(p_entity, 2, {AnyPlace() / 100.f});
            case 14:
                // Players predict themselves, and a thing that is held is predicted with its holder.
                if (p_entity.Has<Players::Player>()) return;
                if (p_entity.Has<HoldableOwner>()) return p_entity.Remove<HoldableOwner>();
                // A holder gets at most one thing, and a thing that is already predicted doesn't
                // get a holder. If one of the conditions fails, the entity's own prediction is
                // toggled instead.
                if (const uint32_t holder = IdOf(AnyOther());
                    Below(2) && !p_entity.Has<Predicted>() && !Game().Find<Indices::HoldableOwner>(holder))
                    return p_entity.Add<HoldableOwner>({holder});
                return Toggle<Predicted>(p_entity, 2, {IdOf(AnyPlayer())});
            default:
                return p_entity.Replace<Position>({AnyPlace()});
        }
    }

    void ChangePlayer(GameEntity& p_player) {
        switch (Below(5)) {
            case 0:
                return Toggle<TeamRef>(p_player, 1 + Below(2), {Below(2)});
            case 1:
                return Toggle<FactionRef>(p_player, 1 + Below(2), {Below(2)});
            case 2:
                // The distance to the first player's id gives each player a name of its own,
                // beginning with user0. AnyUser picks only from user0 to user2, so some players
                // may have nothing that is private to them.
                return Toggle<Users::UserRef>(p_player, 2,
                                              {"user" + std::to_string(IdOf(p_player) - IdOf(*Players[0]))});
            case 3:
                // Each marker is taken with a chance of one in three, and if none is, the player
                // keeps the old choice. That choice isn't cleared when its marker goes.
                for (const GameEntity& marker : Game().GetGroup(AllOf<Markers::Marker>()))
                    if (Below(3) == 0) return Toggle<Markers::CurrentMarker>(p_player, 1, {IdOf(marker)});
                return;
            default:
                return ChangeAnybody(p_player);
        }
    }

    void ChangeWorld() {
        for (int i = 0; i < 12; ++i) ChangeAnybody(AnyOther());
        ChangePlayer(AnyPlayer());
        // Only an older entity may be the parent, so that there is no circle.
        if (GameEntity& child = AnyOther(), &parent = Below(4) ? AnyOther() : AnyPlayer(); IdOf(parent) < IdOf(child))
            Toggle<Parent>(child, 2, {IdOf(parent)});
        const WorldPointIdentified identified{IdOf(AnyOther()), Below(2)};
        // A point is identified by one entity at a time. Two of the same team would make
        // PlainFilters lift two entries for it.
        if (Game().Find<Indices::WorldPointIdentifiedPointId>(identified.PointId).empty())
            Toggle(AnyOther(), 4, identified);

        // A reference to the slot, so that the new entity takes the place of the destroyed one and
        // Others has no dangling pointer.
        GameEntity*& mortal = Others[Below(Others.size())];
        const uint32_t id = IdOf(*mortal);
        Game().Destroy(*mortal);
        mortal = &Game().CreateEntity();
        // In one of five cases the new entity takes over the id of the old one. Clients must then
        // not keep any component of the entity that had it before.
        if (Below(5) == 0) mortal->Replace<Id>({id});
        Equip(*mortal);
    }

    void NoteWhatMayBeSeen(uint32_t p_tick) {
        // Player 0 and all components: the relay gets the world unfiltered, as it has to serve
        // different players.
        Expected[{Relay, p_tick}] = StateOf(Game(), SyncComponents::OfGame().All, 0);
        for (size_t i = 0; i < Clients.size(); ++i) {
            State& seen = Expected[{Clients[i], p_tick}] =
                StateOf(Game(), SyncComponents::OfGame().Public, IdOf(*Players[i]));
            for (const uint32_t id : PlainFilters(Game(), *Players[i]).Ignored) seen.erase(id);
        }
    }

    void RunTickAndCompare() {
        Rig.RunTicks();
        // The state is noted before the comparison, because a node may apply this tick's snapshot
        // in the very same tick.
        if (Rig.Tick % 3 == 0) NoteWhatMayBeSeen(Rig.Tick);
        // The index after the last client stands for the relay.
        for (size_t i = 0; i <= Clients.size(); ++i) {
            Node* node = i < Clients.size() ? Clients[i] : Relay;
            if (!node->Game().Is<SnapshotApplied>()) continue;
            ++Compared;
            const uint32_t player = node == Relay ? 0 : IdOf(*Players[i]);
            // The client is read with all components, although only public ones were expected, so
            // that a private one that slipped through is found. A tick that was never noted gives
            // an empty state and fails too, unless the node is empty as well.
            ASSERT_EQ(StateOf(node->Game(), SyncComponents::OfGame().All, player),
                      (Expected[{node, node->AppliedTick()}]))
                << "client " << node->ClientId << " with the snapshot of tick " << node->AppliedTick();
        }
    }

    // The upper bound matters after the clock was set back: a client still at tick 5,599 isn't up
    // to date when the rig is at 3,700.
    bool HaveAll(uint32_t p_tick) const {
        return std::ranges::all_of(Clients, [&](const Node* p_client) {
            return p_client->AppliedTick() >= p_tick && p_client->AppliedTick() <= Rig.Tick;
        });
    }

    SnapshotRig Rig{GetParam()};
    // A fixed seed, so that each run makes the same changes.
    std::mt19937 Random{13};
    Node* Relay;
    std::vector<Node*> Clients;
    std::vector<GameEntity*> Players, Others;
    std::map<std::pair<const Node*, uint32_t>, State> Expected;
    int Compared = 0;
};

TEST_P(RandomWorld, ClientsHoldExactlyWhatTheyMaySee) {
    // High enough to be set back later: 600 ticks lead to 5,600, and 3,600 is left. The rest of
    // the test ends by 4,900 at the latest, so no tick occurs twice in Expected.
    Rig.Tick = 5000;
    for (int tick = 0; tick < 900; ++tick) {
        // These are 120 ticks, while the rig keeps snapshots for 90.
        const bool isBlackout = tick >= 200 && tick < 320;  // longer than any reference is kept
        Rig.Network = {.Loss = isBlackout ? 1 : 0.25, .Doubling = 0.1, .Holding = 0.5};
        if (tick == 600) Rig.Tick -= 2000;
        ChangeWorld();
        ASSERT_NO_FATAL_FAILURE(RunTickAndCompare());
    }
    Rig.Network = {};
    // The world doesn't change any more, so a snapshot from this tick on contains all changes.
    const uint32_t calm = Rig.Tick + 1;
    for (int tick = 0; tick < 1000 && !HaveAll(calm); ++tick) ASSERT_NO_FATAL_FAILURE(RunTickAndCompare());
    EXPECT_TRUE(HaveAll(calm));
    // Without this the test would also pass if hardly any snapshot was applied.
    EXPECT_GT(Compared, 300);
    for (const Engine::LogLine& line : Rig.Log.Lines()) EXPECT_NE(line.Level, Engine::ELogLevel::Error) << line.Text;
}
INSTANTIATE_TEST_SUITE_P(, RandomWorld, testing::Bool(),
                         [](const auto& p_info) { return p_info.param ? "WithThreads" : "OnOneThread"; });

}
}
