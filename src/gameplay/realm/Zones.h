// Polygons on the ground, and the entities in them.
#pragma once
#include "core/components/Components.h"
#include "core/math/Vectors.h"
#include "core/systems/DrovSystem.h"
#include "core/views/WorldTransformComputer.h"
#include "data/realm/Zones.h"

namespace Drovix::Zones {

namespace ZonesUtil {
/// A zone with borders begins at its borders.
bool IsInZone(const Zone& p_zone, Vector2 p_point);

/// True when the entity stands in a zone with TZone. The flag of an `EntityInZoneTagger` follows a tick later.
template <class TZone>
bool StandsIn(GameContext& p_game, const GameEntity& p_entity) {
    const Vector2 place = Vector2Util::ToVector2XZ(WorldTransformComputer::GetWorldPosition(&p_entity));
    for (const GameEntity& zone : p_game.GetGroup(AllOf<TZone, Zone>()))
        if (IsInZone(zone.Get<Zone>(), place)) return true;
    return false;
}
}

/// Flags entities that are in a zone: an entity with TTracked has TFlag as long as it is related to a zone with TZone.
template <class TZone, class TFlag, class TTracked>
struct EntityInZoneTagger : DrovSystem {
    void Initialize() {
        m_zones = Game().GetGroup(AllOf<TZone>());
        m_flagged = Game().GetGroup(AllOf<TFlag>());
    }
    void Execute() {
        for (GameEntity& entity : m_flagged)
            if (!IsInAny(entity)) entity.Set<TFlag>(false);
        for (GameEntity& zone : m_zones) {
            if (!zone.Has<ShouldComputeEntityInZone>()) zone.Add<ShouldComputeEntityInZone>({AllOf<TTracked>()});
            for (const GameEntity& relation : Game().template Find<Indices::EntityInZoneZoneId>(zone.Get<Id>().Value))
                if (GameEntity* entity = Game().template Find<Indices::Id>(relation.Get<EntityInZone>().EntityId))
                    entity->Set<TFlag>(true);
        }
    }

private:
    bool IsInAny(const GameEntity& p_entity) const {
        for (const GameEntity& relation :
             Game().template Find<Indices::EntityInZoneEntityId>(p_entity.Get<Id>().Value)) {
            const GameEntity* zone = Game().template Find<Indices::Id>(relation.Get<EntityInZone>().ZoneId);
            if (zone && zone->Has<TZone>()) return true;
        }
        return false;
    }

    GroupOf<In::Game> m_zones, m_flagged;
};

}
