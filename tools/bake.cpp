// Reads each realm's design (data/realm/RealmDesign.h) and makes its landscape with roads, its game-design data, its
// navigation mesh and its map. The build runs it whenever the realm or a model has changed.
#include <cstdio>
#include <deque>
#include <fstream>
#include <set>

#include "core/assets/ArtAssets.h"
#include "core/assets/AssetsExtensions.h"
#include "core/assets/ContentFile.h"
#include "core/base/ContentFolder.h"
#include "core/components/TransformComponents.h"
#include "core/math/Polygons.h"
#include "core/math/Vectors.h"
#include "core/systems/Contexts.h"
#include "core/types/TypeTable.h"
#include "data/Types.h"
#include "data/ai/AIState.h"
#include "data/audio/Sounds.h"
#include "data/avatars/Animation.h"
#include "data/avatars/Avatars.h"
#include "data/cinematics/Lighting.h"
#include "data/combat/Health.h"
#include "data/combat/Weapons.h"
#include "data/net/Connections.h"
#include "data/realm/GameDesign.h"
#include "data/realm/RealmDesign.h"
#include "data/realm/Tracking.h"
#include "data/realm/Zones.h"
#include "data/replication/Snapshots.h"
#include "data/ui/Pins.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Spawning.h"
#include "data/world/Teams.h"
#include "data/world/TimedSessions.h"
#include "engine/art/Ground.h"
#include "engine/art/Terrain.h"
#include "engine/navigation/NavMesh.h"
#include "replication/json/ContextUtils.h"
#include "tools/baking/MapPicture.h"
#include "tools/baking/Roads.h"
#include "tools/baking/Sectors.h"

namespace Drovix::GD {
namespace {

using Assets::ContentError;
using RoadsById = std::map<std::string, Roads::SerializableRoad>;
using Vector2Util::ToVector2XZ;

// Looks the Guid up in the loaded catalogues, so main has to load them before any bake. An unknown
// Guid throws and ends the bake. Some callers ignore the result and want just that check.
const std::string& FileOf(const AssetReference& p_asset) {
    const Assets::CatalogueEntry* entry = Assets::AllCatalogues().Find(p_asset.Guid.value_or(""));
    if (!entry) throw ContentError("no catalogue has \"" + p_asset.Guid.value_or("") + "\"");
    return entry->File;
}

/// Writes what one component of the design says onto its entity.
struct Exporter {
    // The spacing of the samples along a lane's road. AddLane multiplies the number of samples by
    // it to get the length back, so both must use the same value.
    static constexpr float LANE_STEP = 0.5f;

    // An Exporter lives for one statement in DataOf and owns nothing. Whatever it refers to must
    // outlive that statement. Parent is null for a component at the top level of the design.
    const std::vector<Engine::Landscape>& Lands;
    const RoadsById& LaidRoads;
    const GameDesignComponent& Authored;
    const GameDesignComponent* Parent;
    GameContext& Game;
    GameEntity& Entity;

    // Asks the landscapes in turn and takes the first that has ground at this x and z. The height
    // is that of the ground or of the water, whichever is higher, plus Lift: ground at 1.5, water
    // at 2 and a Lift of 0.5 give 2.5. The Y of the flat vector becomes the Z of the world.
    Vector3 OnGround(Vector2 p_place) const {
        for (const Engine::Landscape& land : Lands)
            if (Engine::Ground ground(land); ground.Has(p_place))
                return {p_place.X, std::max(ground.At(p_place).Position.Y, ground.WaterLevel()) + Authored.Lift,
                        p_place.Y};
        throw ContentError("no landscape has ground there");
    }

    // The figure or object turns about the vertical axis alone. A place without ground throws
    // here, before anything is added.
    void AddPose(Vector2 p_place) const {
        Entity.Add<Transforms::Position>({OnGround(p_place)});
        Entity.Add<Transforms::Rotation>({Quaternion::FromEuler({0, Authored.Facing, 0})});
    }

    // Any faction other than Occult is written as "fixers", so a further value of the enum would
    // need a case of its own here.
    void AddFaction() const {
        Entity.Add<Factions::FactionNameRef>({Authored.Faction == Arena::EFaction::Occult ? "occult" : "fixers"});
    }

