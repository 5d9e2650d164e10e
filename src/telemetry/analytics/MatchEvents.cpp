// The events that a server reports about a match: its start and end, places, loot, levels and fights.
#include <map>

#include "core/base/CLIOptions.h"
#include "core/components/TransformComponents.h"
#include "core/views/WorldTransformComputer.h"
#include "data/ai/AIState.h"
#include "data/ai/Arena.h"
#include "data/audio/Voice.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Blocking.h"
#include "data/combat/Damage.h"
#include "data/combat/Health.h"
#include "data/combat/Revive.h"
#include "data/meta/CardInputs.h"
#include "data/meta/Leveling.h"
#include "data/meta/Loots.h"
#include "data/realm/GameDesign.h"
#include "data/realm/Markers.h"
#include "data/realm/PointOfInterest.h"
#include "data/realm/Realms.h"
#include "data/replication/Snapshots.h"
#include "data/world/Episodes.h"
#include "data/world/EpisodesConfig.h"
#include "data/world/Factions.h"
#include "data/world/Spawning.h"
#include "telemetry/analytics/Creators.h"

namespace Drovix::Analytics::Events {

using namespace Combat::Damages;
using namespace Episodes;
using namespace PointOfInterest;
using Factions::FactionNameRef;
using Leveling::PlayerExperience;
using Networking::Snapshots::Authority;
using WorldTransformComputer::GetWorldPosition;

namespace {

// The default means outside any point of interest. InPOI with empty texts means inside one whose
// name and quality can't be told.
struct Place {
    bool InPOI = false;
    std::string Name{}, Quality{};
};

Place Describe(const GameEntity* p_poi) {
    if (!p_poi || !p_poi->Has<PoI>() || !p_poi->Has<PoIQuality>()) return {true};
    return {true, Translate(p_poi->Get<PoI>().Name), TextOf(p_poi->Get<PoIQuality>().Value)};
}

/// TRef is the component with which the entity names its point of interest.
template <class TRef = InPoIRange>
Place PlaceOf(GameContext& p_game, const GameEntity& p_entity) {
    // The reference alone decides InPOI: when its id no longer finds an entity, the result is
    // still inside, with empty texts.
    return p_entity.Has<TRef>() ? Describe(p_game.Find<Indices::Id>(p_entity.Get<TRef>().PoIId)) : Place();
}

template <class TEvent>
void ReportVisit(Contexts& p_server, const GameEntity& p_player, const GameEntity& p_poi, float p_time) {
    if (!p_poi.Has<PoI>() || !p_poi.Has<PoIQuality>() || !p_poi.Has<GD::GdId>()) return;
    // The index finds robot spawners by the GdId of the point of interest, and one of them is
    // enough for "Robots Spawner".
    const bool hasRobots = !p_server.game.Find<Indices::PoIRobotSpawner>(View(p_poi.Get<GD::GdId>().Value)).empty();
    const Place place = Describe(&p_poi);
    ReportOf<TEvent>(p_server, &p_player,
                     {place.Name, hasRobots ? "Robots Spawner" : "No Robots", place.Quality, p_time});
}

}

/// A user is listed some time before its player stands in the realm.
struct AdventureSessionStartedEventCreator : Creator<> {
    /// After a restart of the server, the match goes on with the players who have begun it.
    void Initialize() { m_users = Game().UniqueOrDefault<EpisodeUserList>().UserIds; }

