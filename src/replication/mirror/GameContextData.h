#pragma once
#include <algorithm>
#include <deque>
#include <functional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "data/replication/SnapshotMessage.h"
#include "data/replication/Snapshots.h"
#include "ecs/ContextListener.h"
#include "ecs/ContextOf.h"
#include "replication/mirror/PlaceSet.h"
#include "replication/snapshots/ForWatchers.h"

namespace Drovix::Serialization {

/// The value of a component for clients that don't predict its entity.
struct WatchedComponent {
    std::string Encoded;            ///< empty when these clients get nothing
    uint32_t ModificationTick = 0;  ///< of these bytes
};

struct MirroredComponent : SerializableComponent {
    // In the mirror of the snapshots:
    std::string Encoded;                            ///< data key and body; empty until it was encoded
    std::unique_ptr<WatchedComponent> ForWatchers;  ///< null when they get the same
    uint32_t TickForWatchers() const { return ForWatchers ? ForWatchers->ModificationTick : ModificationTick; }
};

struct MirroredEntity {
    uint32_t Id = 0;
    uint32_t ModificationTick = 0;
    bool IsAlive = false;
    // In the mirror of the snapshots:
    uint32_t TickForWatchers = 0;  ///< when something changed that they get
    uint32_t PredictedBy = 0;      ///< the player whose client predicts the entity; 0: none
    uint32_t PredictorTick = 0;    ///< the tick since which it does
    EWatchedPlace WatchedPlace = EWatchedPlace::Usual;

    Engine::PooledVector<MirroredComponent> Components;  ///< ascending by number; a removed one stays, without a value
    /// In the mirror of the snapshots: the `TickForWatchers` of each component. They stand together because each client
    /// looks for the few new ones among all components of all entities that it sees.
    Engine::PooledVector<uint32_t> TicksForWatchers;

    bool Has(ComponentNumber p_number) const {
        const auto found = std::ranges::lower_bound(Components, p_number, {}, &MirroredComponent::Number);
        return found != Components.end() && found->Number == p_number && found->Value;
    }
};

/// A mirror of some components of the Game context, with the tick at which each last changed. It shares their
/// instances with the living entities, and an update costs only what the DirtyMarker has marked since the last one.
/// The main thread changes it, and only while no worker reads it.
class AGameContextData : AContextListener {
public:
    /// The change that the last update or rebuild made to one entity. Valid until the Game context changes.
    struct Change {
        Place Where;
        const GameEntity* Living;   ///< null: it was dropped
        bool HasOnlyMoved = false;  ///< only position and rotation are new, as in most changes
    };

    uint32_t Tick() const { return m_tick; }
    /// The tick that the mirror would get from an update now.
    uint32_t TickOfGame() const;

    /// All entities by their places, also dropped ones.
    std::span<const MirroredEntity> Entities() const { return m_entities; }
    size_t Count() const { return m_living; }
    /// NO_PLACE for an id that is not in the mirror.
    Place PlaceOf(uint32_t p_id) const;
    std::span<const Change> Changes() const { return m_changes; }
    /// Copies the living entities, ascending by id.
    SerializableContext ToContext() const;

    void UpdateSerializableData();
    /// Builds the mirror again from nothing. All places change.
    void RecreateFullData();
    /// A dropped entity keeps its place until this call, so that older sets of places stay correct.
    void ReusePlacesDroppedBefore(uint32_t p_tick);

protected:
    struct Selection {
        const Networking::Snapshots::ComponentMarks& Tracked;
        ComponentNumber Mark;  ///< of the component that holds the marks
        Networking::Snapshots::ComponentMarks& (*GetChangedComponents)(const GameEntity& p_entity);
        ComponentNumber Excluding = NO_NUMBER;  ///< entities with this component are left out
        /// Gives a value that is kept instead of a component. When the function is empty, the component itself is kept.
        std::function<AnyComponent(const GameEntity& p_entity, ComponentNumber p_number)> ValueOf = {};
    };
    AGameContextData(GameContext& p_game, const Selection& p_selection);

    std::vector<MirroredEntity> m_entities;

private:
    void OnDestroying(Entity& p_entity) override;

    bool IsExcluded(const GameEntity& p_entity) const;
    void Mirror(const GameEntity& p_entity, bool p_withId);
    Place TakePlace(uint32_t p_id);
    void Copy(const GameEntity& p_entity, ComponentNumber p_number, MirroredEntity& p_to) const;
    void Drop(uint32_t p_id);

    GameContext& m_game;
    const Selection m_selection;
    const GroupOf<In::Game> m_modifiedEntitiesGroup;
    std::vector<GameEntity*> m_modifiedEntities;
    std::vector<uint32_t> m_deletedEntities;

    uint32_t m_tick = 0;
    size_t m_living = 0;
    Engine::PooledMap<uint32_t, Place> m_places;       ///< by id
    std::deque<std::pair<Place, uint32_t>> m_dropped;  ///< with the tick, oldest first
    std::vector<Place> m_free;
    std::vector<Change> m_changes;
};

}
