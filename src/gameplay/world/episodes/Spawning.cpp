// Puts players at the spawn point of their team: at the start of a match, after a knock-out, and when a player wants to
// go back to the base.
#include "data/world/Spawning.h"

#include <algorithm>

#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/math/Random.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "core/views/WorldTransformComputer.h"
#include "data/ai/Arena.h"
#include "data/avatars/Animation.h"
#include "data/body/Physics.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"
#include "data/combat/Damage.h"
#include "data/combat/Health.h"
#include "data/meta/Leveling.h"
#include "data/realm/Realms.h"
#include "data/world/EpisodesConfig.h"
#include "data/world/Factions.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/world/episodes/FreePlace.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Episodes::Spawning {

using namespace Combat::Damages;
using Factions::FactionRef;
using Networking::Snapshots::Authority;
using Players::Player;
using Spawning::Inputs::Respawn;
using Spawning::Inputs::TeleportToSpawn;

namespace {

Vector3 GetPositionAroundSpawnPoint(Contexts& p_server, Vector3 p_point) {
    constexpr int TRIES = 20;
    constexpr float SCATTER = 3, STEP = 2.5f;  // metres each way, and up or down
    const LayerMask walkable = p_server.config.Unique<Physics::LayersConfigComponent>().WalkableLayers;
    for (int i = 0; i < TRIES; ++i) {
        const Vector3 offset{Random::Float(-SCATTER, SCATTER), STEP, Random::Float(-SCATTER, SCATTER)};
        if (const auto hit = DrovPhysics(p_server).Raycast(p_point + offset, -UP, 2 * STEP, {walkable}))
            return hit->Point;
    }
    return p_point;
}

/// False when the player's team has no spawn point.
bool SendToSpawnPoint(Contexts& p_server, const GameEntity& p_player) {
    const GameEntity* team = Teams::TeamOf(p_server.game, p_player);
    if (!team || !team->Has<SpawnPointRef>()) return false;
    const GameEntity* point = p_server.game.Find<Indices::Id>(team->Get<SpawnPointRef>().Id);
    if (!point) return false;
    const auto [place, facing] = WorldTransformComputer::GetWorldTransform(point);
    const auto draw = [&](int) { return Transforms::Teleport{GetPositionAroundSpawnPoint(p_server, place), facing}; };
    CreateCommand<Transforms::Teleport>(p_server, DrawFreePlace(p_server, p_player, draw), p_player.Get<Id>().Value);
    return true;
}

/// Cancels a teleport that the player has started. The server's own teleports can't be interrupted.
void CancelOwnTeleport(GameEntity* p_player) {
    if (p_player && p_player->GetOrDefault<TeleportingToSpawn>().UserInitiated) p_player->Remove<TeleportingToSpawn>();
}

}

/// Chooses one of the ways to place the factions at random for each match.
struct SpawnPointsEnabler : DrovSystem {
    void Initialize() { m_enabled = Game().GetGroup(AllOf<SpawnPoint, FactionRef>()); }
    void Execute() {
        const GameEntity* realm = Game().UniqueEntity<Realms::CurrentRealm>();
        if (!realm || !realm->Is<Realms::GD::GameDesignDataLoaded>()) return;
        const auto* config = Config().TryUnique<EpisodesConfigComponent>();
        if (!config || EpisodeUtil::PhaseOf(Game()) == EPhase::None) return Disable();
        const GameEntity *a = Game().Find<Indices::Faction>(Arena::FACTION_A),
                         *b = Game().Find<Indices::Faction>(Arena::FACTION_B);
        if (!a || !b || (HasPoints(*a) && HasPoints(*b))) return;
        const SpawnPointSetup& setup = ListExtension::Random(config->SpawnPointsSetups);
        Enable(setup.SpawnPointsFactionA, *a);
        Enable(setup.SpawnPointsFactionB, *b);
    }

private:
    bool HasPoints(const GameEntity& p_faction) const {
        return !Game().Find<Indices::SpawnPointEnabled>(p_faction.Get<Id>().Value).empty();
    }
    void Enable(const std::vector<GD::GameDesignComponentRef>& p_points, const GameEntity& p_faction) {
        for (const auto& [id] : p_points) {
            GameEntity* point = Game().Find<Indices::GdId>(View(id));
            if (point && point->Is<SpawnPoint>())
                point->Replace<FactionRef>({p_faction.Get<Id>().Value});
            else
                JDebug::LogError("SpawnPoint not found or invalid for " + id.value_or(""));
        }
    }
    void Disable() {
        for (GameEntity& point : m_enabled) {
            point.Remove<FactionRef>();
            point.TryRemove<Factions::FactionNameRef>();
        }
    }

    GroupOf<In::Game> m_enabled;
};

/// Each team gets the spawn point of its faction with the fewest players. The larger teams choose first.
struct SpawnPointAttributor : DrovSystem {
    static constexpr auto Whom =
        AllOf<Teams::TeamPlayers, FactionRef, InExploration, Authority>().NoneOf<SpawnPointRef>();

    bool IsReady() { return Game().HasUnique<Episode>(); }
    void UpdateAll(GameEntities p_teams) {
        std::vector<GameEntity*> teams(p_teams.begin(), p_teams.end());
        ListUtil::Shuffle(teams);
        std::ranges::stable_sort(teams, std::greater(), [this](const GameEntity* p_team) { return SizeOf(*p_team); });
        for (GameEntity* team : teams) {
            std::vector<uint32_t> points;
            for (const GameEntity& point : Game().Find<Indices::SpawnPointEnabled>(team->Get<FactionRef>().FactionId))
                points.push_back(point.Get<Id>().Value);
            if (points.empty()) continue;
            ListUtil::Shuffle(points);
            team->Add<SpawnPointRef>(
                {std::ranges::min(points, {}, [this](uint32_t p_point) { return LoadOf(p_point); })});
        }
    }

private:
    size_t SizeOf(const GameEntity& p_team) const {
        return Game().Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value).size();
    }
    size_t LoadOf(uint32_t p_point) const {
        size_t players = 0;
        for (const GameEntity& team : Game().Find<Indices::SpawnPointRef>(p_point)) players += SizeOf(team);
        return players;
    }
};