    template <class T>
    void AddSpawner(T p_spawner) const {
        // A spawner gets a place but no rotation, so Facing has no effect on the entity written
        // here.
        Entity.Add<Transforms::Position>({OnGround(Authored.At)});
        if constexpr (std::is_empty_v<T>)
            Entity.Set<T>(true);
        else
            Entity.Add(p_spawner);
        AddFaction();
        Entity.Set<Networking::Snapshots::PrivateToServer>(true);
    }

    /// The samples of the lane's road, without the ends that lie inside the bases: both ends lose the same number.
    std::vector<Vector3> WayOfLane() const {
        // Checked first so that the error names the road, which the exception of at() wouldn't do.
        if (!LaidRoads.contains(Authored.Road)) throw ContentError("no road is \"" + Authored.Road + "\"");
        std::vector<Vector3> way = LaidRoads.at(Authored.Road).InterpolateCurve(LANE_STEP);
        const auto distance = [&](Vector3 p_sample) { return Distance(ToVector2XZ(p_sample), Authored.At); };
        // Puts the end that is nearer to At first, so the design may draw the road in either
        // direction and the lane still starts at At.
        if (distance(way.back()) < distance(way.front())) std::ranges::reverse(way);
        // The index of the sample nearest to At, which is also the number of samples before it
        // that get cut off.
        const auto inBase = std::ranges::min_element(way, {}, distance) - way.begin();
        // At least two samples must remain after both cuts. With 101 samples and the nearest at
        // index 10, 22 is not above 101, so samples 10 to 90 stay, 81 in all. With 21 samples the
        // same index is refused.
        if (2 * inBase + 2 > std::ssize(way)) throw ContentError("At must be near an end of its road");
        return {way.begin() + inBase, way.end() - inBase};
    }

    void AddLane() const {
        constexpr float WAYPOINT_SPACING = 22;
        const std::vector<Vector3> way = WayOfLane();
        // Rounding up keeps the waypoints no farther apart than about WAYPOINT_SPACING. 81 samples
        // are 40.5 long, which is 1.84 spacings and so 2 pieces. WayOfLane returns two samples at
        // least, so this is never zero and the division below is sound.
        const float pieces = std::ceil(way.size() * LANE_STEP / WAYPOINT_SPACING);
        Arena::Lane lane{Authored.LaneIndex, {}, Authored.BoundsMin, Authored.BoundsMax};
        // One waypoint more than there are pieces, so both ends are included. With 81 samples and
        // 2 pieces they are samples 0, 40 and 80. As pieces is a float, i / pieces keeps its
        // fraction. The heights come from OnGround and not from the road.
        for (int i = 0; i <= pieces; ++i)
            lane.Waypoints.push_back(OnGround(ToVector2XZ(way[std::lround(i / pieces * (way.size() - 1))])));
        Entity.Add(std::move(lane));
        Entity.Set<Networking::Snapshots::PrivateToServer>(true);
    }

    void AddPoI() const {
        AddPose(Authored.At);
        Entity.Add(Authored.PoI);
        // The area reaches twice as far as the trigger: a TriggerDistance of 30 gives 60.
        Entity.Add<Networking::NetworkAreaOfInterest>({2 * Authored.PoI.TriggerDistance, true});
        // The landmark is an entity of its own that points back to the PoI by its GdId.
        GameEntity& landmark = Game.CreateEntity();
        landmark.Add<PointOfInterest::UI::PoiWorldPoint>({Authored.GdId});
        landmark.Add<Tracking::WorldPoint>({.Name = Authored.PoI.Name, .Color = Engine::WHITE});
        // Both entities share one Position component instead of holding two equal ones. AddPose
        // must have added it before this line.
        landmark.Put(Entity.Share<Transforms::Position>());
    }

    template <class T>
    void AddSpot() const {
        // Without a PoI as its parent the spot would have no GdId to refer to. The null check
        // comes first because components at the top level have no parent.
        if (!Parent || Parent->Kind != EDesignKind::PoIGD)
            throw ContentError(std::string(NameOf(Authored.Kind)) + " needs to be a child of PoIGD");
        AddPose(Authored.At);
        Entity.Add<T>({Parent->GdId});
        Entity.Set<Networking::Snapshots::PrivateToServer>(true);
    }

    void AddTemplate() const {
        // Called only for its exception: a template that no catalogue has should stop the bake and
        // not reach the baked data.
        FileOf(Authored.Template);
        AddEntityTemplateInstance(Entity, Authored.Template);
    }