    // Compares the list of users with the last one seen, puts new users on m_awaited, and asks
    // Tells about each of those on every run until it has sent the event or the time is up.
    void Execute() {
        const auto* list = Game().TryUnique<EpisodeUserList>();
        // Forgetting the users makes them new again when the next list appears, even if it names
        // the same ones.
        if (!list) m_users.clear();
        if (list && list->UserIds != m_users) Relist(list->UserIds);
        // The film before the match takes nearly as long as the limit, and a device may need time to load it.
        for (auto& [user, since] : m_awaited)
            if (const GameEntity* player = Game().Find<Indices::PlayerByUser>(user);
                player && player->Has<Cinematics::CinematicRef>())
                since = Game().Unique<Times::Tick>().Current;
        // Tells sends the event itself, and its true takes the user off the list, so that the
        // event isn't repeated. The limit is checked first: after more than 10 seconds the user
        // goes without an event. The loop above moves the start along during a film, so the
        // seconds count from the end of the film.
        std::erase_if(m_awaited,
                      [this](const auto& p_one) { return SecondsSince(p_one.second) > TIMEOUT || Tells(p_one.first); });
    }

private:
    static constexpr float TIMEOUT = 10;

    void Relist(const std::vector<Text>& p_users) {
        // The factions are collected anew for the whole list, though only users who weren't in the
        // old list are awaited.
        m_factions.clear();
        for (const Text& user : p_users) {
            const WorldEntity* player = World().Find<Indices::WorldPlayerByUser>(View(user));
            if (player && player->Has<FactionNameRef>())
                m_factions.push_back(player->Get<FactionNameRef>().FactionName);
            // m_users must still hold the old list here, so it is replaced only after the loop.
            if (std::ranges::count(m_users, user) == 0)
                m_awaited[user.value_or("")] = Game().Unique<Times::Tick>().Current;
        }
        m_users = p_users;
    }

    // False means not ready yet, and Execute asks again on its next run. The player must have its
    // team and faction, and stand in the realm but outside the HQ.
    bool Tells(const std::string& p_userId) const {
        const GameEntity* player = Game().Find<Indices::PlayerByUser>(p_userId);
        if (!player || !player->Has<Authority>() || !player->Has<Teams::TeamRef>() || !player->Has<FactionNameRef>())
            return false;
        if (!player->Is<Realms::InRealm>() || player->Is<InHQ>()) return false;
        // m_factions dates from the last change of the list, and the player's own entry counts
        // among the allies. With six known factions of which two match, the event gets 2 allies, 4
        // others and a share of 0.33. With none known the share is 0.
        const auto known = static_cast<int32_t>(m_factions.size());
        const auto allies =
            static_cast<int32_t>(std::ranges::count(m_factions, player->Get<FactionNameRef>().FactionName));
        const auto* line = player->TryGet<LastWaitingLine>();
        Tell<AdventureSessionStartedEvent>(
            player, {allies, known - allies, known > 0 ? static_cast<float>(allies) / known : 0,
                     TeamOf(*player) ? static_cast<int32_t>(TeamOf(*player)->PlayersData.size()) : 1,
                     line ? SecondsSince(line->StartTick) : 0});
        return true;
    }

