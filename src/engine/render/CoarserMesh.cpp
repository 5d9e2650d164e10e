// Coarser versions of meshes. The versions of figures use the vertices of the mesh itself, so that bones and shapes
// work as before.
#include <meshoptimizer.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <tuple>

#include "engine/render/RenderMesh.h"

namespace Drovix::Engine {
namespace {

/// The facets of flat parts share no vertices. This joins all vertices at one place that look alike, so that the mesh
/// has a connected surface. A seam between two colours stays in its place.
class Surface {
public:
    explicit Surface(std::span<const Vertex> p_vertices) : PointOf(p_vertices.size()), m_vertices(p_vertices) {
        std::vector<uint32_t> order(p_vertices.size());
        std::iota(order.begin(), order.end(), 0);
        m_next = order;
        const auto placeOf = [&](uint32_t p_index) {
            const auto [x, y, z] = p_vertices[p_index].Position;
            return std::tuple(x, y, z);
        };
        std::ranges::sort(order, {}, [&](uint32_t p_index) { return std::pair(placeOf(p_index), p_index); });
        size_t first = 0;  // of the points at the present place
        for (const uint32_t vertex : order) {
            if (!Places.empty() && Places.back() != p_vertices[vertex].Position) first = Places.size();
            size_t point = first;
            while (point < Places.size() && !AreAlike(m_anyOf[point], vertex)) ++point;
            if (point == Places.size()) {
                Places.push_back(p_vertices[vertex].Position);
                m_anyOf.push_back(vertex);
            }
            PointOf[vertex] = static_cast<uint32_t>(point);
            if (m_anyOf[point] != vertex) std::swap(m_next[vertex], m_next[m_anyOf[point]]);
        }
    }

    /// The vertex of a point whose facet looks most in that direction.
    uint32_t VertexFacing(uint32_t p_point, Vector3 p_direction) const {
        const uint32_t any = m_anyOf[p_point];
        uint32_t best = any;
        for (uint32_t other = m_next[any]; other != any; other = m_next[other])
            if (Dot(m_vertices[other].Normal, p_direction) > Dot(m_vertices[best].Normal, p_direction)) best = other;
        return best;
    }

    bool Sways(uint32_t p_point) const { return m_vertices[m_anyOf[p_point]].Wind > 0; }

    std::vector<Vector3> Places;    ///< of the points: the joined vertices
    std::vector<uint32_t> PointOf;  ///< for each vertex

private:
    bool AreAlike(uint32_t p_one, uint32_t p_other) const {
        constexpr int MOST = 60;  // facets of one colour differ a little in their brightness
        const Vertex &one = m_vertices[p_one], &other = m_vertices[p_other];
        const int difference = std::abs(one.Color.R - other.Color.R) + std::abs(one.Color.G - other.Color.G) +
                               std::abs(one.Color.B - other.Color.B);
        return difference <= MOST && one.Tint == other.Tint && one.Glow == other.Glow && one.Gloss == other.Gloss;
    }

    const std::span<const Vertex> m_vertices;
    std::vector<uint32_t> m_anyOf;  // a vertex of each point
    std::vector<uint32_t> m_next;   // a ring through the vertices of each point
};

/// A connected piece of a surface, such as a beam of a house.
struct Piece {
    std::vector<uint32_t> Points;   ///< of the surface
    std::vector<Vector3> Places;    ///< of these points
    std::vector<uint32_t> Corners;  ///< of its triangles, by their places in the two lists

    float Size = 0;  ///< its longest side
    float Volume = 0;
    float Thickness = 0;  ///< roughly: the side of a beam
    bool Sways = false;   ///< in the wind

    void Measure() {
        Size = meshopt_simplifyScale(&Places[0].X, Places.size(), sizeof(Vector3));
        Volume = VolumeOf(Corners);
        float area = 0;
        for (size_t i = 0; i < Corners.size(); i += 3) area += Outward(&Corners[i]).Length();
        Thickness = 4 * std::abs(Volume) / std::max(area, 1e-9f);
    }

    /// A rock is round, and so is the crown of a tree.
    bool IsRound() const { return Thickness > 0.33f * Size; }