    void AddNpc() const {
        // These names are bound by position, not by name. If the fields of Npc change their order,
        // this line must follow, and two fields of the same type could be swapped without an
        // error.
        const auto& [tree, blackboard, idle, avatar, team] = Authored.Npc;
        AddPose(Authored.At);
        AddTemplate();
        if (tree) Entity.Add<AI::BehaviourTree>({tree, blackboard});
        if (!avatar.empty()) Entity.Add<Avatars::AvatarId>({avatar});
        if (!team.empty()) Entity.Add<Teams::TeamNameRef>({team});
        if (idle) Entity.Add<Avatars::Animation::AvatarCustomIdle>({idle});
    }

    void AddZone() const {
        // Bound by position as well, so it depends on the order of the fields in Zone.
        const auto& [points, transition, borderFactor, duration] = Authored.Zone;
        if (points.size() < 3) throw ContentError("a zone needs three points at least");
        if (duration.Ticks > 999) throw ContentError("a transition lasts 999 ticks at most");
        // Borders start empty and stay so unless the transition asks for them. The loop below
        // takes that as the sign to measure the points themselves.
        Zones::Zone zone{points, {}, duration, PolygonUtility::GetCentroid(points)};
        if (transition == ZoneGD::ETransitionType::Borders)
            zone.Borders = PolygonUtility::GetScaledPolygon(points, borderFactor);
        // Finds the corner farthest from the centroid, which becomes the radius of the network
        // area. A square with sides of 20 and no borders gets about 14.1, half its diagonal.
        for (const Vector2 point : zone.Borders.empty() ? points : zone.Borders)
            zone.MaxDistance = std::max(zone.MaxDistance, Distance(point, zone.Centroid));
        // The centroid must have ground below it, or OnGround throws. This and the next line read
        // the zone, so they must come before it is moved into the entity.
        AddPose(zone.Centroid);
        Entity.Add<Networking::NetworkAreaOfInterest>({zone.MaxDistance, true});
        Entity.Add(std::move(zone));
    }

    void SetupEntity() const {
        using enum EDesignKind;
        // Each case adds what is special to its kind and ends with the pose or the zone, which
        // brings its own pose. Kinds not listed here go on to SetupEntityOfMatch.
        switch (Authored.Kind) {
            case WeaponSwapperSpawnerGD:
                Entity.Add<Combat::Weapon::Input::WeaponSwapper>(
                    {{Authored.WeaponTemplate.Guid}, {Authored.WeaponModelTemplate.Guid}});
                // A weapon swapper is an entity spawner with one component more, so it goes on
                // with the template and pose below.
                [[fallthrough]];
            case EntitySpawnerGD:
                AddTemplate();
                return AddPose(Authored.At);
            case SpawnPointGD:
                Entity.Set<Episodes::Spawning::SpawnPoint>(true);
                Entity.Set<Networking::Snapshots::PrivateToServer>(true);
                return AddPose(Authored.At);
            case HQSpawnPointGD:
                Entity.Set<Episodes::HQSpawnPoint>(true);
                return AddPose(Authored.At);
            case PinSpawnerGD:
                // The spawner keeps only the reference and makes no instance here, so the template
                // has to be checked separately.
                FileOf(Authored.Template);
                Entity.Add<Pins::PinSpawner>({Authored.Template});
                return AddPose(Authored.At);
            case HQZoneGD:
                Entity.Set<Episodes::HQ>(true);
                return AddZone();
            case HealthRegenerationAreaGD:
                Entity.Add<Combat::Damages::HealthRegenerationArea>({Authored.Radius});
                AddTemplate();
                return AddPose(Authored.At);
            case LightingZoneGD:
                Entity.Set<Rendering::LightingZone>(true);
                AddTemplate();
                return AddZone();
            case AudioBlockingZoneGD:
                Entity.Add<Audio::BlockingAudioZone>({Authored.MaxBlockingVolume});
                return AddZone();
            case AudioPointGD:
                AddTemplate();
                Entity.Add<Networking::NetworkAreaOfInterest>({Authored.Radius, true});
                return AddPose(Authored.At);
            case AudioZoneGD:
                Entity.Set<Audio::AudioZone>(true);
                AddTemplate();
                return AddZone();
            case RingBellSoundGD:
                // This entity gets no pose, so At and Facing don't matter for it.
                return Entity.Set<TimedSessions::EndSocialAudioSource>(true);
            default:
                return SetupEntityOfMatch();
        }
    }

