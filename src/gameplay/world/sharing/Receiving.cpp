// Copies the changes of other servers into the World context. If this server has a change that it has not sent yet, its
// own change counts, not the received one. The same is true for players whom this server simulates.
#include "backend/api/Worlds.h"
#include "backend/calls/AWatcher.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "core/types/TypeTable.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/net/NetworkConfig.h"
#include "data/replication/Snapshots.h"
#include "data/world/Teams.h"
#include "data/world/Worlds.h"
#include "engine/Log.h"
#include "gameplay/common/WorldUtil.h"
#include "gameplay/world/sharing/Sharing.h"
#include "replication/json/SharedStateJson.h"

namespace Drovix::Worlds {

bool Sharing::IsAwaited(Contexts& p_server) {
    const bool isShared = !CLIOptions::SharedStateDisabled() && p_server.dBIO.HasUnique<Api::SharedStateClient>();
    return isShared && !p_server.State<Sharing>().HasFullState;
}

/// True for an entity that the servers of a world share. Each server keeps its other entities for itself.
static bool IsShared(const WorldEntity& p_entity) {
    return std::ranges::any_of(AllTypes().Of("World").SharedStateComps,
                               [&](ComponentNumber p_number) { return p_entity.Has(p_number); });
}

static void LogSkipped(const Guid& p_id, const std::exception& p_error) {
    JDebug::LogError("Skipped " + p_id.ToText() + " of the shared state: " + p_error.what());
}

struct SharedStateSyncRequiredUpdater : DrovSystem {
    void Execute() {
        if (!DBIO().HasUnique<Api::SharedStateClient>()) return;
        const double now = Engine::GameTime(), last = World().UniqueOrDefault<LastSharedStateSync>().Time;
        const Times::Duration interval = Config().Unique<Networking::NetworkConfigComponent>().SharedStateInterval;
        if (now <= last + interval.Ticks / Times::Duration::TICKS_PER_SECOND) return;
        World().ReplaceUnique<LastSharedStateSync>({now});
        World().Set<SharedStateSyncRequired>(true);
    }
    void Cleanup() { World().Set<SharedStateSyncRequired>(false); }
};

struct ModifiedBySharedStateRemover : DrovSystem {
    static constexpr auto Whom = AllOf<ModifiedBySharedState>();
    void Update(WorldEntity& p_entity) { p_entity.Set<ModifiedBySharedState>(false); }
};

/// Keeps received changes until the next sync tick. Only the first full state doesn't wait, because it contains the
/// world's clock: players who come in before it would see the server's clock jump.
struct SharedStateListener final : DB::AWatcher<Api::SharedStateUpdate, Api::SharedStateResponse> {
    void Execute() {
        AWatcher::Execute();
        if (!World().Is<SharedStateSyncRequired>() && !Sharing::IsAwaited(Role())) return;
        if (m_fullState) Load(*std::exchange(m_fullState, {}));
        for (const Api::SharedStateUpdate& update : std::exchange(m_updates, {})) Apply(update);
    }

private:
    Api::SharedStateRequest Request() const { return {DB().Unique<WorldInfos>().WorldInstance.value_or("")}; }

    bool IsReady() override { return DB::CanCall(DBIO(), Api::SharedState::Watch); }
    DB::Stream<Api::SharedStateUpdate> Watch() override { return {DBIO(), Api::SharedState::Watch, Request()}; }
    void DataReceived(const Api::SharedStateUpdate& p_update) override { m_updates.push_back(p_update); }
    void StateReceived(const Api::SharedStateResponse& p_state) override { m_fullState = p_state; }
    void OnFailed(const std::string& p_error) override {
        JDebug::LogWarning("Restart watch because of error: " + p_error);
    }

    AsyncOperation<Api::SharedStateResponse> Get() override {
        m_fullState.reset();
        m_updates.clear();
        auto& sharing = Role().State<Sharing>();
        sharing.NewerThanFullState = sharing.Uploading;
        return DB::Call(DBIO(), Api::SharedState::GetAll, Request());
    }

