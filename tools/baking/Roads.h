// A road is a chain of curves, a line of samples along them, and the paint of each sample. It is laid flat: the ground
// follows the road, and gives it its heights afterwards.
#pragma once
#include <map>

#include "core/systems/Contexts.h"
#include "data/realm/RoadDesign.h"

namespace Drovix::Roads {

/// A quadratic Bézier curve.
struct RoadCurve {
    RoadCurve(Vector3 p_start, Vector3 p_end)
        : StartNode(p_start), EndNode(p_end), ControlNode((p_start + p_end) / 2) {}
    Vector3 StartNode, EndNode, ControlNode;

    Vector3 GetBezierPoint(float p_t) const;
    /// Points that are about p_spacing apart, without the end of the curve.
    std::vector<Vector3> InterpolateCurve(float p_spacing) const;
    /// Bends it so that it goes through the point at p_t, which lies between 0 and 1.
    void WorldPointToControlNode(Vector3 p_point, float p_t);
};

/// A road that can be edited. A copy shares nothing with its original.
class SerializableRoad {
public:
    static constexpr float MESH_SAMPLE_SPACING = 4;

    SerializableRoad(Vector3 p_origin, Vector3 p_target, PaintNode p_defaultPaint);

    const std::vector<RoadCurve>& Curves() const { return m_curves; }
    const std::vector<Vector3>& MeshSamples() const { return m_meshSamples; }
    const std::vector<PaintNode>& PaintNodes() const { return m_paintNodes; }  ///< one for each sample
    /// Points on the whole road, from its first node to its last.
    std::vector<Vector3> InterpolateCurve(float p_spacing) const;
    Vector3 NearestPoint(Vector3 p_to) const;
    bool HasNode(Vector3 p_point) const;
    /// A node within p_range, or the point itself if there is none.
    Vector3 SnapPointToNode(Vector3 p_point, float p_range) const;

    /// Adds a curve to the end of the road if p_origin is the end, else to its start.
    void AddCap(Vector3 p_origin, Vector3 p_target);
    /// Inserts a node into the nearest curve, unless there is a node at that point already.
    void InsertNode(Vector3 p_target);
    /// The two nodes beside it become neighbours. Throws a ContentError if there is no such node, or if the road has
    /// only two.
    void RemoveNode(Vector3 p_node);
    void DragNode(Vector3 p_origin, Vector3 p_target);
    void MoveControlPoint(Vector3 p_point, size_t p_curve, float p_t);
    void TurnHalfAround(Vector3 p_center);
    void Paint(Vector3 p_point, BrushSettings p_brush);
    /// Paints the whole road with the same strength; a width with full strength.
    void PaintAll(BrushSettings p_brush);

private:
    void UpdateMesh();

    std::vector<RoadCurve> m_curves;
    std::vector<Vector3> m_meshSamples;
    std::vector<PaintNode> m_paintNodes;
};

/// The roads by their ids. Throws a ContentError that names the road.
std::map<std::string, SerializableRoad> LayRoads(const std::vector<RoadDesign>& p_designs, Vector2 p_center);

/// A stretch of one surface and width, as a landscape wants it.
struct Paving {
    PaintNode Paint;
    std::vector<Vector2> Points;
};
/// Each stretch begins where the one before it ends.
std::vector<Paving> PavingsOf(const SerializableRoad& p_road);

/// Keeps the first and the last sample, and between them each sample that is far enough from the last one kept.
std::vector<size_t> Resample(std::span<const Vector3> p_samples, float p_minDistance);

}

namespace Drovix::Realms::Roads::GD {

/// The data about a road that the game gets.
struct RoadGD {
    static constexpr float MIN_SAMPLES_DISTANCE = 25;

    RoadGD(std::string p_id, const Drovix::Roads::SerializableRoad& p_road);
    /// One entity for the road, and one for each run of samples with one preset.
    void AddDataToContext(GameContext& p_game) const;

    std::string RoadGUID;
    std::vector<Vector3> MeshSamples;
    std::vector<int32_t> Presets;
};

}
