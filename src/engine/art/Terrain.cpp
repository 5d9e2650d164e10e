/*
 * Turns a landscape, or one tile of it, into a TerrainPiece, from which a Terrain component makes
 * child objects. BuildTerrain picks the area and runs a TerrainBuilder once: things are placed
 * with a margin, narrow gaps are opened, the ground is painted, things of other tiles are dropped,
 * and the rest goes into groups to draw and meshes to collide with. Near builds all of these, Far
 * leaves out the collision meshes, and Solid leaves out what is drawn. OnAwake shares the finished
 * piece and doesn't copy its meshes.
 */
#include "engine/art/Terrain.h"

#include <algorithm>

#include "engine/Layers.h"
#include "engine/Object.h"
#include "engine/art/ArtError.h"
#include "engine/art/Placement.h"
#include "engine/physics/Collider.h"

namespace Drovix::Engine {
namespace {

constexpr float BEYOND = 5000;

// The outermost tiles reach out to BEYOND, so that the tiles together cover the same area as the
// whole. With 4 tiles of 100 m per side, tile 0 goes from -5000 to 100 and tile 3 from 300 to
// 5000.
Rect AreaOf(const Landscape& p_land, std::optional<Vector2Int> p_tile) {
    if (!p_tile) return {-BEYOND, -BEYOND, 2 * BEYOND, 2 * BEYOND};
    const int32_t last = p_land.TilesPerSide - 1;
    Demand(std::min(p_tile->X, p_tile->Y) >= 0 && std::max(p_tile->X, p_tile->Y) <= last, "has no such tile");
    const auto start = [&](int32_t p_index) { return p_index == 0 ? -BEYOND : p_index * p_land.TileSize; };
    const auto size = [&](int32_t p_index) { return (p_index == last ? BEYOND : start(p_index + 1)) - start(p_index); };
    return {start(p_tile->X), start(p_tile->Y), size(p_tile->X), size(p_tile->Y)};
}

Rect Overlap(Rect p_one, Rect p_other) {
    const float x = std::max(p_one.X, p_other.X), y = std::max(p_one.Y, p_other.Y);
    return {x, y, std::min(p_one.XMax(), p_other.XMax()) - x, std::min(p_one.YMax(), p_other.YMax()) - y};
}

void AddTriangle(Mesh& p_mesh, std::initializer_list<Vector3> p_corners) {
    for (const Vector3 corner : p_corners) {
        p_mesh.Indices.push_back(p_mesh.Vertices.size());
        p_mesh.Vertices.push_back(corner);
    }
}

void AddPosed(Mesh& p_mesh, const Mesh& p_part, const Matrix& p_pose) {
    // Indices come first, as their offset is the count of vertices before this part's are added.
    for (const int32_t index : p_part.Indices) p_mesh.Indices.push_back(p_mesh.Vertices.size() + index);
    for (const Vector3 vertex : p_part.Vertices) p_mesh.Vertices.push_back(p_pose.Point(vertex));
}

// Needs at least one point, because it starts from the first.
Bounds BoundsOf(std::span<const Vector3> p_points) {
    Vector3 low = p_points[0], high = low;
    for (const auto [x, y, z] : p_points) {
        low = {std::min(low.X, x), std::min(low.Y, y), std::min(low.Z, z)};
        high = {std::max(high.X, x), std::max(high.Y, y), std::max(high.Z, z)};
    }
    return {(low + high) / 2, (high - low) / 2};
}

class TerrainBuilder {
public:
    TerrainBuilder(const Landscape& p_land, const ArtLibrary& p_library, ETerrainUse p_use, Rect p_area)
        : m_land(p_land), m_library(p_library), m_use(p_use), m_area(p_area), m_ground(p_land) {}

    TerrainPiece Build() {
        // Things in neighbouring tiles darken this ground too, and may leave no way to those of this tile.
        constexpr float MARGIN = 12;
        // A thing in the tile must see each neighbour that could make a gap with it, or two tiles
        // would decide differently.
        static_assert(MARGIN >= REACH_OF_THINGS);
        std::vector<Placed> placed =
            PlaceIn({m_area.X - MARGIN, m_area.Y - MARGIN, m_area.Width + 2 * MARGIN, m_area.Height + 2 * MARGIN},
                    m_land, m_ground, m_library.Colors, [&](const std::string& p_model) { return IsWanted(p_model); });
        // Comes before painting, so that things left out don't darken the ground, and before the
        // things outside the tile go, since they count as neighbours. Models with obstacles are
        // wanted in each use, so the uses agree on what is left out.
        OpenGaps(placed);
        const std::vector<GroundFacet> facets = m_ground.FacetsIn(Overlap(m_area, m_ground.Extent()));
        if (m_use != ETerrainUse::Solid && !facets.empty())
            m_piece.Ground = std::make_shared<const RenderMesh>(
                PaintGround(facets, m_land, m_ground.WaterLevel(), m_library.Colors, placed));
        // Not earlier, because the painting needs the things of the margin and, for Far, those
        // with a range as well.
        std::erase_if(placed, [&](const Placed& p_one) {
            return !m_area.Contains(p_one.Place()) || (m_use == ETerrainUse::Far && p_one.Range > 0);
        });
        if (m_use != ETerrainUse::Solid) AddGroups(placed);
        if (m_use != ETerrainUse::Far) AddSolids(facets, placed);
        return std::move(m_piece);
    }

private:
    static constexpr float REACH_OF_THINGS = 10;  ///< metres; the places of two that touch are never further apart