    // m_factions has one entry for each listed user whose faction was known. Its duplicates are
    // what Tells counts.
    std::vector<Text> m_users, m_factions;
    std::map<std::string, uint32_t> m_awaited;  // since which tick
};

struct AdventureEndExplorationEventCreator : OnAdded<Player, EpisodeResults> {
    void Update(GameEntity& p_player) {
        if (!p_player.Has<Authority>() || !TeamOf(p_player)) return;
        const EpisodeResults& results = p_player.Get<EpisodeResults>();
        // TimeInSession gives nothing when no exploration is running, so results that come after
        // it are reported with the full length of the phase.
        Tell<AdventureSessionEndedEvent>(
            &p_player, {static_cast<int32_t>(TeamOf(p_player)->PlayersData.size()),
                        results.Victory ? "victory" : "defeat", results.TotalPoints, results.LevelReached,
                        static_cast<int32_t>(TimeInSession().value_or(FullLength())), !p_player.Is<Alive>()});
    }

private:
    float FullLength() const {
        // The first exploration phase in the configuration counts. Without one the length is 0.
        for (const PhaseConfig& phase : Config().Unique<EpisodesConfigComponent>().PhaseConfigs)
            if (phase.Phase == EPhase::Exploration) return phase.Duration.Seconds();
        return 0;
    }
};

struct AdventureEnteredHQEventCreator : OnAdded<> {
    // OnAdded can only list required components, so its list stays empty and this Whom hides it,
    // to exclude some components too. The trigger is still inherited.
    static constexpr auto Whom = AllOf<Player, UserRef, InHQ>().NoneOf<InExploration, Players::InFTUe>();
    void Update(GameEntity& p_player) {
        if (CLIOptions::ServerType() != EServerType::Exploration) Tell<AdventureEnteredHQEvent>(&p_player);
    }
};

struct AdventureEnterPOIEventCreator : OnAdded<Player, InPoIRange> {
    void Update(GameEntity& p_player) {
        const GameEntity* poi = WithId(p_player.Get<InPoIRange>().PoIId);
        if (poi && TimeInSession() && p_player.Has<Authority>())
            ReportVisit<AdventureEnterPOIEvent>(Role(), p_player, *poi, *TimeInSession());
    }
};

/// This must run just before the system that removes InPoIRange. Otherwise it would miss players who teleport away.
struct AdventureLeavePOIEventCreator : Creator<> {
    static constexpr auto Whom = AllOf<Player, UserRef, InPoIRange>();
    void Update(GameEntity& p_player) {
        const GameEntity* poi = WithId(p_player.Get<InPoIRange>().PoIId);
        if (!poi || !poi->Has<PoI>()) return;
        // Only the distance on the ground counts, so height alone doesn't take a player out of a
        // place. With a trigger distance of 30, offsets of 18 and 24 give exactly 30, which is
        // still inside; 20 and 24 give 31.2, and the player has left.
        const Vector3 way = GetWorldPosition(&p_player) - GetWorldPosition(poi);
        if (Vector2{way.X, way.Z}.Length() > poi->Get<PoI>().TriggerDistance && TimeInSession())
            ReportVisit<AdventureLeavePOIEvent>(Role(), p_player, *poi, *TimeInSession());
    }
};

struct AdventureLifeRegenEventCreator : OnAdded<Player, RegeneratingHealth> {
    void Update(GameEntity& p_player) {
        // The event holds the percentage of health left when regeneration starts: 45 of 180 gives
        // 25.
        if (p_player.Has<Health>() && p_player.Has<CurrentHealth>())
            Tell<AdventureLifeRegenEvent>(&p_player,
                                          {p_player.Get<CurrentHealth>().Value * 100 / p_player.Get<Health>().Value});
    }
};

struct AdventureLootPickupEventCreator : OnCommand<Loots::Inputs::PickLoot> {
    void Handle(const Loots::Inputs::PickLoot& p_pick, const Command& p_command) override {
        const auto* loot = PartOf<Loots::Loot>(p_pick.LootId);
        // The tier comes from the loot itself, so a pick whose loot is gone isn't reported.
        if (!loot) return;
        const auto* range = p_command.Target().TryGet<InPoIRange>();
        const PoI* poi = range ? PartOf<PoI>(range->PoIId) : nullptr;
        Tell<AdventureLootPickupEvent>(&p_command.Target(),
                                       {TextOf(loot->Tier), range != nullptr, poi ? Translate(poi->Name) : ""});
    }
};

struct AdventureContainerOpenEventCreator : OnAdded<Loots::LootContainer, Loots::LootContainerRarity, Loots::DropLoot> {
    void Update(GameEntity& p_container) {
        const auto [playerId, wasEnemy] = p_container.Get<Loots::DropLoot>();
        const GameEntity* opener = WithId(playerId);
        // Containers that were enemies are left out here; CombatRobotDestructionEventCreator
        // reports loot containers that lose their health. The place below is that of the opener,
        // not of the container.
        if (wasEnemy || !opener || !opener->Is<Player>() || !TimeInSession()) return;
        const Place place = PlaceOf(Game(), *opener);
        Tell<AdventureContainerOpenEvent>(opener, {TextOf(p_container.Get<Loots::LootContainerRarity>().Value),
                                                   place.Name, *TimeInSession(), place.Quality});
    }
};

struct AdventureMidsessionGainLevelEventCreator : OnAdded<Player, Leveling::LevelUp> {
    void Update(GameEntity& p_player) {
        if (p_player.Has<Authority>() && p_player.Has<PlayerExperience>() && TimeInSession())
            Tell<AdventureMidsessionGainLevelEvent>(&p_player,
                                                    {p_player.Get<PlayerExperience>().Level, *TimeInSession()});
    }
};

// Sent when a card is chosen, while AdventureMidsessionGainLevelEventCreator reports the level-up
// itself. The level is the one the player has at this moment, and the content of the command isn't
// used.
struct AdventureMidsessionTakeLevelEventCreator : OnCommand<Cards::Inputs::SelectCard> {
    void Handle(const Cards::Inputs::SelectCard&, const Command& p_command) override {
        const auto* experience = p_command.Target().TryGet<PlayerExperience>();
        if (experience && TimeInSession())
            Tell<AdventureMidsessionTakeLevelEvent>(&p_command.Target(), {experience->Level, *TimeInSession()});
    }
};

/// This system runs after the request was carried out, because a client asks until that has happened. The player then
/// has health again, and gets up in the next tick.
struct AdventureRespawnEventCreator : OnCommand<Spawning::Inputs::Respawn, true, true> {
    void Handle(const Spawning::Inputs::Respawn&, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        // Both must hold: without health the request is still open, and without KnockedOut the
        // player is already up.
        if (player.Has<KnockedOut>() && player.GetOrDefault<CurrentHealth>().Value > 0)
            Tell<AdventureRespawnEvent>(&player);
    }
};

// Commands that are already destroyed count here too, as for the respawn. Nothing else is checked,
// not even whether an exploration is running.
struct AdventureTeleportToBaseEventEventCreator : OnCommand<Spawning::Inputs::TeleportToSpawn, true, true> {
    void Handle(const Spawning::Inputs::TeleportToSpawn&, const Command& p_command) override {
        Tell<AdventureTeleportToBaseEvent>(&p_command.Target());
    }
};

// The event is about the attacker of the last hit. A core that is destroyed without
// LastDamageReceived isn't reported.
struct CombatDestroyCoreEventCreator : OnAdded<Arena::Core, Destroyed, LastDamageReceived> {
    void Update(GameEntity& p_core) {
        Tell<CombatDestroyCoreEvent>(WithId(p_core.Get<LastDamageReceived>().AttackerId));
    }
};

struct CombatDestroyTurretsEventCreator : OnAdded<Arena::Turret, Destroyed, LastDamageReceived> {
    void Update(GameEntity& p_turret) {
        constexpr const char* LANES[] = {"Bot", "Mid", "Top"};
        const size_t lane = p_turret.Get<Arena::Turret>().LaneIndex;
        // Index 0 is Bot, 1 is Mid and 2 is Top. From 3 on the lane is empty, so the array isn't
        // read past its end.
        Tell<CombatDestroyTurretsEvent>(WithId(p_turret.Get<LastDamageReceived>().AttackerId),
                                        {lane < std::size(LANES) ? LANES[lane] : ""});
    }
};

/// This system runs just before the damage is done.
struct CombatKnockedOutEventCreator : OnCommand<Damage, false> {
    void Handle(const Damage& p_damage, const Command& p_command) override {
        const GameEntity* target = WithId(p_damage.TargetId);
        // Further hits on a player who is already down are no new knock-outs.
        if (!target || !target->Is<Player>() || !target->Has<CurrentHealth>() || target->Has<KnockedOut>()) return;
        const float blocked = p_command.Entity.GetOrDefault<Combat::Weapon::BlockedDamage>().Value;
        // A hit that is blocked in full, or is smaller than the health left, isn't reported. With
        // no block and 30 health, 25 damage is left out, but 30 counts.
        if (p_damage.Value <= blocked || target->Get<CurrentHealth>().Value > p_damage.Value) return;
        if (!TimeInSession()) return;
        const Place place = PlaceOf(Game(), *target);
        Tell<CombatKnockedOutEvent>(target, {GetSource(WithId(p_damage.AttackerId)), *TimeInSession(), false,
                                             place.InPOI, place.Name, place.Quality});
    }

private:
    static const char* GetSource(const GameEntity* p_attacker) {
        // Bots are asked for first, because a bot that is also a Player would otherwise count as
        // PvP. No attacker gives PvE.
        if (p_attacker && p_attacker->Is<AI::PlayerBot>()) return "Bot";
        return p_attacker && p_attacker->Is<Player>() ? "PvP" : "PvE";
    }
};

struct CombatReviveEventsCreator : Creator<> {
    static constexpr auto Whom = AllOf<Combat::Revive::ReviveTimer, Times::TimerFinished>();
    void Update(GameEntity& p_revive) {
        using Teams::TeamRef;
        const auto [reviverId, targetId] = p_revive.Get<Combat::Revive::ReviveTimer>();
        const GameEntity *reviver = WithId(reviverId), *revived = WithId(targetId);
        const auto counts = [](const GameEntity* p_one) {
            return p_one && p_one->Has<TeamRef>() && p_one->Has<UserRef>();
        };
        // This must run while the revived player still has KnockedOut, or both events are lost.
        // The teams are required because they are compared below.
        if (!counts(reviver) || !counts(revived) || !revived->Has<KnockedOut>() || !TimeInSession()) return;
        const bool areTeamMembers = reviver->Get<TeamRef>().TeamId == revived->Get<TeamRef>().TeamId;
        // One revive gives two events, one about each player. The cast loses nothing, because the
        // time is already in whole seconds.
        Tell<CombatRevivedEvent>(revived, {areTeamMembers, static_cast<int32_t>(*TimeInSession())});
        Tell<CombatReviveEvent>(reviver, {areTeamMembers, *TimeInSession()});
    }
};

/// This system runs once between the last hit and the knock-out.
struct CombatRobotDestructionEventCreator : Creator<> {
    // Only loot containers with health match, so ordinary ones without it are left out. Once the
    // robot has KnockedOut it no longer matches, and isn't reported again.
    static constexpr auto Whom =
        AllOf<Loots::LootContainer, CurrentHealth, Alive, LastDamageReceived>().NoneOf<KnockedOut>();
    void Update(GameEntity& p_robot) {
        if (p_robot.Get<CurrentHealth>().Value > 0 || !TimeInSession()) return;
        // A robot names its place with PoIRef, not with the InPoIRange that players have.
        const Place place = PlaceOf<PoIRef>(Game(), p_robot);
        Tell<CombatRobotDestructionEvent>(
            WithId(p_robot.Get<LastDamageReceived>().AttackerId),
            {p_robot.GetOrDefault<PoIRobot>().RobotLevel, *TimeInSession(), place.InPOI, place.Name, place.Quality});
    }
};

struct UIPingEventCreator : OnAdded<Markers::Marker> {
    void Initialize() { m_pois = Game().GetGroup(AllOf<PoI, PoIQuality, Transforms::Position>()); }
    void Update(GameEntity& p_marker) {
        const GameEntity* pinger = WithId(p_marker.Get<Markers::Marker>().CreatorId);
        if (!pinger || !p_marker.Has<Transforms::Position>() || !TimeInSession()) return;
        const Vector3 pinged = p_marker.Get<Transforms::Position>().Value;
        const Place place = PlaceAt(pinged);
        Tell<UIPingEvent>(pinger, {place.InPOI, place.Name, place.Quality, *TimeInSession(), false,
                                   Distance(GetWorldPosition(pinger), pinged)});
    }

private:
    // The first place in the group that contains the point wins. Height counts here, and the edge
    // is outside: with a trigger distance of 30, a ping 29 away is inside and one 30 away isn't.
    Place PlaceAt(Vector3 p_point) const {
        for (const GameEntity& poi : m_pois) {
            if (Distance(poi.Get<Transforms::Position>().Value, p_point) >= poi.Get<PoI>().TriggerDistance) continue;
            const Place place = Describe(&poi);
            return place.Name.empty() ? Place() : place;
        }
        return {};
    }

