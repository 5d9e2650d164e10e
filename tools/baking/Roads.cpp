#include "tools/baking/Roads.h"

#include "core/assets/ContentError.h"
#include "core/components/TransformComponents.h"
#include "core/math/Vectors.h"
#include "data/net/Connections.h"
#include "data/realm/GameDesign.h"

namespace Drovix::Roads {

using Assets::ContentError;
using Vector2Util::ToVector2XZ;
using Vector2Util::ToVector3XZ;

static bool IsSameNode(Vector3 p_one, Vector3 p_other) { return Vector3Util::Approximately(p_one, p_other, 1e-10f); }

Vector3 RoadCurve::GetBezierPoint(float p_t) const {
    const float t = Clamp(p_t, 0, 1), rest = 1 - t;
    return StartNode * (rest * rest) + ControlNode * (2 * t * rest) + EndNode * (t * t);
}

std::vector<Vector3> RoadCurve::InterpolateCurve(float p_spacing) const {
    const float steps = std::ceil((Distance(StartNode, ControlNode) + Distance(ControlNode, EndNode)) / p_spacing);
    std::vector<Vector3> points;
    for (int i = 0; i < steps; ++i) points.push_back(GetBezierPoint(i / steps));
    return points;
}

void RoadCurve::WorldPointToControlNode(Vector3 p_point, float p_t) {
    const float rest = 1 - p_t;
    ControlNode = (p_point - StartNode * (rest * rest) - EndNode * (p_t * p_t)) / (2 * p_t * rest);
}

SerializableRoad::SerializableRoad(Vector3 p_origin, Vector3 p_target, PaintNode p_defaultPaint)
    : m_curves{{p_origin, p_target}}, m_paintNodes{p_defaultPaint} {
    UpdateMesh();
}

std::vector<Vector3> SerializableRoad::InterpolateCurve(float p_spacing) const {
    std::vector<Vector3> points;
    for (const RoadCurve& curve : m_curves) std::ranges::copy(curve.InterpolateCurve(p_spacing), back_inserter(points));
    if (points.empty() || !IsSameNode(points.back(), m_curves.back().EndNode))
        points.push_back(m_curves.back().EndNode);
    return points;
}

Vector3 SerializableRoad::NearestPoint(Vector3 p_to) const {
    return std::ranges::min(InterpolateCurve(0.05f), {}, [&](Vector3 p_point) { return Distance(p_point, p_to); });
}

void SerializableRoad::AddCap(Vector3 p_origin, Vector3 p_target) {
    if (IsSameNode(p_origin, m_curves.back().EndNode))
        m_curves.emplace_back(p_origin, p_target);
    else
        m_curves.insert(m_curves.begin(), {p_target, m_curves.front().StartNode});
    UpdateMesh();
}

void SerializableRoad::DragNode(Vector3 p_origin, Vector3 p_target) {
    for (RoadCurve& curve : m_curves)
        for (Vector3* node : {&curve.StartNode, &curve.EndNode})
            if (IsSameNode(*node, p_origin)) *node = p_target;
    UpdateMesh();
}

void SerializableRoad::MoveControlPoint(Vector3 p_point, size_t p_curve, float p_t) {
    m_curves.at(p_curve).WorldPointToControlNode(p_point, p_t);
    UpdateMesh();
}

void SerializableRoad::TurnHalfAround(Vector3 p_center) {
    for (RoadCurve& curve : m_curves)
        for (Vector3* node : {&curve.StartNode, &curve.ControlNode, &curve.EndNode}) *node = p_center * 2 - *node;
    UpdateMesh();
}

void SerializableRoad::Paint(Vector3 p_point, const BrushSettings& p_brush) {
    for (size_t i = 0; i < m_meshSamples.size(); ++i) {
        const float weight = 1 - Distance(m_meshSamples[i], p_point) / p_brush.Range;
        PaintNode& node = m_paintNodes[i];
        if (p_brush.Mode == PaintMode::RoadType && weight >= 0.5f) node.RoadPreset = p_brush.RoadPreset;
        if (p_brush.Mode == PaintMode::Bridges && weight > 0.5f) node.Bridge = p_brush.Bridge;
        if (p_brush.Mode == PaintMode::Width && weight > 0)
            node.RoadWidth = Lerp(node.RoadWidth, p_brush.RoadWidth, Clamp(p_brush.Strength * weight, 0, 1));
    }
}

void SerializableRoad::UpdateMesh() {
    m_meshSamples = InterpolateCurve(MESH_SAMPLE_SPACING);
    m_paintNodes.resize(m_meshSamples.size(), PaintNode(m_paintNodes.back()));
}

static SerializableRoad Draw(const RoadDesign& p_design) {
    const std::vector<Vector3> nodes = Vector2Util::ToVector3XZList(p_design.Nodes);
    if (nodes.size() < 2) throw ContentError("it needs two Nodes at least");
    if (!p_design.Bends.empty() && p_design.Bends.size() != nodes.size() - 1)
        throw ContentError("it needs one of its Bends for each two Nodes, or none");
    SerializableRoad road(nodes[0], nodes[1], p_design.Paint);
    for (size_t i = 2; i < nodes.size(); ++i) road.AddCap(nodes[i - 1], nodes[i]);
    for (size_t i = 0; i < p_design.Bends.size(); ++i) road.MoveControlPoint(ToVector3XZ(p_design.Bends[i]), i, 0.5f);
    return road;
}

std::map<std::string, SerializableRoad> LayRoads(const std::vector<RoadDesign>& p_designs, Vector2 p_center) {
    std::map<std::string, SerializableRoad> roads;
    const auto earlier = [&](const std::string& p_id) -> const SerializableRoad& {
        if (!roads.contains(p_id)) throw ContentError("no road before it is \"" + p_id + "\"");
        return roads.at(p_id);
    };
    for (const RoadDesign& design : p_designs) try {
            if (design.Id.empty() || roads.contains(design.Id)) throw ContentError("each road needs an Id of its own");
            SerializableRoad road = design.MirrorOf.empty() ? Draw(design) : earlier(design.MirrorOf);
            if (!design.MirrorOf.empty()) road.TurnHalfAround(ToVector3XZ(p_center));
            const Vector3 start = road.Curves().front().StartNode, end = road.Curves().back().EndNode;
            if (!design.StartsOn.empty()) road.DragNode(start, earlier(design.StartsOn).NearestPoint(start));
            if (!design.EndsOn.empty()) road.DragNode(end, earlier(design.EndsOn).NearestPoint(end));
            for (const RoadStroke& stroke : design.Strokes) road.Paint(ToVector3XZ(stroke.At), stroke.Brush);
            roads.emplace(design.Id, std::move(road));
        } catch (const ContentError& error) {
            throw ContentError("road \"" + design.Id + "\": " + error.what());
        }
    return roads;
}

std::vector<size_t> Resample(std::span<const Vector3> p_samples, float p_minDistance) {
    if (p_samples.empty()) return {};
    std::vector<size_t> kept{0};
    for (size_t i = 1; i + 1 < p_samples.size(); ++i)
        if (Distance(p_samples[i], p_samples[kept.back()]) > p_minDistance) kept.push_back(i);
    kept.push_back(p_samples.size() - 1);
    return kept;
}

std::vector<Paving> PavingsOf(const SerializableRoad& p_road) {
    // The landscape draws a smooth line through them, and each of its corners is measured against every piece of that.
    constexpr float SPACING = 9;
    const std::span<const Vector3> samples = p_road.MeshSamples();
    const std::vector<PaintNode>& paints = p_road.PaintNodes();
    std::vector<Paving> pavings;
    for (size_t first = 0, last = 0; first + 1 < samples.size(); first = last) {
        while (last + 1 < samples.size() && paints[last] == paints[first]) ++last;
        if (paints[first].Bridge) continue;
        Paving& paving = pavings.emplace_back(Paving{paints[first], {}});
        for (const size_t i : Resample(samples.subspan(first, last - first + 1), SPACING))
            paving.Points.push_back(ToVector2XZ(samples[first + i]));
    }
    return pavings;
}

}

