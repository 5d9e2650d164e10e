// Sends the changed entities of the World context to the other servers, complete, in one call for each sync tick.
#include "backend/api/Worlds.h"
#include "backend/calls/Call.h"
#include "core/components/Components.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"
#include "engine/Routine.h"
#include "gameplay/world/sharing/Sharing.h"
#include "replication/json/SharedStateJson.h"

namespace Drovix::Worlds {

// Gathers what this server has changed or destroyed, and uploads it in batches by category. In a
// sync tick, entities marked ModifiedLocally are first turned into JSON. The upload takes this
// JSON and removes the marks, so it must run after the serializer, or it would send an old state
// and lose the change. Deletions wait in DestroyedLocally in the Game context until a call with
// them has succeeded. A failed call puts the marks back for a later sync tick.
static EWorldEntityCategory CategoryOf(const WorldEntity& p_entity) {
    return p_entity.Has<Category>() ? p_entity.Get<Category>().Value : EWorldEntityCategory::Other;
}

static Set<DestroyedEntityData> DeletionsOf(GameContext& p_game) {
    return p_game.UniqueOrDefault<DestroyedLocally>().DestroyedEntitiesData;
}

struct CategoryUpdater : DrovSystem {
    static constexpr auto Whom = AnyOf<Players::Player, WorldClock>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(WorldEntity& p_entity) {
        using enum EWorldEntityCategory;
        p_entity.Replace<Category>({p_entity.Is<Players::Player>() ? Player : Clock});
    }
};

struct SerializedWorldEntityUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<ModifiedLocally>();
    bool IsReady() const { return World().Is<SharedStateSyncRequired>(); }
    void Update(WorldEntity& p_entity) {
        p_entity.Replace<SerializedWorldEntity>({Serialization::Json::WorldEntityFormatter::Serialize(p_entity)});
    }
};

/// Only one call runs at a time, so that an older state of an entity never arrives after a newer one.
struct SharedStateUpdater : DrovSystem {
    void Execute() {
        // These checks come before TakeChanges, because it removes the marks. While a call runs,
        // new marks simply stay for a later sync tick.
        if (!World().Is<SharedStateSyncRequired>() || m_routine.IsRunning()) return;
        if (!DB::CanCall(DBIO(), Api::SharedState::BatchUpdate)) return;
        Upload upload = TakeChanges();
        if (!upload.Request.Batches.empty()) m_routine.Start(Send(std::move(upload)));
    }

private:
    struct Upload {
        Api::SharedStateUpdateRequest Request;
        std::map<Guid, uint64_t> Changes;
        Set<DestroyedEntityData> Deletions;

        Api::SharedStateUpdate& BatchOf(EWorldEntityCategory p_category) {
            const auto number = static_cast<uint32_t>(p_category);
            const auto found = std::ranges::find(Request.Batches, number, &Api::SharedStateUpdate::Category);
            return found != Request.Batches.end() ? *found : Request.Batches.emplace_back(number);
        }
    };

    Upload TakeChanges() const {
        Upload upload{{DB().Unique<WorldInfos>().WorldInstance.value_or("")}, {}, DeletionsOf(Game())};
        const auto changed = AllOf<WorldId, SerializedWorldEntity, ModifiedLocally>().NoneOf<Destroyed>();
        for (WorldEntity& entity : World().GetGroup(changed)) {
            const Guid id = entity.Get<WorldId>().Value;
            upload.Changes[id] = entity.Get<ModifiedLocally>().ChangedComponents;
            const std::string& state = entity.Get<SerializedWorldEntity>().Data;
            upload.BatchOf(CategoryOf(entity)).UpdatedKeys[id.ToText()] = state;
            // Noted before the call, because the watch may report this state back, and IsKnown in
            // Receiving.cpp must recognize it.
            NoteSent(entity, state);
            entity.Remove<ModifiedLocally>();
        }
        // An id that also has an update here is not deleted, yet its deletion counts as uploaded
        // and is forgotten after success.
        for (const auto& [id, category, user] : upload.Deletions)
            if (!upload.Changes.contains(id)) upload.BatchOf(category).DeletedKeys.push_back(id.ToText());
        return upload;
    }

