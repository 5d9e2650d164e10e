/*
 * Builds a navigation mesh with Recast, packs it into bytes that end in a checksum, and answers
 * nearest-place and path queries on such bytes with Detour. BuildNavMesh turns triangles into
 * height columns, filters those, forms polygons and hands them to Pack. The NavMesh constructor
 * checks the sum before Detour reads anything. Both queries first snap their places to a polygon
 * through PolygonNear. Failures while building or loading throw through Demand, while a failed
 * query gives an empty result.
 */
#include "engine/navigation/NavMesh.h"

#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/DetourNavMeshQuery.h>
#include <recastnavigation/Recast.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <stdexcept>

namespace Drovix::Engine {
namespace {

// All lengths are metres, all angles degrees.
constexpr float CELL = 0.3f, CELL_HEIGHT = 0.15f;
constexpr float HEIGHT = 1.8f, RADIUS = 0.5f, STEP = 0.45f, SLOPE = 42;

using Sum = size_t;
// The sum is stored in the bytes, so they load only in a program whose std::hash and size_t work
// alike.
Sum SumOf(std::string_view p_bytes) { return std::hash<std::string_view>()(p_bytes); }

void Demand(bool p_isSo, const char* p_problem) {
    if (!p_isSo) throw std::runtime_error(std::string("the navigation mesh ") + p_problem);
}

// Recast and Detour objects need their own free functions. With this, they are also freed when
// Demand throws halfway.
template <class T>
std::unique_ptr<T, void (*)(T*)> Own(T* p_made, void (*p_free)(T*)) {
    return {p_made, p_free};
}

// Rounds to the nearest whole cell: 0.5 m / 0.3 m = 1.67 gives 2. For an area, pass the area of a
// cell: 150 / 0.09 gives 1667.
int Cells(float p_metres, float p_cell) { return static_cast<int>(std::lround(p_metres / p_cell)); }

void Rasterize(rcContext& p_context, const Mesh& p_mesh, bool p_isWalkable, rcHeightfield& p_field) {
    if (p_mesh.Indices.empty()) return;
    const int vertices = static_cast<int>(p_mesh.Vertices.size()),
              triangles = static_cast<int>(p_mesh.Indices.size() / 3);
    // Triangles that stay at RC_NULL_AREA still fill space in the field, but nobody can stand on
    // them.
    std::vector<uint8_t> areas(triangles, RC_NULL_AREA);
    const float* corners = &p_mesh.Vertices[0].X;
    if (p_isWalkable)
        rcMarkWalkableTriangles(&p_context, SLOPE, corners, vertices, p_mesh.Indices.data(), triangles, areas.data());
    Demand(
        rcRasterizeTriangles(&p_context, corners, vertices, p_mesh.Indices.data(), areas.data(), triangles, p_field, 1),
        "is too large");
}

std::string Pack(rcPolyMesh& p_mesh, const rcPolyMeshDetail& p_detail) {
    // The default dtQueryFilter skips polygons without any flag, so with zeros here no query would
    // find anything.
    std::fill_n(p_mesh.flags, p_mesh.npolys, 1);
    dtNavMeshCreateParams values{.verts = p_mesh.verts,
                                 .vertCount = p_mesh.nverts,
                                 .polys = p_mesh.polys,
                                 .polyFlags = p_mesh.flags,
                                 .polyAreas = p_mesh.areas,
                                 .polyCount = p_mesh.npolys,
                                 .nvp = p_mesh.nvp,
                                 .detailMeshes = p_detail.meshes,
                                 .detailVerts = p_detail.verts,
                                 .detailVertsCount = p_detail.nverts,
                                 .detailTris = p_detail.tris,
                                 .detailTriCount = p_detail.ntris,
                                 .walkableHeight = HEIGHT,
                                 .walkableRadius = RADIUS,
                                 .walkableClimb = STEP,
                                 .cs = CELL,
                                 .ch = CELL_HEIGHT,
                                 .buildBvTree = true};
    rcVcopy(values.bmin, p_mesh.bmin);
    rcVcopy(values.bmax, p_mesh.bmax);
    uint8_t* data = nullptr;
    int size = 0;
    Demand(dtCreateNavMeshData(&values, &data, &size), "has no polygons, or too many");
    std::string bytes(reinterpret_cast<char*>(data), size);
    // Detour allocated the data, so dtFree must release it; the string holds its own copy.
    dtFree(data);
    // The library trusts its input, even a file that was cut off.
    const Sum sum = SumOf(bytes);
    return bytes.append(reinterpret_cast<const char*>(&sum), sizeof sum);
}

}

std::string BuildNavMesh(const Mesh& p_walkable, const Mesh& p_obstacles) {
    Demand(!p_walkable.Indices.empty(), "has no ground");
    rcContext context(false);
    float low[3], high[3];
    int width = 0, depth = 0;
    rcCalcBounds(&p_walkable.Vertices[0].X, static_cast<int>(p_walkable.Vertices.size()), low, high);
    // The bounds come from the ground alone. Without this, a ceiling above the highest floor would
    // be cut off and leave no trace.
    high[1] += HEIGHT;
    rcCalcGridSize(low, high, CELL, &width, &depth);
    const int height = Cells(HEIGHT, CELL_HEIGHT), step = Cells(STEP, CELL_HEIGHT);
    const auto field = Own(rcAllocHeightfield(), rcFreeHeightField);
    Demand(rcCreateHeightfield(&context, *field, width, depth, low, high, CELL, CELL_HEIGHT), "is too large");
    Rasterize(context, p_walkable, true, *field);
    Rasterize(context, p_obstacles, false, *field);
    // Makes surfaces walkable that lie at most 3 cells (0.45 m) above walkable ground. It must run
    // before the ledge filter, or it would give back places which that one has ruled out.
    rcFilterLowHangingWalkableObstacles(&context, step, *field);
    rcFilterLedgeSpans(&context, height, step, *field);
    rcFilterWalkableLowHeightSpans(&context, height, *field);

    // Islands smaller than leastArea lie inside of rocks and houses, which are hollow.
    const int leastArea = Cells(150, CELL * CELL), mergedArea = Cells(36, CELL * CELL);
    const auto open = Own(rcAllocCompactHeightfield(), rcFreeCompactHeightfield);
    const auto contours = Own(rcAllocContourSet(), rcFreeContourSet);
    const auto mesh = Own(rcAllocPolyMesh(), rcFreePolyMesh);
    const auto detail = Own(rcAllocPolyMeshDetail(), rcFreePolyMeshDetail);
    // Each stage needs the result of the one before, and the first failure ends the chain. Eroding
    // by 2 cells (0.6 m) keeps the figure's middle away from walls, so that path searches can
    // treat it as a point.
    Demand(rcBuildCompactHeightfield(&context, height, step, *field, *open) &&
               rcErodeWalkableArea(&context, Cells(RADIUS, CELL), *open) && rcBuildDistanceField(&context, *open) &&
               rcBuildRegions(&context, *open, 0, leastArea, mergedArea) &&
               rcBuildContours(&context, *open, 1.3f, Cells(12, CELL), *contours) &&
               rcBuildPolyMesh(&context, *contours, DT_VERTS_PER_POLYGON, *mesh) &&
               rcBuildPolyMeshDetail(&context, *mesh, *open, 2, CELL_HEIGHT, *detail),
           "can't be built");
    return Pack(*mesh, *detail);
}

NavMesh::NavMesh(std::string_view p_bytes)
    : m_mesh(Own(dtAllocNavMesh(), dtFreeNavMesh)), m_query(Own(dtAllocNavMeshQuery(), dtFreeNavMeshQuery)) {
    constexpr int MOST_NODES = 8192;
    // Also keeps the subtraction below inside the view.
    Demand(p_bytes.size() > sizeof(Sum), "is empty");
    Sum sum = 0;
    // Copied bytewise, as the sum may lie at an address that isn't aligned for it.
    std::memcpy(&sum, p_bytes.end() - sizeof sum, sizeof sum);
    p_bytes.remove_suffix(sizeof sum);
    Demand(sum == SumOf(p_bytes), "is damaged");
    m_bytes.assign(p_bytes.begin(), p_bytes.end());
    // With flags of 0, Detour neither copies nor frees the bytes: it works inside m_bytes, which
    // must stay unmoved as long as the mesh lives. The query in turn points to the mesh.
    Demand(dtStatusSucceed(m_mesh->init(m_bytes.data(), static_cast<int>(m_bytes.size()), 0)) &&
               dtStatusSucceed(m_query->init(m_mesh.get(), MOST_NODES)),
           "is of another version");
}

// Moves the place onto the mesh and returns its polygon, or 0 when none is within 6 m sideways and
// 10 m up or down.
uint32_t NavMesh::PolygonNear(Vector3& p_place) const {
    constexpr float REACH[] = {6, 10, 6};
    const dtQueryFilter any;
    const Vector3 asked = p_place;
    dtPolyRef found = 0;
    m_query->findNearestPoly(&asked.X, REACH, &any, &found, &p_place.X);
    return found;
}

std::optional<Vector3> NavMesh::Nearest(Vector3 p_place) const {
    // The condition runs first, so the optional holds the place already moved onto the mesh.
    return PolygonNear(p_place) ? std::optional(p_place) : std::nullopt;
}

NavPath NavMesh::FindPath(Vector3 p_from, Vector3 p_to) const {
    constexpr int MOST = 512;
    const dtQueryFilter any;
    // From here on, both places lie on the mesh, so the path may start and end beside the places
    // asked for. A polygon of 0 makes findPath fail, which returns the Error state.
    const dtPolyRef first = PolygonNear(p_from), last = PolygonNear(p_to);
    dtPolyRef polygons[MOST];
    int count = 0, corners = 0;
    if (dtStatusFailed(m_query->findPath(first, last, &p_from.X, &p_to.X, &any, polygons, &count, MOST))) return {};
    // The last polygon differs when the goal can't be reached, when the search runs out of nodes,
    // or when the way crosses more than 512 polygons.
    NavPath path{polygons[count - 1] == last ? NavPath::EState::Complete : NavPath::EState::Partial};
    std::array<Vector3, MOST> found;
    // Pulls the way tight into corners. On a partial path, Detour moves the end to the nearest
    // point of the last polygon.
    m_query->findStraightPath(&p_from.X, &p_to.X, polygons, count, &found[0].X, nullptr, nullptr, &corners, MOST);
    path.Corners.assign(found.begin(), found.begin() + corners);
    return path;
}

}