namespace Drovix::Realms::Roads::GD {

RoadGD::RoadGD(std::string p_id, const Drovix::Roads::SerializableRoad& p_road) : RoadGUID(std::move(p_id)) {
    for (const size_t i : Drovix::Roads::Resample(p_road.MeshSamples(), MIN_SAMPLES_DISTANCE)) {
        MeshSamples.push_back(p_road.MeshSamples()[i]);
        Presets.push_back(p_road.PaintNodes()[i].RoadPreset);
    }
}

/// In the middle of the points, and of interest as far as they reach and that much farther.
static GameEntity& CreateAround(GameContext& p_game, std::span<const Vector3> p_points, float p_margin) {
    Vector3 center;
    for (const Vector3 point : p_points) center += point / p_points.size();
    float reach = 0;
    for (const Vector3 point : p_points) reach = std::max(reach, Distance(point, center));
    GameEntity& entity = p_game.CreateEntity();
    entity.Add<Transforms::Position>({center});
    entity.Add<Transforms::Rotation>({Quaternion::IDENTITY});
    entity.Add<Networking::NetworkAreaOfInterest>({reach + p_margin, false});
    return entity;
}

void RoadGD::AddDataToContext(GameContext& p_game) const {
    if (RoadGUID.empty() || MeshSamples.empty()) return;
    CreateAround(p_game, MeshSamples, 10).Add<Road>({RoadGUID});
    for (size_t first = 0, end = 0; first < MeshSamples.size(); first = end) {
        while (end < MeshSamples.size() && Presets[end] == Presets[first]) ++end;
        const std::vector<Vector3> run(MeshSamples.begin() + first, MeshSamples.begin() + end);
        GameEntity& part = CreateAround(p_game, run, 5);
        part.Add<RoadPart>({RoadGUID, run, Presets[first], part.Get<Networking::NetworkAreaOfInterest>().Value});
    }
}

}
