/*
 * Builds roads from designs and turns them into what the landscape and the game take. LayRoads
 * goes through the designs in order: it draws or mirrors a chain of curves, edits its nodes, drags
 * its ends onto earlier roads and paints it. Each edit of the curves ends with UpdateMesh, which
 * samples the line anew and keeps one PaintNode for each sample, so paint is bound to a sample's
 * number and not to its place. PavingsOf cuts the samples into stretches of one look, while RoadGD
 * thins them out and creates entities from them.
 */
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

static Vector3 NearestOf(const std::vector<Vector3>& p_points, Vector3 p_to) {
    return std::ranges::min(p_points, {}, [&](Vector3 p_point) { return Distance(p_point, p_to); });
}

// Nodes are found by position with a tiny tolerance, so callers should pass a position taken from
// the road itself, as SnapPointToNode returns it.
static bool IsSameNode(Vector3 p_one, Vector3 p_other) { return Vector3Util::Approximately(p_one, p_other, 1e-10f); }

Vector3 RoadCurve::GetBezierPoint(float p_t) const {
    const float t = Clamp(p_t, 0, 1), rest = 1 - t;
    return StartNode * (rest * rest) + ControlNode * (2 * t * rest) + EndNode * (t * t);
}

std::vector<Vector3> RoadCurve::InterpolateCurve(float p_spacing) const {
    // The way over the ControlNode is at least as long as the curve, so the steps are no longer
    // than p_spacing on average. A straight curve of 10 with a spacing of 4 gets ceil(2.5) = 3
    // steps, at t = 0, 1/3 and 2/3.
    const float steps = std::ceil((Distance(StartNode, ControlNode) + Distance(ControlNode, EndNode)) / p_spacing);
    std::vector<Vector3> points;
    for (int i = 0; i < steps; ++i) points.push_back(GetBezierPoint(i / steps));
    return points;
}

// Solves the curve's formula for the ControlNode. At p_t = 0.5, a point 3 to the side of a
// straight line puts the ControlNode 3 / 0.5 = 6 to the side. At 0 or 1 the divisor would be 0.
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
    // Each curve leaves out its end, so the road's last node is added here. Thus there is at least
    // one point, even if the curves have no length.
    if (points.empty() || !IsSameNode(points.back(), m_curves.back().EndNode))
        points.push_back(m_curves.back().EndNode);
    return points;
}

Vector3 SerializableRoad::NearestPoint(Vector3 p_to) const { return NearestOf(InterpolateCurve(0.05f), p_to); }

// At the start, the new curve runs from p_target to the old first node, so that all curves still
// point the same way.
void SerializableRoad::AddCap(Vector3 p_origin, Vector3 p_target) {
    if (IsSameNode(p_origin, m_curves.back().EndNode))
        m_curves.emplace_back(p_origin, p_target);
    else
        m_curves.insert(m_curves.begin(), {p_target, m_curves.front().StartNode});
    UpdateMesh();
}

// Takes the first fit along the road, which need not be the nearest.
Vector3 SerializableRoad::SnapPointToNode(Vector3 p_point, float p_range) const {
    for (const RoadCurve& curve : m_curves)
        for (const Vector3 node : {curve.StartNode, curve.EndNode})
            if (Distance(node, p_point) <= p_range) return node;
    return p_point;
}

bool SerializableRoad::HasNode(Vector3 p_point) const {
    return IsSameNode(m_curves.back().EndNode, p_point) ||
           std::ranges::any_of(m_curves, [&](const RoadCurve& p_one) { return IsSameNode(p_one.StartNode, p_point); });
}

void SerializableRoad::InsertNode(Vector3 p_target) {
    if (HasNode(p_target)) return;
    const auto nearest = std::ranges::min_element(m_curves, {}, [&](const RoadCurve& p_curve) {
        return Distance(NearestOf(p_curve.InterpolateCurve(0.5f), p_target), p_target);
    });
    // Must be made before nearest gets its new EndNode, because it takes over the old one.
    const RoadCurve rest(p_target, nearest->EndNode);
    nearest->EndNode = p_target;
    m_curves.insert(nearest + 1, rest);
    UpdateMesh();
}

void SerializableRoad::RemoveNode(Vector3 p_node) {
    if (!HasNode(p_node)) throw ContentError("RemoveNodes: it has no node there");
    if (m_curves.size() == 1) throw ContentError("RemoveNodes: two nodes must be left");
    const auto after =
        std::ranges::find_if(m_curves, [&](const RoadCurve& p_one) { return IsSameNode(p_one.StartNode, p_node); });
    // The node exists, so if no curve starts there, it is the end of the road.
    if (after == m_curves.end()) {
        m_curves.pop_back();
    } else {
        // With the nodes A, B, C and D, removing B stretches the curve A-B to C and erases B-C.
        // Removing A only erases A-B.
        if (after != m_curves.begin()) std::prev(after)->EndNode = after->EndNode;
        m_curves.erase(after);
    }
    UpdateMesh();
}

// An inner node is stored twice, as the end of one curve and the start of the next. Both have to
// move, or the chain would break. The ControlNodes stay.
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

// Around the centre (50, 50), a node at (10, 20) goes to (90, 80). Lengths don't change, so the
// paint still fits the samples.
void SerializableRoad::TurnHalfAround(Vector3 p_center) {
    for (RoadCurve& curve : m_curves)
        for (Vector3* node : {&curve.StartNode, &curve.ControlNode, &curve.EndNode}) *node = p_center * 2 - *node;
    UpdateMesh();
}

