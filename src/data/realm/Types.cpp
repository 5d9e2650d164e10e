/*
 * Adds the data types of a match's map to the type table in one function. Each block opens one
 * namespace for its own Add calls, so short names such as Tile, Map and Zone need no prefix there
 * and cannot clash with names from another block. Types that no block covers come last, with their
 * namespaces spelled out.
 */
#include "data/realm/Types.h"

#include "core/types/TypeTable.h"
#include "data/realm/GameDesign.h"
#include "data/realm/Markers.h"
#include "data/realm/PointOfInterest.h"
#include "data/realm/RealmDesign.h"
#include "data/realm/Realms.h"
#include "data/realm/Tracking.h"
#include "data/realm/Zones.h"

namespace Drovix {

void AddRealmTypes(TypeTable& p_types) {
    {
        using namespace Markers;
        p_types.Add<CreateMarker, Marker, CurrentMarker, MarkersCreator, MarkersConfigComponent>();
    }
    {
        using namespace PointOfInterest;
        p_types
            .Add<PoI, PoIQuality, InPoIRange, PoIRef, PoILootContainerSpawner, PoIRobotSpawner, PoIRobot,
                 PoILootContainerSpawnChance, PoILootContainerSpawnChances, PoIQualitySettings, PoIConfigComponent>();
    }
    {
        using namespace Realms;
        // RegionConfig has a field list but no component row: it is the element type of
        // RealmConfigComponent::Regions.
        p_types.Add<Realm, Tile, TileProxy, TileProxyInstance, TilesToLoad, GridPosition, ComputeGridPosition,
                    CurrentRealm, CurrentTile, HQTile, ExplorationTile, GridTilesLoaded, HQTilesLoaded,
                    ExplorationTilesLoaded, InRealm, LoadTileAroundPlayer, RealmSpawned, RealmShaderData, RegionConfig,
                    RealmConfigComponent>();
        // The full name is needed: with Realms open, a plain GD could mean Drovix::GD or
        // Realms::GD, and the compiler would reject it as ambiguous.
        p_types.Add<Drovix::GD::RealmDesign, Drovix::GD::GameDesignComponentRef>();
    }
    {
        using namespace Tracking;
        p_types
            .Add<WorldPoint, IdentificationPoint, WorldPointIdentified, IdentificationMaxDistance, Highschool,
                 HideWorldPoint, Map, IdentifiedByLocalTeam, InLocalRange, InFront, AimedAt, TrackingConfigComponent>();
    }
    {
        using namespace Zones;
        p_types.Add<Zone, EntityInZone, EntityProgressionInZone, ShouldComputeEntityInZone>();
    }
    // No namespace is open here any more, so GD means Drovix::GD.
    p_types.Add<GD::GdId>();
    // PointOfInterest and Tracking each have a nested UI, so the outer name has to stay.
    p_types.Add<PointOfInterest::UI::PoiWorldPoint, PointOfInterest::UI::PoIOverlay>();
    p_types.Add<Realms::GD::GameDesignData, Realms::GD::GameDesignDataLoading, Realms::GD::GameDesignDataLoaded,
                Realms::Roads::Road, Realms::Roads::RoadPart, Realms::Roads::OnRoad>();
    p_types.Add<Tracking::Inputs::IdentifyPoint, Tracking::UI::MapOverlay, Tracking::UI::MapUI>();
}

}
