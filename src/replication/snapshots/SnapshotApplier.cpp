// The Game context of a client or relay follows the newest snapshot of its server.
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "core/threads/SafeExceptionHandler.h"
#include "data/net/ClientIds.h"
#include "data/net/Connections.h"
#include "data/net/NetworkConfig.h"
#include "net/inputs/InputService.h"
#include "net/inputs/NetworkPeerResolver.h"
#include "replication/SyncComponents.h"
#include "replication/authority/LocalPlayer.h"
#include "replication/authority/SyncComponentChecker.h"
#include "replication/snapshots/Interpolation.h"
#include "replication/snapshots/SnapshotProgress.h"

namespace Drovix::Networking::Snapshots {

using namespace Drovix::Serialization;

/// When a listener of one entity throws, the rest of the world must still be updated.
static void Guarded(auto&& p_step) {
    try {
        p_step();
    } catch (...) {
        SafeExceptionHandler::Add(std::current_exception());
    }
}

struct SnapshotApplier : DrovSystem {
    void Initialize() {
        m_syncComponents = IsRelay() ? m_sync.All : m_sync.Public;
        m_networkedEntitiesGroup = Game().GetGroup(AllOf<Networked>());
        if (IsClient()) m_listeners = MakeInterpolationUpdaters(Role());
    }

    void Execute() {
        uint32_t previousTick = Game().UniqueOrDefault<LastSnapshotAppliedTick>().Value;
        ReceivedSnapshots& received = Role().State<SnapshotProgress>().Received;
        const ReceivedSnapshots::Newest newest = received.TakeNewest(previousTick);
        if (newest.HasTickGoneBack) previousTick = 0;
        Game().Set<SnapshotApplied>(previousTick < newest.Tick);
        if (previousTick >= newest.Tick) return;

        Game().ReplaceUnique<LastSnapshotAppliedTick>({newest.Tick});
        ApplySnapshot(*newest.State, newest.Previous.get());
        const auto maxAge =
            static_cast<uint32_t>(Config().Unique<NetworkConfigComponent>().MaxSnapshotsAgeRetained.Ticks);
        if (previousTick > maxAge) received.RemoveOlderThan(previousTick - maxAge);
    }

private:
    void ApplySnapshot(const SerializableContext& p_snapshot, const SerializableContext* p_previous) {
        const SyncComponentChecker::Suspension unchecked;
        // A key may move from one entity to another, and the new owner may be updated first.
        const IndexConflictScope conflicts(EIndexConflicts::Log);
        for (const auto& listener : m_listeners) listener->SnapshotWillBeApplied();
        m_localPlayerId = LocalPlayerId(Game());
        if (!p_previous) ResetAll();

        std::span<const std::shared_ptr<const SerializableEntity>> previous;
        if (p_previous) previous = p_previous->Entities;
        auto former = previous.begin();
        for (const auto& entity : p_snapshot.Entities) {
            for (; former != previous.end() && (*former)->Id < entity->Id; ++former) DestroyEntity((*former)->Id);
            if (former != previous.end() && (*former)->Id == entity->Id)
                UpdateEntity(*entity, **former++);
            else
                CreateEntity(*entity);
        }
        for (; former != previous.end(); ++former) DestroyEntity((*former)->Id);
    }

    void ResetAll() {
        JDebug::Log("No last snap, reset all");
        std::vector<uint32_t> ids;
        for (const GameEntity& entity : m_networkedEntitiesGroup)
            if (const auto* id = entity.TryGet<Id>()) ids.push_back(id->Value);
        for (const uint32_t id : ids) {
            for (GameEntity& dependant : Game().Find<Indices::CascadeDestroyed>(id)) dependant.Set<Destroyed>(true);
            DestroyEntity(id);
        }
    }

    void DestroyEntity(uint32_t p_id) {
        if (GameEntity* entity = Game().Find<Indices::Id>(p_id)) Guarded([&] { Game().Destroy(*entity); });
    }

    GameEntity& CreateEntity(const SerializableEntity& p_sent) {
        GameEntity* entity = Game().Find<Indices::Id>(p_sent.Id);
        if (!entity) {
            entity = &Game().CreateEntity();
            entity->Replace<Id>({p_sent.Id});
            entity->Set<Networked>(true);
        }
        UpdateComponents(*entity, p_sent, nullptr);
        return *entity;
    }

    void UpdateEntity(const SerializableEntity& p_sent, const SerializableEntity& p_previous) {
        // All predicted entities go back to the server's values, even when those have not changed, because the replay
        // starts from them.
        const bool isPredicted = IsPredicted(p_sent) || IsPredicted(p_previous);
        if (!isPredicted && p_sent.ModificationTick <= p_previous.ModificationTick) return;
        if (GameEntity* entity = Game().Find<Indices::Id>(p_sent.Id))
            return UpdateComponents(*entity, p_sent, isPredicted ? nullptr : &p_previous);
        JDebug::LogError("Networked game entity has been destroyed by client with Id = " + std::to_string(p_sent.Id) +
                         " (" + CreateEntity(p_sent).ToText() + ")");
    }

    bool IsPredicted(const SerializableEntity& p_sent) const {
        const SerializableComponent* predicted = m_localPlayerId ? p_sent.Find(NUMBER<In::Game, Predicted>) : nullptr;
        return predicted && predicted->Value && predicted->Value.As<Predicted>().PlayerId == m_localPlayerId;
    }

