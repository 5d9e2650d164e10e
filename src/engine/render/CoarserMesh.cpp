// Coarser versions of meshes. They use the vertices of the mesh itself, so bones, shapes and materials work as before.
#include <meshoptimizer.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <tuple>

#include "engine/render/RenderMesh.h"

namespace Drovix::Engine {
namespace {

/// The facets of flat parts share no vertices. This joins all vertices at one place that look alike, so that the mesh
/// has a connected surface. Where the colours differ, the surface has a seam, which stays in its place.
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

    float Thickness = 0;  ///< roughly: the side of a beam

    void Measure() {
        float volume = 0, area = 0;
        for (size_t i = 0; i < Corners.size(); i += 3) {
            const Vector3 a = Places[Corners[i]] - Places[0], b = Places[Corners[i + 1]] - Places[0],
                          c = Places[Corners[i + 2]] - Places[0];
            volume += Dot(a, Cross(b, c)) / 6;
            area += Cross(b - a, c - a).Length() / 2;
        }
        Thickness = 4 * std::abs(volume) / std::max(area, 1e-9f);
    }

    /// Adds the corners of fewer triangles, by their points.
    void Simplify(float p_error, uint32_t p_options, std::vector<uint32_t>& p_corners) const {
        const float* places = &Places[0].X;
        const float size = meshopt_simplifyScale(places, Places.size(), sizeof(Vector3));
        std::vector<uint32_t> fewer(Corners.size());
        fewer.resize(meshopt_simplify(fewer.data(), Corners.data(), Corners.size(), places, Places.size(),
                                      sizeof(Vector3), 0, p_error / std::max(size, 1e-9f), p_options, nullptr));
        for (const uint32_t corner : fewer) p_corners.push_back(Points[corner]);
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
            }
            piece.Corners.push_back(placeIn[point]);
        }
    }
    for (Piece& piece : pieces) piece.Measure();
    return pieces;
}

}

void RenderMesh::AddCoarser(bool p_hasNeighbours) {
    constexpr float ERRORS[] = {0.02f, 0.04f, 0.08f, 0.16f, 0.32f, 0.64f, 1.28f, 2.56f, 5.12f};  // metres
    constexpr float WORTH_IT = 0.85f;  // of the triangles of the finer version
    // A thin beam is seen from afar, and must not become thinner.
    constexpr float OF_THICKNESS = 0.3f;
    if (Indices.empty()) return;
    const Surface surface(Vertices);
    std::vector<uint32_t> coarse;
    for (SubMesh& part : SubMeshes) {
        const std::vector<Piece> pieces =
            PiecesOf(surface, std::span(Indices).subspan(part.FirstIndex, part.IndexCount));
        size_t finer = part.IndexCount;
        for (const float error : ERRORS) {
            coarse.clear();
            for (const Piece& piece : pieces)
                piece.Simplify(p_hasNeighbours ? error : std::min(error, OF_THICKNESS * piece.Thickness),
                               p_hasNeighbours ? meshopt_SimplifyLockBorder : 0, coarse);
            if (coarse.empty() || static_cast<float>(coarse.size()) > WORTH_IT * static_cast<float>(finer)) continue;
            finer = coarse.size();
            part.Coarser.push_back({static_cast<uint32_t>(Indices.size()), static_cast<uint32_t>(finer), error});
            for (size_t i = 0; i < coarse.size(); i += 3) {
                const Vector3 a = surface.Places[coarse[i]], b = surface.Places[coarse[i + 1]],
                              c = surface.Places[coarse[i + 2]];
                const Vector3 outward = Cross(b - a, c - a);
                for (size_t corner = i; corner < i + 3; ++corner)
                    Indices.push_back(surface.VertexFacing(coarse[corner], outward));
            }
        }
    }
    Vertices.shrink_to_fit();
    Indices.shrink_to_fit();
}

}