    void SetupEntityOfMatch() const {
        using enum EDesignKind;
        switch (Authored.Kind) {
            case CoreSpawnerGD:
                return AddSpawner(Arena::CoreSpawner{});
            case TurretSpawnerGD:
                return AddSpawner(Arena::TurretSpawner{Authored.LaneIndex});
            case MinionSpawnerGD:
                return AddSpawner(Arena::MinionSpawner{Authored.LaneIndex});
            case LaneGD:
                return AddLane();
            case LaneGuideGD:
                AddTemplate();
                Entity.Add<Arena::LaneGuide>({Authored.LaneIndex});
                AddFaction();
                return AddPose(Authored.At);
            case NpcGD:
                return AddNpc();
            case WorldPointGD:
                Entity.Add(Authored.WorldPoint);
                // A world point then needs the same template and pose as the kind below.
                [[fallthrough]];
            case HighschoolGD:
                AddTemplate();
                return AddPose(Authored.At);
            case PoIGD:
                return AddPoI();
            case PoILootContainerSpawnerGD:
                return AddSpot<PointOfInterest::PoILootContainerSpawner>();
            case PoIRobotSpawnerGD:
                return AddSpot<PointOfInterest::PoIRobotSpawner>();
            default:
                // A kind without a case keeps just its GdId. Its children are still exported,
                // since DataOf queues them without regard to the parent's kind.
                return;
        }
    }
};

std::string DataOf(const RealmDesign& p_design, const std::vector<Engine::Landscape>& p_lands,
                   const RoadsById& p_roads) {
    Contexts state(ETarget::Server, nullptr);
    std::set<std::string> ids;
    // Holds components still to be exported, each with its parent, so the tree is walked level by
    // level without recursion. The entries refer into p_design, which must not change meanwhile.
    std::deque<std::pair<const GameDesignComponent&, const GameDesignComponent*>> withParents;
    for (const GameDesignComponent& component : p_design.Components) withParents.emplace_back(component, nullptr);
    for (; !withParents.empty(); withParents.pop_front()) {
        // These refer into the front entry. Appending to a deque leaves references to its elements
        // valid, which a vector wouldn't promise, and the entry is removed only after the loop
        // body.
        const auto& [component, parent] = withParents.front();
        for (const GameDesignComponent& child : component.Children) withParents.emplace_back(child, &component);
        try {
            // The set spans all levels, so a child can't repeat the GdId of a component elsewhere
            // in the tree. insert gives false for a GdId that is already there.
            if (component.GdId.empty() || !ids.insert(component.GdId).second)
                throw ContentError("each component needs a GdId of its own");
            GameEntity& entity = state.game.CreateEntity();
            entity.Add<GdId>({component.GdId});
            Exporter{p_lands, p_roads, component, parent, state.game, entity}.SetupEntity();
        } catch (const ContentError& error) {
            // Adds the GdId to whatever the Exporter complains about, as its own messages don't
            // say which component is meant.
            throw ContentError("\"" + component.GdId + "\": " + error.what());
        }
    }
    Engine::Ground ground(p_lands[0]);
    for (const auto& [id, road] : p_roads) {
        Realms::Roads::GD::RoadGD kept(id, road);
        // The samples keep their x and z and get the height of the first landscape, so the roads
        // in the data follow the baked ground.
        for (Vector3& sample : kept.MeshSamples) sample.Y = ground.At(ToVector2XZ(sample)).Position.Y;
        kept.AddDataToContext(state.game);
    }
    return Serialization::ContextUtils::Serialize(state.game, true);
}

/// The scatter rule for a detail of the roads: it holds only where they are painted with that detail.
Engine::LandScatter DetailAlong(Engine::LandScatter p_rule, size_t p_detail, const RoadsById& p_roads) {
    // The places of the authored rule are replaced by one circle for each road sample that has
    // enough of this detail. The amount serves as the radius, and 0.1 or less gives no circle. One
    // index reads both lists, so PaintNodes and MeshSamples must match in order and length.
    p_rule.Within.clear();
    for (const auto& [id, road] : p_roads)
        for (size_t i = 0; i < road.PaintNodes().size(); ++i)
            if (const float reach = road.PaintNodes()[i].Details[p_detail]; reach > 0.1f)
                p_rule.Within.push_back({.At = ToVector2XZ(road.MeshSamples()[i]), .Radius = reach});
    return p_rule;
}

/// The landscape with these roads among the paths of its surfaces, and with the details that lie along them.
Engine::Landscape Paved(Engine::Landscape p_land, const RealmDesign& p_design, const RoadsById& p_roads) {
    for (const auto& [id, road] : p_roads)
        for (const auto& [paint, points] : Roads::PavingsOf(road)) {
            // RoadPreset is used as an index into Surfaces, so it is checked before the access
            // below. The cast turns a negative number into a huge one, which fails the same check.
            if (static_cast<size_t>(paint.RoadPreset) >= p_land.Surfaces.size())
                throw ContentError("road \"" + id + "\": the landscape has no surface for its RoadPreset");
            p_land.Surfaces[paint.RoadPreset].Paths.push_back({points, paint.RoadWidth});
        }
    // Rule i reads entry i of Details in each paint node, so a rule beyond the size of that array
    // would read outside it.
    if (p_design.RoadDetails.size() > Roads::PaintNode{}.Details.size())
        throw ContentError("RoadDetails: there may be four at most");
    for (size_t i = 0; i < p_design.RoadDetails.size(); ++i)
        // A rule without a place would put its detail everywhere.
        if (auto rule = DetailAlong(p_design.RoadDetails[i], i, p_roads); !rule.Within.empty())
            p_land.Scatter.push_back(std::move(rule));
    return p_land;
}

std::string MapOf(const Engine::Landscape& p_land, Rect p_area) {
    constexpr int32_t SIZE = 1280;
    // DrawMap gets a single size for both sides, so an area that isn't square can't be drawn to
    // one scale.
    if (p_area.Width <= 0 || p_area.Width != p_area.Height) throw ContentError("MapArea: must be a square");
    const auto png = Engine::EncodePng(DrawMap(p_land, Assets::ArtLibraryOf(Assets::AllCatalogues()), p_area, SIZE));
    return {png.begin(), png.end()};
}

/// A design names places by x and z alone, so no landscape may lie above another.
void CheckSectors(const RealmDesign& p_design, const std::vector<Engine::TerrainPiece>& p_solids) {
    using namespace Realms::Sectors;
    std::vector<Sector> sectors;
    for (size_t i = 0; i < p_solids.size(); ++i) {
        // The solids must be in the same order as the design's Landscapes, as one index serves
        // both.
        const std::string& name = *p_design.Landscapes[i].Guid;
        // Must come before Walkable is used on the next line. NavmeshOf relies on this check too,
        // as it reads Walkable without one.
        if (!p_solids[i].Walkable) throw ContentError("\"" + name + "\" has no ground to walk on");
        // The first landscape is the one to explore, and all later ones are headquarters.
        const Sector sector(name, i == 0 ? ESectorType::Exploration : ESectorType::HQ, p_solids[i].Walkable->Vertices);
        // Compares with the earlier sectors only, so each pair is tested once: three landscapes
        // take three tests.
        for (const Sector& other : sectors)
            if (sector.Overlap(other)) throw ContentError("\"" + sector.Key + "\" overlaps \"" + other.Key + "\"");
        sectors.push_back(sector);
    }
}

/// Chests, cores and turrets come and go, but no figure may walk through one. The lid is enough: nobody fits below it.
void AddLids(const std::vector<GameDesignComponent>& p_components, Engine::Ground& p_ground,
             Engine::Mesh& p_obstacles) {
    // These are half widths with the full height, because the corners below run from -1 to 1. A
    // chest's lid is thus 1.2 by 0.8 at a height of 0.9, and a building's is 4 by 4.
    constexpr Vector3 CHEST{0.6f, 0.9f, 0.4f}, BUILDING{2, 0.9f, 2};
    constexpr Vector3 CORNERS[] = {{-1, 1, -1}, {-1, 1, 1}, {1, 1, 1}, {1, 1, -1}};
    for (const GameDesignComponent& component : p_components) {
        // Comes before the kind is checked, because loot containers are children of a PoI, which
        // has no lid itself.
        AddLids(component.Children, p_ground, p_obstacles);
        const bool isBuilding =
            component.Kind == EDesignKind::CoreSpawnerGD || component.Kind == EDesignKind::TurretSpawnerGD;
        if (!isBuilding && component.Kind != EDesignKind::PoILootContainerSpawnerGD) continue;
        // Taken before the corners are added, so that the indices point at them. With 8 vertices
        // already there, the two triangles are 8, 9, 10 and 8, 10, 11. The order of CORNERS makes
        // them face up, so changing one means changing the other.
        const auto first = static_cast<int32_t>(p_obstacles.Vertices.size());
        for (const int32_t corner : {0, 1, 2, 0, 2, 3}) p_obstacles.Indices.push_back(first + corner);
        const Vector3 place = p_ground.At(component.At).Position;
        const Quaternion facing = Quaternion::FromAxisAngle(UP, component.Facing);
        for (const Vector3 corner : CORNERS)
            p_obstacles.Vertices.push_back(place + facing * Scale(corner, isBuilding ? BUILDING : CHEST));
    }
}

std::string NavmeshOf(const RealmDesign& p_design, const Engine::Landscape& p_land,
                      const Engine::TerrainPiece& p_solid) {
    // A copy, since the lids are added to it. Terrain without obstacles starts with an empty mesh,
    // so that the lids still count.
    Engine::Mesh obstacles = p_solid.Obstacles ? *p_solid.Obstacles : Engine::Mesh{};
    Engine::Ground ground(p_land);
    AddLids(p_design.Components, ground, obstacles);
    return Engine::BuildNavMesh(*p_solid.Walkable, obstacles);
}

void Write(const AssetReference& p_asset, const std::string& p_bytes) {
    const std::filesystem::path file = FileOf(p_asset);
    // Only files directly in the baked folder may be written, so a wrong reference in a design
    // can't overwrite an asset made by hand.
    if (file.parent_path() != BakedFolder()) throw ContentError("\"" + *p_asset.Guid + "\" is no baked asset");
    std::filesystem::create_directories(file.parent_path());
    // The flush belongs to the tested expression, so a full disk shows up here. Left to the
    // destructor, a failed write would go unnoticed.
    if (!(std::ofstream(file, std::ios::binary) << p_bytes << std::flush))
        throw ContentError(file.string() + " can't be written");
}

void Bake(const std::string& p_file) {
    const auto design = Assets::ReadContentFile<RealmDesign>(p_file);
    try {
        if (design.Landscapes.empty()) throw ContentError("Landscapes: there must be one at least");
        // The wilderness is the source and the first of the Landscapes is the result. Keeping them
        // apart lets the bake run again and again without paving the same roads twice.
        const auto wilderness = Assets::ReadContentFile<Engine::Landscape>(FileOf(design.Wilderness));
        const RoadsById roads = Roads::LayRoads(design.Roads, wilderness.Center);
        // Has to come before the loop, which reads this file back. The data, the navigation mesh
        // and the map are then made from the landscape with its roads.
        Write(design.Landscapes[0], ToJson(Paved(wilderness, design, roads)));
        std::vector<Engine::Landscape> lands;
        std::vector<Engine::TerrainPiece> solids;
        for (const AssetReference& land : design.Landscapes) {
            lands.push_back(Assets::ReadContentFile<Engine::Landscape>(FileOf(land)));
            // Added in step with lands, so that the same index means the same landscape in both.
            solids.push_back(
                BuildTerrain(lands.back(), Assets::ArtLibraryOf(Assets::AllCatalogues()), Engine::ETerrainUse::Solid));
        }
        // Must pass before DataOf, whose OnGround takes the first landscape that fits and would
        // hide an overlap.
        CheckSectors(design, solids);
        Write(design.Data, DataOf(design, lands, roads));
        Write(design.Navmesh, NavmeshOf(design, lands[0], solids[0]));
        Write(design.Map, MapOf(lands[0], design.MapArea));
    } catch (const std::exception& error) {
        // Names the design's file in the error, because the messages from the steps above mostly
        // don't.
        Assets::RaiseIn(p_file, error.what());
    }
}

}
}

int main() {
    using namespace Drovix;
    try {
        AddDataTypes(AllTypes());
        const auto loaded = Assets::ContentCatalogsInitializer::Load(ContentFolder(), Assets::AllCatalogues());
        if (!loaded.Error.empty()) throw Assets::ContentError(loaded.Error);
        // The catalogues hold all kinds of content, and only the designs are baked.
        for (const auto& [key, entry] : Assets::AllCatalogues().All())
            if (entry.Type == "RealmDesign") GD::Bake(entry.File);
    } catch (const std::exception& error) {
        // The first failure ends the whole run, and later designs aren't tried. Files written
        // before it stay as they are, so it takes the exit code to tell the build that the bake is
        // incomplete.
        std::fprintf(stderr, "bake: %s\n", error.what());
        return 1;
    }
}