    static uint32_t TickOf(const SerializableEntity& p_entity, ComponentNumber p_number) {
        const SerializableComponent* component = p_entity.Find(p_number);
        return component ? component->ModificationTick : p_entity.WholeTick;
    }

    /// Updates the components by ascending number. Without a previous state every component counts as changed.
    void UpdateComponents(GameEntity& p_entity, const SerializableEntity& p_sent,
                          const SerializableEntity* p_previous) {
        const auto update = [&](ComponentNumber p_number, const AnyComponent& p_value, uint32_t p_tick) {
            if (p_number == NUMBER<In::Game, Id> || (p_previous && TickOf(*p_previous, p_number) >= p_tick)) return;
            Guarded([&] { UpdateComponent(p_entity, p_number, p_value); });
        };
        // The entity came complete: components that it doesn't list must be removed.
        Engine::PooledVector<ComponentNumber> own;
        if (!p_previous || p_previous->WholeTick < p_sent.WholeTick) own = p_entity.Numbers();
        auto next = own.begin();
        for (const SerializableComponent& component : p_sent.Components) {
            for (; next != own.end() && *next <= component.Number; ++next)
                if (*next != component.Number) update(*next, {}, p_sent.WholeTick);
            update(component.Number, component.Value, component.ModificationTick);
        }
        for (; next != own.end(); ++next) update(*next, {}, p_sent.WholeTick);
    }

    void UpdateComponent(GameEntity& p_entity, ComponentNumber p_number, const AnyComponent& p_value) {
        if (!p_value) {
            if (m_syncComponents[p_number] && p_entity.Has(p_number)) p_entity.Remove(p_number);
            return;
        }
        ISnapshotComponentReplaceListener* listener = ListenerOf(p_number);
        const bool isEqual = p_entity.Has(p_number) && m_sync.Types[p_number]->Equal(p_entity.Get(p_number), p_value);
        if (isEqual && !(listener && listener->IsOnlyPassing(p_entity, p_value))) return;
        if (listener) listener->ComponentWillBeReplaced(p_entity, p_value);
        p_entity.Put(p_number, p_value);
    }

    ISnapshotComponentReplaceListener* ListenerOf(ComponentNumber p_number) const {
        for (const auto& listener : m_listeners)
            if (listener->ComponentIndex() == p_number) return listener.get();
        return nullptr;
    }

    const SyncComponents& m_sync = SyncComponents::OfGame();
    ComponentMarks m_syncComponents;  ///< the components that this role gets
    std::vector<std::unique_ptr<ISnapshotComponentReplaceListener>> m_listeners;
    GroupOf<In::Game> m_networkedEntitiesGroup;
    uint32_t m_localPlayerId = 0;
};

/// The next server may be at any tick, so its first snapshot must not be compared with the old ones.
struct LastSnapshotAppliedTickRemoverOnServerDisconnected : DrovSystem {
    void Initialize() { m_serverConnections = Network().GetGroup(AllOf<ClientTypeServer>().NoneOf<Destroyed>()); }
    void Execute() {
        if (!m_serverConnections.empty() || !Game().HasUnique<LastSnapshotAppliedTick>()) return;
        Game().Set<SnapshotApplied>(false);
        Game().DestroyUnique<LastSnapshotAppliedTick>();
        Role().State<SnapshotProgress>().HasLostServer = true;
    }

private:
    GroupOf<In::Network> m_serverConnections;
};

/// Reacts when the server sends no more snapshots. It may be out of reach, though the transport has not noticed that
/// yet: then the player's taps are kept. Or its ticks hang or fail, and it still answers on its connections: these
/// would never end, so the client leaves.
struct FrozenServerLeaver : DrovSystem {
    /// In ticks. Servers survive stalls of some seconds, and players should too.
    static constexpr uint32_t PATIENCE = 450;
    /// In ticks. A server sends five snapshots in this time.
    static constexpr uint32_t SILENCE = 15;
    static constexpr uint32_t REMINDER = 10;  ///< in ticks

    void Execute() {
        const bool isKnown = Game().HasUnique<LastSnapshotAppliedTick>();
        m_waited = isKnown && !Game().Is<SnapshotApplied>() ? m_waited + 1 : 0;
        // Before the first snapshot, the server doesn't know the player yet, and would ignore a purchase that ends now.
        Role().State<InputService>().SetServerSilent(!isKnown || m_waited >= SILENCE);
        // After a large snapshot, the server waits until it hears that it has arrived. That message may be lost.
        if (m_waited != 0 && m_waited % REMINDER == 0)
            Role().State<InputService>().Create<SnapshotReceived>({Game().Unique<LastSnapshotAppliedTick>().Value});
        const auto server =
            m_waited == PATIENCE ? Role().State<NetworkPeerResolver>().TryResolveClient(SERVER_ID) : nullptr;
        if (!server) return;
        JDebug::LogWarning("The server has sent no news of the world for 15 seconds. The client calls it again");
        server->Disconnect();
    }

private:
    uint32_t m_waited = 0;
};

}

SCHEDULED(Networking::Snapshots::SnapshotApplier)
SCHEDULED(Networking::Snapshots::LastSnapshotAppliedTickRemoverOnServerDisconnected)
SCHEDULED(Networking::Snapshots::FrozenServerLeaver)