    /// How far fewer triangles may be from the surface, when the picture allows for p_error.
    float MostError(float p_error, bool p_swells) const {
        // A thin beam is seen from afar, and must not become thinner.
        if (!p_swells || !IsRound()) return std::min(p_error, 0.3f * Thickness);
        // A round piece swells, and is then nearer to the true surface again. Nobody knows the outline of leaves, but
        // everybody knows the outline of a bale of hay.
        return Sways ? std::min(2 * p_error, 0.5f * Thickness) : std::min(p_error, 0.45f * Thickness);
    }

    /// The corners of fewer triangles, by their places in the lists.
    std::vector<uint32_t> Simplified(float p_error, uint32_t p_options) const {
        std::vector<uint32_t> fewer(Corners.size());
        fewer.resize(meshopt_simplify(fewer.data(), Corners.data(), Corners.size(), &Places[0].X, Places.size(),
                                      sizeof(Vector3), 0, p_error / std::max(Size, 1e-9f), p_options, nullptr));
        return fewer;
    }

    /// The corners of coarser triangles lie on the true surface, so that they cut off what is round: a far tree would
    /// be thinner than a near one. This moves the corners outwards until the piece has its volume again. The result has
    /// one motion for each place.
    std::vector<Vector3> Swelling(std::span<const uint32_t> p_corners, float p_most) const {
        std::vector<Vector3> motions(Places.size());
        if (p_most <= 0) return motions;
        for (size_t i = 0; i < p_corners.size(); i += 3)
            for (size_t corner = i; corner < i + 3; ++corner) motions[p_corners[corner]] += Outward(&p_corners[i]) / 3;
        for (Vector3& motion : motions) motion = motion.Normalized();
        constexpr int HALVINGS = 6;
        float distance = 0;
        Piece swollen = *this;
        for (float step = p_most / 2; step > p_most / (1 << (HALVINGS + 1)); step /= 2) {
            for (size_t i = 0; i < Places.size(); ++i) swollen.Places[i] = Places[i] + motions[i] * (distance + step);
            if (std::abs(swollen.VolumeOf(p_corners)) < std::abs(Volume)) distance += step;
        }
        for (Vector3& motion : motions) motion *= distance;
        return motions;
    }

    /// The triangle's normal, as long as its area.
    Vector3 Outward(const uint32_t* p_triangle) const {
        const Vector3 a = Places[p_triangle[0]];
        return Cross(Places[p_triangle[1]] - a, Places[p_triangle[2]] - a) / 2;
    }

private:
    float VolumeOf(std::span<const uint32_t> p_corners) const {
        float volume = 0;
        for (size_t i = 0; i < p_corners.size(); i += 3)
            volume += Dot(Places[p_corners[i]] - Places[0], Outward(&p_corners[i])) / 3;
        return volume;
    }
};

std::vector<Piece> PiecesOf(const Surface& p_surface, std::span<const uint32_t> p_indices) {
    // Each point leads to another one of its piece, and the last of them to itself.
    std::vector<uint32_t> leader(p_surface.Places.size());
    std::iota(leader.begin(), leader.end(), 0);
    const auto leaderOf = [&](uint32_t p_point) {
        while (leader[p_point] != p_point) p_point = leader[p_point] = leader[leader[p_point]];
        return p_point;
    };
    for (size_t i = 0; i < p_indices.size(); i += 3)
        for (const size_t other : {i + 1, i + 2})
            leader[leaderOf(p_surface.PointOf[p_indices[other]])] = leaderOf(p_surface.PointOf[p_indices[i]]);

    constexpr uint32_t NONE = ~0u;
    std::vector<uint32_t> pieceOf(leader.size(), NONE), placeIn(leader.size(), NONE);
    std::vector<Piece> pieces;
    for (size_t i = 0; i < p_indices.size(); i += 3) {
        const uint32_t corners[] = {p_surface.PointOf[p_indices[i]], p_surface.PointOf[p_indices[i + 1]],
                                    p_surface.PointOf[p_indices[i + 2]]};
        if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0]) continue;
        uint32_t& number = pieceOf[leaderOf(corners[0])];
        if (number == NONE) {
            number = static_cast<uint32_t>(pieces.size());
            pieces.emplace_back();
        }
        Piece& piece = pieces[number];
        for (const uint32_t point : corners) {
            if (placeIn[point] == NONE) {
                placeIn[point] = static_cast<uint32_t>(piece.Points.size());
                piece.Points.push_back(point);
                piece.Places.push_back(p_surface.Places[point]);
                piece.Sways |= p_surface.Sways(point);
            }
            piece.Corners.push_back(placeIn[point]);
        }
    }
    for (Piece& piece : pieces) piece.Measure();
    return pieces;
}