    GroupOf<In::Game> m_pois;
};

/// Reports the message when the speaker releases the button.
struct UIWalkieTalkieInOutEventCreator : OnCommand<Audio::Voice::WalkieTalkie::SetWalkieTalkieTransmission> {
    void OnInitialize() override {
        // Muted players are kept out of the group, so they get no event about a message.
        m_listeners = Game().GetGroup(AllOf<Player, Factions::FactionRef, InExploration>()
                                          .NoneOf<Audio::Voice::WalkieTalkie::WalkieTalkieMuted>());
    }

    void Handle(const Audio::Voice::WalkieTalkie::SetWalkieTalkieTransmission& p_set,
                const Command& p_command) override {
        using Factions::FactionRef;
        const GameEntity& speaker = p_command.Target();
        const auto* message = speaker.TryGet<Audio::Voice::WalkieTalkie::TransmittingWalkieTalkie>();
        // A true value is the press of the button, and only the release is reported.
        // TransmittingWalkieTalkie must still be there at that time, because its start tick gives
        // the duration.
        if (p_set.Value || !message || !speaker.Has<Authority>() || !TimeInSession()) return;
        if (!speaker.Has<UserRef>() || !speaker.Has<FactionRef>() || !speaker.Has<Players::PlayerName>()) return;
        const float duration = SecondsSince(message->StartTick);
        Tell<UIWalkieTalkieOutEvent>(&speaker, {duration, *TimeInSession()});
        for (const GameEntity& listener : m_listeners) {
            // The speaker can be in the group too. When it holds five players of one faction, the
            // speaker among them, a message gives one Out event and four In events.
            if (&listener == &speaker || listener.Get<FactionRef>().FactionId != speaker.Get<FactionRef>().FactionId)
                continue;
            Tell<UIWalkieTalkieInEvent>(
                &listener,
                {speaker.Get<UserRef>().UserID, speaker.Get<Players::PlayerName>().Value, duration, *TimeInSession()});
        }
    }

private:
    GroupOf<In::Game> m_listeners;
};

}