// p_weight is 1 in the middle of the brush, 0 at its Range and negative beyond. With a Range of 10
// and a Strength of 0.5, a sample 4 away has the weight 0.6 and the share 0.3, so a width of 4
// becomes 5.2 under a brush of 8. Presets and bridges can't be blended: they switch at half the
// Range, whatever the Strength.
static void Interpolate(PaintNode& p_node, const BrushSettings& p_brush, float p_weight) {
    const float share = Clamp(p_brush.Strength * p_weight, 0, 1);
    switch (p_brush.Mode) {
        case PaintMode::RoadType:
            if (p_weight >= 0.5f) p_node.RoadPreset = p_brush.RoadPreset;
            return;
        case PaintMode::Bridges:
            if (p_weight > 0.5f) p_node.Bridge = p_brush.Bridge;
            return;
        case PaintMode::Width:
        case PaintMode::Smoothing:
            p_node.RoadWidth = Lerp(p_node.RoadWidth, p_brush.RoadWidth, share);
            return;
        case PaintMode::Details:
            for (size_t i = 0; i < p_node.Details.size(); ++i)
                p_node.Details[i] = Lerp(p_node.Details[i], p_brush.Details[i], share);
    }
}

void SerializableRoad::Paint(Vector3 p_point, BrushSettings p_brush) {
    const auto distance = [&](Vector3 p_sample) { return Distance(p_sample, p_point); };
    // Smoothing pulls the widths towards that of the sample nearest to the brush. It is read
    // before the loop, which changes the widths.
    if (p_brush.Mode == PaintMode::Smoothing)
        p_brush.RoadWidth =
            m_paintNodes[std::ranges::min_element(m_meshSamples, {}, distance) - m_meshSamples.begin()].RoadWidth;
    for (size_t i = 0; i < m_meshSamples.size(); ++i)
        Interpolate(m_paintNodes[i], p_brush, 1 - distance(m_meshSamples[i]) / p_brush.Range);
}

void SerializableRoad::PaintAll(BrushSettings p_brush) {
    if (p_brush.Mode == PaintMode::Width) p_brush.Strength = 1;
    for (PaintNode& node : m_paintNodes) Interpolate(node, p_brush, 1);
}

void SerializableRoad::UpdateMesh() {
    m_meshSamples = InterpolateCurve(MESH_SAMPLE_SPACING);
    // Surplus paint falls off the end, and new samples get the last paint. There is always one to
    // copy: the constructor gives the first, and a road has at least one sample.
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
    // The steps depend on their order: strokes come last, because each edit before them may change
    // the samples that they paint. A road is stored only when it is done, so a design can refer to
    // none but those above it. With MirrorOf it takes over that road's curves and paint, and its
    // own Nodes, Bends and Paint go unused.
    for (const RoadDesign& design : p_designs) try {
            if (design.Id.empty() || roads.contains(design.Id)) throw ContentError("each road needs an Id of its own");
            SerializableRoad road = design.MirrorOf.empty() ? Draw(design) : earlier(design.MirrorOf);
            if (!design.MirrorOf.empty()) road.TurnHalfAround(ToVector3XZ(p_center));
            for (const Vector2 node : design.RemoveNodes) road.RemoveNode(road.SnapPointToNode(ToVector3XZ(node), 1));
            for (const Vector2 node : design.InsertNodes) road.InsertNode(ToVector3XZ(node));
            const Vector3 start = road.Curves().front().StartNode, end = road.Curves().back().EndNode;
            if (!design.StartsOn.empty()) road.DragNode(start, earlier(design.StartsOn).NearestPoint(start));
            if (!design.EndsOn.empty()) road.DragNode(end, earlier(design.EndsOn).NearestPoint(end));
            for (const auto& [at, brush] : design.Strokes)
                at ? road.Paint(ToVector3XZ(*at), brush) : road.PaintAll(brush);
            roads.emplace(design.Id, std::move(road));
        } catch (const ContentError& error) {
            throw ContentError("road \"" + design.Id + "\": " + error.what());
        }
    return roads;
}

// The last sample stays even if it is close to the one before. Of samples at 0, 4, 8 and so on up
// to 28, a distance of 9 keeps those at 0, 12, 24 and 28.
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
    const auto lookOf = [&](size_t p_sample) {
        return std::tuple(paints[p_sample].RoadPreset, paints[p_sample].RoadWidth, paints[p_sample].Bridge);
    };
    std::vector<Paving> pavings;
    for (size_t first = 0, last = 0; first + 1 < samples.size(); first = last) {
        while (last + 1 < samples.size() && lookOf(last) == lookOf(first)) ++last;
        if (paints[first].Bridge) continue;
        // The whole stretch gets the Details of its first sample, as lookOf doesn't compare them.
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

/// Creates an entity in the middle of the points. Its area of interest reaches as far as they do, and p_margin farther.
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
    // Unlike pavings, runs share no sample: the presets 1, 1, 2 give the samples 0 to 1, then
    // sample 2 alone.
    for (size_t first = 0, end = 0; first < MeshSamples.size(); first = end) {
        while (end < MeshSamples.size() && Presets[end] == Presets[first]) ++end;
        const std::vector<Vector3> run(MeshSamples.begin() + first, MeshSamples.begin() + end);
        GameEntity& part = CreateAround(p_game, run, 5);
        part.Add<RoadPart>({RoadGUID, run, Presets[first], part.Get<Networking::NetworkAreaOfInterest>().Value});
    }
}

}