    void Load(const Api::SharedStateResponse& p_full) const {
        auto& sharing = Role().State<Sharing>();
        const std::set<Guid> newer = *std::exchange(sharing.NewerThanFullState, {});
        std::set<Guid> kept = newer;
        for (const auto& [key, value] : p_full.State) {
            const std::optional<Guid> id = IdOf(key);
            if (id && kept.insert(*id).second) Put(*id, value);
        }
        for (WorldEntity& entity : World().GetGroup(AllOf<WorldId>()))
            if (!kept.contains(entity.Get<WorldId>().Value) && IsShared(entity)) Delete(entity);
        SettleUnknownPlayers();
        sharing.HasFullState = true;
    }

    /// Decides about players from a backup whom the shared state doesn't have. They have left the world after the
    /// backup, or came when the backend was away.
    void SettleUnknownPlayers() const {
        for (GameEntity& player : Game().GetGroup(AllOf<Players::Player, WorldId>())) {
            if (World().Find<Indices::WorldId>(player.Get<WorldId>().Value)) continue;
            if (player.Is<InSharedState>())
                player.Set<Destroyed>(true);
            else
                MarkAsChanged<WorldComponentsModified>(player, EVERY_CHANGE);
        }
    }

    void Apply(const Api::SharedStateUpdate& p_update) const {
        for (const std::string& key : p_update.DeletedKeys) {
            const std::optional<Guid> id = IdOf(key);
            if (WorldEntity* entity = id ? World().Find<Indices::WorldId>(*id) : nullptr) Delete(*entity);
        }
        for (const auto& [key, value] : p_update.UpdatedKeys)
            if (const std::optional<Guid> id = IdOf(key)) Put(*id, value);
    }

    static std::optional<Guid> IdOf(const std::string& p_key) {
        const std::optional<Guid> id = Guid::Parse(p_key);
        if (!id) JDebug::LogError("Skipped a key of the shared state that is no GUID: " + p_key);
        return id;
    }

    void Put(const Guid& p_id, const std::string& p_json) const {
        if (Game().UniqueOrDefault<DestroyedLocally>().DestroyedEntitiesData.Contains({p_id})) return;
        WorldEntity* entity = World().Find<Indices::WorldId>(p_id);
        const bool isKnown = entity && IsKnown(*entity, p_json);
        GameEntity* player = entity ? Game().Find<Indices::WorldId>(p_id) : nullptr;
        // An entity that was made a moment ago, for a player from the backup, has no state yet that could count.
        if (player && player->Is<Networking::Snapshots::Authority>() && !entity->Is<ModifiedBySharedState>()) {
            player->Set<InSharedState>(true);
            if (!isKnown) PutLate(p_json, *entity, *player);
            return;
        }
        if (entity && entity->Has<ModifiedLocally>()) return;
        if (!entity) {
            entity = &World().CreateEntity();
            entity->Replace<WorldId>({p_id});
        }
        entity->Replace<SerializedWorldEntity>({p_json});
        entity->Set<ModifiedBySharedState>(true);
    }

