// The things that a designer places in a realm. `bake` makes the realm's game-design data from them.
#pragma once
#include <string>
#include <vector>

#include "core/math/Times.h"
#include "data/ai/Arena.h"
#include "data/realm/PointOfInterest.h"
#include "data/realm/RoadDesign.h"
#include "data/realm/Tracking.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"
#include "engine/art/Landscape.h"

namespace Drovix::GD {

enum class EDesignKind : uint8_t {
    EntitySpawnerGD,
    SpawnPointGD,
    HQSpawnPointGD,
    HQZoneGD,
    WeaponSwapperSpawnerGD,
    HealthRegenerationAreaGD,
    LightingZoneGD,
    AudioBlockingZoneGD,
    AudioPointGD,
    AudioZoneGD,
    RingBellSoundGD,
    CoreSpawnerGD,
    TurretSpawnerGD,
    MinionSpawnerGD,
    LaneGD,
    PoIGD,
    PoILootContainerSpawnerGD,
    PoIRobotSpawnerGD,
    PinSpawnerGD,
    NpcGD,
    LaneGuideGD,
    WorldPointGD,
    HighschoolGD,
};
VALUES(EDesignKind, EntitySpawnerGD, SpawnPointGD, HQSpawnPointGD, HQZoneGD, WeaponSwapperSpawnerGD,
       HealthRegenerationAreaGD, LightingZoneGD, AudioBlockingZoneGD, AudioPointGD, AudioZoneGD, RingBellSoundGD,
       CoreSpawnerGD, TurretSpawnerGD, MinionSpawnerGD, LaneGD, PoIGD, PoILootContainerSpawnerGD, PoIRobotSpawnerGD,
       PinSpawnerGD, NpcGD, LaneGuideGD, WorldPointGD, HighschoolGD)

struct ZoneGD {
    enum class ETransitionType : uint8_t { Borders, Time };

    std::vector<Vector2> Points;  ///< x and z of the world
    ETransitionType TransitionType = ETransitionType::Borders;
    float BorderFactor = 0;  ///< the outer polygon is so much larger: 0 to 1
    Times::Duration TransitionDuration{60};
};
VALUES(ZoneGD::ETransitionType, Borders, Time)
FIELDS(ZoneGD, Points, TransitionType, BorderFactor, TransitionDuration)

/// Values that an NPC has in addition to its template. Each may be left out.
struct NpcGD {
    AssetReference BehaviourTree, Blackboard, CustomIdle;
    std::string AvatarId, TeamName;
};
FIELDS(NpcGD, BehaviourTree, Blackboard, CustomIdle, AvatarId, TeamName)

/// One placed thing. Each kind uses only the members that it needs.
struct GameDesignComponent {
    std::string GdId;
    EDesignKind Kind = EDesignKind::EntitySpawnerGD;
    Vector2 At;  ///< x and z; it stands on the ground there
    float Lift = 0;
    float Facing = 0;  ///< degrees
    AssetReference Template;
    ZoneGD Zone;
    NpcGD Npc;
    float Radius = 1;
    float MaxBlockingVolume = 1;
    AssetReference WeaponTemplate;
    AssetReference WeaponModelTemplate;
    Arena::EFaction Faction = Arena::EFaction::Occult;
    uint8_t LaneIndex = 0;
    std::string Road;  ///< the road that a lane follows. It starts at At, near the occult's end
    Vector2 BoundsMin, BoundsMax;
    PointOfInterest::PoI PoI{.TriggerDistance = 10};
    Tracking::WorldPoint WorldPoint;
    std::vector<GameDesignComponent> Children;  ///< the spots of a point of interest
};
FIELDS(GameDesignComponent, GdId, Kind, At, Lift, Facing, Template, Zone, Npc, Radius, MaxBlockingVolume,
       WeaponTemplate, WeaponModelTemplate, Faction, LaneIndex, Road, BoundsMin, BoundsMax, PoI, WorldPoint, Children)

struct RealmDesign {
    AssetReference Wilderness;               ///< the landscape of the match, without its roads
    std::vector<AssetReference> Landscapes;  ///< the ground of the realm. The first is baked: Wilderness with its roads
    AssetReference Data, Navmesh, Map;       ///< the other baked assets to write
    Rect MapArea;                            ///< must equal the MapBounds of the map's screen
    std::vector<Roads::RoadDesign> Roads;
    std::vector<Engine::LandScatter> RoadDetails;  ///< four at most. The roads say where they lie, not their Within
    std::vector<GameDesignComponent> Components;
};
FIELDS(RealmDesign, Wilderness, Landscapes, Data, Navmesh, Map, MapArea, Roads, RoadDetails, Components)

}