    static bool IsSolid(const Solids& p_solids) {
        return !p_solids.Obstacles.Indices.empty() || !p_solids.Walkable.Indices.empty();
    }
    bool IsWanted(const std::string& p_model) {
        // Small things that aren't seen from afar still darken the ground, which is the same as from near.
        if (m_use == ETerrainUse::Far) return true;
        const bool isSolid = IsSolid(SolidsOf(p_model));  // always read: errors in models are then reported
        return m_use == ETerrainUse::Near || isSolid;
    }

    const Solids& SolidsOf(const std::string& p_model) {
        if (const auto found = m_solids.find(p_model); found != m_solids.end()) return found->second;
        // The right side runs first, so a BuildSolids that throws leaves no empty entry behind.
        return m_solids[p_model] = BuildSolids(m_library.ModelNamed(p_model), m_library);
    }

    /// A player gets stuck in a gap that is a little too narrow. So a scattered thing is left out when it would make
    /// one with a thing that comes before it, even if that one is left out too: neighbouring tiles must come to the
    /// same result, and each knows only its surroundings.
    void OpenGaps(std::vector<Placed>& p_placed) {
        std::vector<const Placed*> solid, closing;
        for (const Placed& one : p_placed) {
            if (SolidsOf(*one.Model).Obstacles.Vertices.empty()) continue;
            const auto isNarrow = [&](const Placed* p_before) { return IsGapNarrow(one, *p_before); };
            // A thing is compared before it joins the list itself. Props are never left out, they
            // just count as neighbours.
            if (one.IsScattered && std::ranges::any_of(solid, isNarrow)) closing.push_back(&one);
            solid.push_back(&one);
        }
        // closing was filled in the order of p_placed, so its addresses rise, as binary_search
        // needs.
        std::erase_if(p_placed, [&](const Placed& p_one) { return std::ranges::binary_search(closing, &p_one); });
    }
    bool IsGapNarrow(const Placed& p_one, const Placed& p_other) {
        constexpr float WIDTH_OF_PLAYER = 1.15f;
        const Vector2 way = p_other.Place() - p_one.Place();
        const float distance = way.Length();
        if (distance <= 0 || distance > REACH_OF_THINGS) return false;
        // Things 4 m apart that reach 1.5 m and 1.6 m towards each other leave 0.9 m, which is too
        // narrow. At 0 or less they touch, so there is no gap to get stuck in.
        const float gap = distance - ReachOf(p_one, way / distance) - ReachOf(p_other, way / -distance);
        return gap > 0 && gap < WIDTH_OF_PLAYER;
    }
    /// How far a solid thing goes from its place in a direction.
    float ReachOf(const Placed& p_one, Vector2 p_direction) {
        // Takes the vertex that lies furthest along the direction, which must have length 1.
        // Without Position only turn and size remain. Y of the direction is Z in the world.
        float reach = 0;
        for (const Vector3 vertex : SolidsOf(*p_one.Model).Obstacles.Vertices) {
            const Vector3 from = p_one.Instance.Pose.Point(vertex) - p_one.Instance.Pose.Position;
            reach = std::max(reach, from.X * p_direction.X + from.Z * p_direction.Y);
        }
        return reach;
    }

    void AddGroups(std::span<const Placed> p_placed) {
        // One group for each model, detail and range. The keys view the names inside the
        // landscape, so the lookup copies no string.
        std::map<std::tuple<std::string_view, bool, float>, std::vector<MeshInstance>> groups;
        for (const Placed& one : p_placed)
            groups[{*one.Model, m_use == ETerrainUse::Far || !one.IsInReach, one.Range}].push_back(one.Instance);
        for (auto& [kind, instances] : groups) {
            const auto& [model, isFar, range] = kind;
            const std::string name(model);
            // Something solid stays among the things even if it has a range.
            const bool isEyecandy = range > 0 && !IsSolid(SolidsOf(name));
            MeshGroup& group = (isEyecandy ? m_piece.Eyecandy : m_piece.Things).emplace_back();
            group = {{.Model = {name, isFar ? "far" : ""}, .MaxDistance = range}, std::move(instances)};
            group.Sort();
        }
    }