    // Keeps the sent states in order, but the same one in a row only once: after A and B, another
    // B adds nothing, while A gives A, B, A. IsKnown drops those older than the one it hears.
    static void NoteSent(WorldEntity& p_entity, const std::string& p_state) {
        std::vector<std::string> sent = p_entity.GetOrDefault<SentStates>().Data;
        if (sent.empty() || sent.back() != p_state) sent.push_back(p_state);
        p_entity.ReplaceIfDifferent<SentStates>({std::move(sent)});
    }

    Engine::Routine Send(Upload p_upload) {
        auto& sharing = Role().State<Sharing>();
        for (const auto& [id, components] : p_upload.Changes) sharing.Uploading.insert(id);
        for (const DestroyedEntityData& deletion : p_upload.Deletions) sharing.Uploading.insert(deletion.WorldId);
        // A full state requested before this upload may lack it, so Load must neither overwrite,
        // delete nor bring back these ids.
        if (sharing.NewerThanFullState)
            sharing.NewerThanFullState->insert(sharing.Uploading.begin(), sharing.Uploading.end());

        const auto call =
            DB::Call(DBIO(), Api::SharedState::BatchUpdate, p_upload.Request, "Failed to update shared state");
        co_await call;
        sharing.Uploading.clear();
        if (!call.HasFailed()) co_return ForgetDeletions(p_upload.Deletions);
        // Entities are looked up again, because some may have been destroyed during the call.
        // Deletions need no such step, since they were never taken out of DestroyedLocally.
        for (const auto& [id, components] : p_upload.Changes)
            if (WorldEntity* entity = World().Find<Indices::WorldId>(id))
                MarkAsChanged<ModifiedLocally>(*entity, components);
        // The routine still counts as running while it waits, so Execute starts no new call for a
        // second.
        co_await Engine::Seconds(1);
    }

    // Reads the set anew, since deletions may have been added during the call: if A and B were
    // uploaded and C came meanwhile, C stays.
    void ForgetDeletions(const Set<DestroyedEntityData>& p_uploaded) const {
        if (p_uploaded.empty()) return;
        Set<DestroyedEntityData> rest = DeletionsOf(Game());
        for (const DestroyedEntityData& deletion : p_uploaded) rest.Remove(deletion);
        if (rest.empty())
            Game().DestroyUnique<DestroyedLocally>();
        else
            Game().ReplaceUnique<DestroyedLocally>({std::move(rest)});
    }

    Engine::RunningRoutine m_routine;
};

struct DestroyedWorldEntityHandler : DrovSystem {
    void Initialize() { m_destroyed = World().GetGroup(AllOf<WorldId, Destroyed>()); }
    // Must run before the Cleanup of WorldEntityDestroyer, which destroys these entities and with
    // them the ids needed here.
    void Cleanup() {
        // Without a backend nobody would ever take the deletions, and the backup would grow for years.
        if (m_destroyed.empty() || !DBIO().HasUnique<Api::SharedStateClient>()) return;
        Set<DestroyedEntityData> deletions = DeletionsOf(Game());
        for (const WorldEntity& entity : m_destroyed) {
            // After a restart, PlayerDBRemover uses the user to delete the player's row.
            const auto* user = entity.Is<Players::Player>() ? entity.TryGet<Users::UserRef>() : nullptr;
            deletions.Add({entity.Get<WorldId>().Value, CategoryOf(entity), user ? user->UserID : Text()});
        }
        Game().ReplaceUnique<DestroyedLocally>({std::move(deletions)});
    }

private:
    GroupOf<In::World> m_destroyed;
};

}

SCHEDULED(Worlds::CategoryUpdater)
SCHEDULED(Worlds::SerializedWorldEntityUpdater)
SCHEDULED(Worlds::SharedStateUpdater)
SCHEDULED(Worlds::DestroyedWorldEntityHandler)