/// Collects coarser triangles of one mesh.
class Collector {
public:
    Collector(const Surface& p_surface, const RenderMesh& p_mesh) : m_surface(p_surface), m_mesh(p_mesh) {}

    /// The corners may move so many metres outwards.
    void Add(const Piece& p_piece, std::span<const uint32_t> p_corners, float p_mostMotion) {
        const std::vector<Vector3> motions = p_piece.Swelling(p_corners, p_mostMotion);
        std::map<uint32_t, uint32_t> moved;  // the new vertex for each old one
        for (size_t i = 0; i < p_corners.size(); i += 3) {
            const Vector3 outward = p_piece.Outward(&p_corners[i]);
            for (const uint32_t corner : p_corners.subspan(i, 3)) {
                const uint32_t vertex = m_surface.VertexFacing(p_piece.Points[corner], outward);
                if (motions[corner] == Vector3()) {
                    Indices.push_back(vertex);
                    continue;
                }
                const auto next = static_cast<uint32_t>(m_mesh.Vertices.size() + Vertices.size());
                const auto [known, isNew] = moved.try_emplace(vertex, next);
                if (isNew) {
                    Vertices.push_back(m_mesh.Vertices[vertex]);
                    Vertices.back().Position += motions[corner];
                }
                Indices.push_back(known->second);
            }
        }
    }

    std::vector<Vertex> Vertices;  ///< they go behind those of the mesh, and so do the indices
    std::vector<uint32_t> Indices;

private:
    const Surface& m_surface;
    const RenderMesh& m_mesh;
};

}

void RenderMesh::AddCoarser(bool p_hasNeighbours) {
    constexpr float FIRST_ERROR = 0.02f, LAST_ERROR = 6;  // metres
    constexpr float STEP = 1.414f;
    constexpr float WORTH_IT = 0.88f;  // of the triangles of the finer version
    if (Indices.empty()) return;
    // Clothes lie a centimetre apart. With the whole error, lower layers would show as dark patches.
    const float share = Bones.empty() ? 1 : 0.3f;
    const bool swells = !p_hasNeighbours && Bones.empty() && BlendShapes.empty();
    const Surface surface(Vertices);
    Collector collector(surface, *this);
    for (SubMesh& part : SubMeshes) {
        const std::vector<Piece> pieces =
            PiecesOf(surface, std::span(Indices).subspan(part.FirstIndex, part.IndexCount));
        size_t finer = part.IndexCount;
        for (float error = FIRST_ERROR; error < LAST_ERROR; error *= STEP) {
            std::vector<std::vector<uint32_t>> coarse;
            size_t count = 0;
            for (const Piece& piece : pieces) {
                const float most = p_hasNeighbours ? error : piece.MostError(share * error, swells);
                coarse.push_back(piece.Simplified(most, p_hasNeighbours ? meshopt_SimplifyLockBorder : 0));
                count += coarse.back().size();
            }
            if (count == 0 || static_cast<float>(count) > WORTH_IT * static_cast<float>(finer)) continue;
            finer = count;
            part.Coarser.push_back({static_cast<uint32_t>(Indices.size() + collector.Indices.size()),
                                    static_cast<uint32_t>(finer), error});
            for (size_t i = 0; i < pieces.size(); ++i)
                collector.Add(pieces[i], coarse[i],
                              swells && pieces[i].IsRound() ? pieces[i].MostError(error, true) : 0);
        }
    }
    Vertices.insert(Vertices.end(), collector.Vertices.begin(), collector.Vertices.end());
    Indices.insert(Indices.end(), collector.Indices.begin(), collector.Indices.end());
    Vertices.shrink_to_fit();
    Indices.shrink_to_fit();
}

}