/// A team gets another point when an update of the content, during a match, has removed its own.
struct SpawnPointRefRemover : DrovSystem {
    static constexpr auto Whom = AllOf<SpawnPointRef, Authority>();
    void Update(GameEntity& p_team) {
        if (!p_team.Is<InExploration>() || !Game().Find<Indices::Id>(p_team.Get<SpawnPointRef>().Id))
            p_team.Remove<SpawnPointRef>();
    }
};

/// The wait for a respawn grows with the time of the match and with the player's level.
struct RespawnTimeAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Player, KnockedOut>().NoneOf<RespawnTime>();

    void Update(GameEntity& p_player) {
        const auto& settings = Config().Unique<EpisodesConfigComponent>();
        const GameEntity* episode = Game().UniqueEntity<Episode>();
        const auto* timer = episode ? episode->TryGet<Times::Timer>() : nullptr;
        const float minutes = timer ? std::floor(TimeHelpers::GetElapsed(*timer, Role()).Minutes()) : 0;
        const auto* experience = p_player.TryGet<Leveling::PlayerExperience>();
        const float level = experience ? experience->Level : 1;
        const float seconds =
            settings.RespawnBaseDuration.Seconds() +
            (minutes * settings.GameTimeRespawnDurationRatio + 1) * (settings.LevelRespawnDurationRatio * level);
        p_player.Add<RespawnTime>({TimeHelpers::Now(Role()) + Times::Duration::FromSeconds(seconds).Ticks});
    }
};

struct RespawnTimeRemover : AComponentRemover<GameEntity, RespawnTime> {
    static constexpr auto Whom = AllOf<Player, RespawnTime>().NoneOf<KnockedOut>();
};

/// When the player has health again, the combat systems end the knock-out.
struct RespawnHandler : CommandHandler<Respawn, {.NeedCommandTarget = true}> {
    void Handle(const Respawn&, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        if (!player.Has<KnockedOut>() || !player.Has<RespawnTime>() || !player.Has<FactionRef>() ||
            !player.Has<Health>())
            return;
        if (TimeHelpers::Now(Role()) >= player.Get<RespawnTime>().Tick && SendToSpawnPoint(Role(), player))
            player.Replace<CurrentHealth>({player.Get<Health>().Value});
    }
};

/// A second press of the button cancels the teleport.
struct TeleportToSpawnHandler : CommandHandler<TeleportToSpawn, {.NeedCommandTarget = true}> {
    void Handle(const TeleportToSpawn&, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        if (player.Has<KnockedOut>() || !player.Is<Alive>() || player.Has<EpisodeGameOver>()) return;
        // A changed client asks before the match has taken its player there. That player would then stay in the village
        // with a weapon, or, as a new player, fight without being seen.
        if (player.Is<InHQ>() || player.Has<Players::InFTUe>()) return;
        if (player.Has<TeleportingToSpawn>()) return CancelOwnTeleport(&player);
        const Times::Duration wait = Config().Unique<Arena::ArenaConfigComponent>().TeleportDuration;
        player.Add<TeleportingToSpawn>({TimeHelpers::Now(Role()) + wait.Ticks, true});
    }
};

struct TeleportingToSpawnApplier : DrovSystem {
    static constexpr auto Whom = AllOf<Player, TeleportingToSpawn>();

    void Update(GameEntity& p_player) {
        // The comparison is not for equality, because the world's clock may jump over this tick.
        if (TimeHelpers::Now(Role()) < p_player.Get<TeleportingToSpawn>().Tick) return;
        p_player.Remove<TeleportingToSpawn>();
        SendToSpawnPoint(Role(), p_player);
    }
};

struct DamageTakenTeleportCanceller : DrovSystem {
    static constexpr auto Whom = AllOf<Damage>().NoneOf<Inactive>();
    void Cleanup(CommandsEntity& p_hit) { CancelOwnTeleport(Game().Find<Indices::Id>(p_hit.Get<Damage>().TargetId)); }
};

struct MotionTeleportCanceler : DrovSystem {
    static constexpr float STILL = 0.1f;
    static constexpr auto Whom = AllOf<TeleportingToSpawn, Animations::Motion>();

    void Update(GameEntity& p_player) {
        if (p_player.Get<Animations::Motion>().Value.Length() > STILL) CancelOwnTeleport(&p_player);
    }
};

}

SCHEDULED(Episodes::Spawning::SpawnPointsEnabler)
SCHEDULED(Episodes::Spawning::SpawnPointAttributor)
SCHEDULED(Episodes::Spawning::SpawnPointRefRemover)
SCHEDULED(Episodes::Spawning::RespawnTimeAdder)
SCHEDULED(Episodes::Spawning::RespawnTimeRemover)
SCHEDULED(Episodes::Spawning::RespawnHandler)
SCHEDULED(Episodes::Spawning::TeleportToSpawnHandler)
SCHEDULED(Episodes::Spawning::TeleportingToSpawnApplier)
SCHEDULED(Episodes::Spawning::DamageTakenTeleportCanceller)
SCHEDULED(Episodes::Spawning::MotionTeleportCanceler)