    /// Handles late news of a player whom this server simulates: the server from which a player comes may send its last
    /// changes only after this one has taken over. Only the team counts then, unless it has changed here too. For all
    /// else, this server sends its own state again.
    static void PutLate(const std::string& p_json, WorldEntity& p_entity, GameEntity& p_player) {
        uint64_t accepted = CHANGE_OF<Teams::TeamNameRef>;
        if (const auto* own = p_player.TryGet<ChangedSinceArrival>()) accepted &= ~own->ChangedComponents;
        if (const auto* own = p_player.TryGet<WorldComponentsModified>()) accepted &= ~own->ChangedComponents;
        MarkAsChanged<WorldComponentsModified>(p_player, EVERY_CHANGE & ~accepted);
        const WorldMarkingDisabler unmarked;
        try {
            using Serialization::Json::WorldEntityFormatter;
            WorldEntityFormatter::Deserialize(p_json, p_entity, CHANGE_OF<WorldRevision>);
            const std::string before = WorldEntityFormatter::Serialize(p_entity);
            WorldEntityFormatter::Deserialize(p_json, p_entity, accepted);
            WorldUtil::ApplyTo(p_entity, p_player, accepted);
            // The backend's table of players needs a new team too, and writes what is marked.
            if (WorldEntityFormatter::Serialize(p_entity) != before)
                MarkAsChanged<WorldComponentsModified>(p_player, accepted);
        } catch (const std::exception& error) {
            LogSkipped(p_entity.Get<WorldId>().Value, error);
        }
    }

    /// True for what this server has sent itself, and for what it hears again.
    static bool IsKnown(WorldEntity& p_entity, const std::string& p_json) {
        if (const auto* sent = p_entity.TryGet<SentStates>()) {
            const auto found = std::ranges::find(sent->Data, p_json);
            if (found != sent->Data.end()) {
                p_entity.ReplaceIfDifferent<SentStates>({{found, sent->Data.end()}});
                return true;
            }
        }
        const auto* known = p_entity.TryGet<SerializedWorldEntity>();
        return known && known->Data == p_json;
    }

    /// Destroys the entity at once, without the flag `Destroyed`. Otherwise the deletion would be sent to the other
    /// servers again.
    void Delete(WorldEntity& p_entity) const {
        if (!p_entity.Has<ModifiedLocally>()) DestroyWithMirror(Role(), p_entity);
    }

    std::optional<Api::SharedStateResponse> m_fullState;
    std::vector<Api::SharedStateUpdate> m_updates;
};

struct WorldEntityPatcher : DrovSystem {
    static constexpr auto Whom = AllOf<ModifiedBySharedState>();
    void Update(WorldEntity& p_entity) {
        const WorldMarkingDisabler unmarked;
        const bool isNew = !IsShared(p_entity);
        try {
            Serialization::Json::WorldEntityFormatter::Deserialize(p_entity.Share<SerializedWorldEntity>()->Data,
                                                                   p_entity);
            GameEntity* player = Game().Find<Indices::WorldId>(p_entity.Get<WorldId>().Value);
            if (player && isNew) Settle(*player, p_entity);
            if (player) player->Set<InSharedState>(true);
        } catch (const std::exception& error) {
            LogSkipped(p_entity.Get<WorldId>().Value, error);
            // An index may refuse a second player of the same user when the entity is only half read. Destroying it
            // must not report another conflict.
            const IndexConflictScope quietly(EIndexConflicts::Log);
            if (isNew) World().Destroy(p_entity);
        }
    }

private:
    /// Chooses the newer state of a player from a backup. The backup may be some minutes old, and meanwhile the player
    /// may have been muted, or have found a team. But when the backend was away before the restart, the shared state is
    /// older, and gets what the backup has.
    static void Settle(GameEntity& p_restored, const WorldEntity& p_known) {
        if (RevisionOf(p_restored) > RevisionOf(p_known))
            MarkAsChanged<WorldComponentsModified>(p_restored, EVERY_CHANGE);
        else
            WorldUtil::ApplyTo(p_known, p_restored);
        // The backup may be older than the player's opening, which has ended with the server.
        if (!p_restored.Has<Cinematics::CinematicRef>()) p_restored.TryRemove<Players::InFTUe>();
        // The player gets the whole time again in which one can come back.
        p_restored.TryRemove<Players::PlayerDisconnected>();
    }
};

}

SCHEDULED(Worlds::SharedStateSyncRequiredUpdater)
SCHEDULED(Worlds::ModifiedBySharedStateRemover)
SCHEDULED(Worlds::SharedStateListener)
SCHEDULED(Worlds::WorldEntityPatcher)