    void AddSolids(std::span<const GroundFacet> p_facets, std::span<const Placed> p_placed) {
        Solids all;
        // The walkable ground goes on a little beyond the rim: with a Facet of 4, it takes facets
        // whose first corner is less than 22 m outside.
        for (const auto& [a, b, c] : p_facets)
            if (a.FromRim < 3 * m_land.Facet + 10) AddTriangle(all.Walkable, {a.Position, b.Position, c.Position});
        for (const Placed& one : p_placed) {
            if (!one.IsInReach) continue;
            AddPosed(all.Walkable, SolidsOf(*one.Model).Walkable, one.Instance.Pose);
            // Marks where the vertices of this thing begin, so that its box holds it alone. The
            // wall is added after the loop and gets no box.
            const size_t first = all.Obstacles.Vertices.size();
            AddPosed(all.Obstacles, SolidsOf(*one.Model).Obstacles, one.Instance.Pose);
            if (const auto added = std::span(all.Obstacles.Vertices).subspan(first); !added.empty())
                m_piece.ObstacleBounds.push_back(BoundsOf(added));
        }
        AddWall(all.Obstacles);
        // An empty mesh becomes null, and OnAwake then adds no child for it.
        const auto share = [](Mesh& p_mesh) {
            return p_mesh.Indices.empty() ? nullptr : std::make_shared<const Mesh>(std::move(p_mesh));
        };
        m_piece.Walkable = share(all.Walkable);
        m_piece.Obstacles = share(all.Obstacles);
    }

    void AddWall(Mesh& p_mesh) const {
        const std::span<const Vector2> line = m_ground.RimLine();
        const auto at = [&](size_t p_index, float p_height) {
            return Vector3{line[p_index].X, m_land.Level + p_height, line[p_index].Y};
        };
        constexpr float BOTTOM = -10, TOP = 80;
        // A piece of wall goes whole to the tile that holds its end point, even if it crosses a
        // border. Only neighbours in the line are joined, so the ring closes when the line ends at
        // its first point.
        for (size_t i = 1; i < line.size(); ++i) {
            if (!m_area.Contains(line[i])) continue;
            // The wall has two sides, because the ring may run in either direction.
            for (const auto& [from, to] : {std::pair(i - 1, i), {i, i - 1}}) {
                AddTriangle(p_mesh, {at(from, BOTTOM), at(from, TOP), at(to, TOP)});
                AddTriangle(p_mesh, {at(from, BOTTOM), at(to, TOP), at(to, BOTTOM)});
            }
        }
    }

    const Landscape& m_land;
    const ArtLibrary& m_library;
    const ETerrainUse m_use;
    const Rect m_area;
    Ground m_ground;
    // SolidsOf hands out references to these entries. They stay valid while other models are
    // added, which a std::map guarantees.
    std::map<std::string, Solids> m_solids;
    TerrainPiece m_piece;
};

}

TerrainPiece BuildTerrain(const Landscape& p_land, const ArtLibrary& p_library, ETerrainUse p_use,
                          std::optional<Vector2Int> p_tile) {
    return TerrainBuilder(p_land, p_library, p_use, AreaOf(p_land, p_tile)).Build();
}

void Terrain::OnAwake() {
    if (!Get().Piece) return;
    const auto add = [&](std::string p_name, const char* p_layer) -> Object& {
        Object& child = Object::Create(std::move(p_name), Owner().Scene());
        child.SetLayer(std::max(LayerNamed(p_layer), 0));
        child.SetParent(&Owner(), EParentingMode::Reset);
        return child;
    };
    const std::shared_ptr<const TerrainPiece>& piece = Get().Piece;
    if (piece->Walkable) add("Walkable", "Walkable").Add<MeshCollider>(MeshColliderSettings{piece->Walkable});
    if (piece->Obstacles) add("Obstacles", "Obstacles").Add<MeshCollider>(MeshColliderSettings{piece->Obstacles});
    // The drawn ground has no collider. The child Walkable has its own mesh, which also holds the
    // walkable parts of things and ends near the rim.
    if (piece->Ground) add("Ground", "Walkable").Add<MeshRenderer>(MeshRendererSettings{.Mesh = piece->Ground});
    using Groups = std::shared_ptr<const std::vector<MeshGroup>>;
    // This pointer shares the ownership of the piece but points at its list, so the piece lives as
    // long as a renderer holds the list.
    if (!piece->Things.empty())
        add("Things", "Obstacles").Add<InstancesRenderer>(InstancesSettings{Groups(piece, &piece->Things)});
    if (!piece->Eyecandy.empty())
        add("Eyecandy", "Eyecandy").Add<InstancesRenderer>(InstancesSettings{Groups(piece, &piece->Eyecandy)});
}

}