// Each creator above has its own line here, and a new one needs one too.
SCHEDULED(Analytics::Events::AdventureSessionStartedEventCreator)
SCHEDULED(Analytics::Events::AdventureEndExplorationEventCreator)
SCHEDULED(Analytics::Events::AdventureEnteredHQEventCreator)
SCHEDULED(Analytics::Events::AdventureEnterPOIEventCreator)
SCHEDULED(Analytics::Events::AdventureLeavePOIEventCreator)
SCHEDULED(Analytics::Events::AdventureLifeRegenEventCreator)
SCHEDULED(Analytics::Events::AdventureLootPickupEventCreator)
SCHEDULED(Analytics::Events::AdventureContainerOpenEventCreator)
SCHEDULED(Analytics::Events::AdventureMidsessionGainLevelEventCreator)
SCHEDULED(Analytics::Events::AdventureMidsessionTakeLevelEventCreator)
SCHEDULED(Analytics::Events::AdventureRespawnEventCreator)
SCHEDULED(Analytics::Events::AdventureTeleportToBaseEventEventCreator)
SCHEDULED(Analytics::Events::CombatDestroyCoreEventCreator)
SCHEDULED(Analytics::Events::CombatDestroyTurretsEventCreator)
SCHEDULED(Analytics::Events::CombatKnockedOutEventCreator)
SCHEDULED(Analytics::Events::CombatReviveEventsCreator)
SCHEDULED(Analytics::Events::CombatRobotDestructionEventCreator)
SCHEDULED(Analytics::Events::UIPingEventCreator)
SCHEDULED(Analytics::Events::UIWalkieTalkieInOutEventCreator)
