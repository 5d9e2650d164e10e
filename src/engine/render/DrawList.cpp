#include "engine/render/DrawList.h"

#include <algorithm>
#include <tuple>

#include "engine/Loop.h"
#include "engine/input/Screen.h"
#include "engine/render/Lighting.h"
#include "engine/render/Renderer.h"

namespace Drovix::Engine {

/// A thing is left out when its radius is a smaller share of half the picture's height, at a detail bias of 1.
static constexpr float SMALLEST_SHARE = 0.012f;
/// Coarser triangles may be so many pixels away from the true surface, at a detail bias of 1.
static constexpr float UNSEEN_PIXELS = 2;
/// With the bias of the preset "Low", people would lose their smile right before the player's eyes, and their skin
/// would show through their clothes.
static constexpr float LEAST_BIAS_OF_SIMPLE = 1.2f;

Viewpoint Viewpoint::Of(const Camera& p_camera, float p_aspect) {
    static uint64_t s_moments = 0;
    return {&p_camera, p_camera.Pose(), p_camera.WorldToClip(p_aspect), p_aspect, ++s_moments};
}

void DrawList::Gather(const Viewpoint& p_view, DrawList* p_shadows, const Matrix4& p_sun) {
    s_lastFrame = FrameCount();
    Begin(p_view, p_view.WorldToClip, false);
    if (p_shadows) p_shadows->Begin(p_view, p_sun, true);
    // A renderer that is asked reads much of its own memory. The list of all is made first, so that the processor
    // fetches the memory of several renderers at once, and doesn't wait for each.
    static std::vector<Renderer*> s_shown;  // keeps its memory
    s_shown.clear();
    Renderer::ForEachShown([](Renderer& p_renderer) { s_shown.push_back(&p_renderer); });
    for (Renderer* renderer : s_shown) {
        if (p_shadows) p_shadows->Ask(*renderer);
        Ask(*renderer);
    }
    Finish();
    if (p_shadows) p_shadows->Finish();
}

/// The way through all that a parallel projection sees, from its front to its back.
static Vector3 DepthOf(const Matrix4& p_projection) {
    const auto& [x, y, z, place] = p_projection.Columns;
    const Vector3 slope{x[2], y[2], z[2]};
    return slope * (2 / slope.SqrLength());
}

void DrawList::Begin(const Viewpoint& p_view, const Matrix4& p_projection, bool p_isForShadows) {
    const CameraSettings& camera = p_view.Source->Get();
    m_view = p_view;
    m_isForShadows = p_isForShadows;
    m_frustum = Frustum(p_projection);
    if (p_isForShadows) m_casting = Frustum(p_view.WorldToClip).ReachedBy(DepthOf(p_projection));
    const float halfHeight = camera.OrthographicSize > 0 ? 0 : std::tan(camera.FieldOfView * DEGREES_TO_RADIANS / 2);
    const float bias = std::max(Quality().DetailBias, 0.01f);
    const float unseen = UNSEEN_PIXELS * 2 * halfHeight / (Screen::Height() * Quality().RenderScale);
    Walk({.Eye = p_view.Pose.Position,
          .SmallestRatio = SMALLEST_SHARE * halfHeight / bias,
          .UnseenError = unseen / bias,
          .SimpleError = unseen / std::max(bias, LEAST_BIAS_OF_SIMPLE)});
    m_standing = Between(m_steps.Before, m_steps.Now);
    m_bucketCount = 0;
    m_bucketOf.clear();
    m_items.clear();
    m_gatheredInstances.clear();
    m_gatheredCorners.clear();
    BoneRows.clear();
}

void DrawList::Ask(Renderer& p_renderer) {
    const CameraSettings& camera = m_view.Source->Get();
    const int32_t layer = p_renderer.Owner().Layer() & 31;
    if (!camera.CullingMask.Contains(layer)) return;
    m_layerDistance = camera.LayerCullDistances[layer];
    m_passage = m_standing;
    m_isInFront = false;
    p_renderer.AddTo(*this);
}

void DrawList::Finish() {
    Instances.clear();
    FinishOpaque();
    FinishTransparent();
}

constexpr double STEP_SECONDS = 0.25;
constexpr float JUMP = 5;  // metres: a cut, or another camera in the same place of the memory

/// The camera's standpoint advances in steps, and things go over from what they were at the last one. So nobody sees
/// them change, and nothing is half faded while the camera stands still.
void DrawList::Walk(const Standpoint& p_here) {
    constexpr size_t MOST_CAMERAS = 16;
    static uint64_t s_steps = 0;
    const double now = GameTime();
    if (m_walks.size() > MOST_CAMERAS) m_walks.clear();  // most of them have gone
    const auto [known, isNew] = m_walks.try_emplace(m_view.Source);
    Steps& steps = known->second;
    // In two cases, things change at once although the camera has not jumped. Two pictures without time between them
    // are no motion: somebody takes them one by one. And with another preset, nearly everything changes: to draw it all
    // twice would take a slow machine 0.2 s.
    const float bias = Quality().DetailBias;
    const bool isCut = (now <= steps.SeenAt && steps.Seen != p_here) || steps.DetailBias != bias;
    if (isNew || isCut || Distance(p_here.Eye, steps.Now.Eye) > JUMP)
        steps = {.Before = p_here, .Now = p_here, .Start = now, .Number = ++s_steps};
    else if (now - steps.Start >= STEP_SECONDS)
        steps = {.Before = steps.Now, .Now = p_here, .Start = now, .Number = ++s_steps, .Last = steps.Number};
    steps.Seen = p_here;
    steps.SeenAt = now;
    steps.DetailBias = bias;
    m_steps = steps;
}

DrawList::Passage DrawList::Between(const Standpoint& p_before, const Standpoint& p_now) const {
    const bool isOver = m_isForShadows || p_before == p_now;
    const auto share = static_cast<float>((GameTime() - m_steps.Start) / STEP_SECONDS);
    return {p_before, p_now, isOver ? 1 : Clamp(share, 0.01f, 1)};
}

/// A thing that has moved looks as if the eye had moved the other way. So what a player holds, and what runs beside
/// him, doesn't change at all.
void DrawList::Follow(Trail& p_trail, Vector3 p_place) {
    if (m_isForShadows) return;
    // This limit is higher than that of the eye: a fast player's eye must jump first, and take the player's things with
    // it.
    const bool hasJumped = Distance(p_place, p_trail.Now) > 2 * JUMP;
    if (p_trail.Step != m_steps.Number || hasJumped) {
        const bool hasWalked = p_trail.Step == m_steps.Last && !hasJumped;
        p_trail = {m_steps.Number, hasWalked ? p_trail.Now : p_place, p_place};
    }
    Standpoint before = m_steps.Before, now = m_steps.Now;
    before.Eye += p_place - p_trail.Before;
    now.Eye += p_place - p_trail.Now;
    m_passage = Between(before, now);
}

bool DrawList::IsNear(const Sphere& p_reach, float p_maxDistance, const Standpoint& p_from) const {
    const Vector3 away = p_reach.Center - p_from.Eye;
    const float distance = away.Length();
    if (p_reach.Radius < distance * p_from.SmallestRatio) return false;
    if (p_maxDistance > 0 && distance - p_reach.Radius > p_maxDistance) return false;
    if (m_layerDistance <= 0) return true;
    const float counted = m_view.Source->Get().CullsSpherically ? distance : Dot(away, m_view.Pose.Z);
    return counted - p_reach.Radius <= m_layerDistance;
}

float DrawList::ShareSeen(const Sphere& p_reach, float p_maxDistance) const {
    if (!m_frustum.Touches(p_reach) || (m_isForShadows && !m_casting.Touches(p_reach))) return 0;
    const auto& [before, now, share] = m_passage;
    const bool isNear = IsNear(p_reach, p_maxDistance, now);
    if (share == 1 || isNear == IsNear(p_reach, p_maxDistance, before)) return isNear ? 1 : 0;
    return isNear ? share : -share;
}

float DrawList::ShareSimple(float p_error, Vector3 p_place) const {
    if (m_isForShadows) return 1;
    const auto& [before, now, share] = m_passage;
    const auto hides = [&](const Standpoint& p_from) {
        return p_error <= Distance(p_place, p_from.Eye) * p_from.SimpleError;
    };
    const bool isSimple = hides(now);
    if (share == 1 || isSimple == hides(before)) return isSimple ? 1 : 0;
    return isSimple ? share : -share;
}

static bool IsMirrored(const Matrix& p_frame) { return Dot(Cross(p_frame.X, p_frame.Y), p_frame.Z) < 0; }

void DrawList::AddMesh(Looks p_looks, const RenderMesh& p_mesh, const Matrix& p_pose, Color p_tint, float p_share,
                       std::span<const Rows> p_bones, std::span<const SubMesh> p_parts) {
    const std::span<const SubMesh> parts = p_parts.empty() ? p_mesh.SubMeshes : p_parts;
    Batch batch{.Mesh = &p_mesh,
                .IsMirrored = IsMirrored(p_pose),
                .IsInFront = m_isInFront,
                .FirstBoneRow = p_bones.empty() ? 0 : static_cast<uint32_t>(BoneRows.size()),
                .BoneRows = static_cast<uint32_t>(3 * p_bones.size()),
                .First = static_cast<uint32_t>(m_gatheredInstances.size()),
                .Count = 1};
    m_gatheredInstances.push_back({RowsOf(p_pose), p_tint});
    for (const Rows& bone : p_bones) BoneRows.insert(BoneRows.end(), bone.begin(), bone.end());
    const bool cullsParts = parts.size() > 1 && p_bones.empty();
    const Sphere whole = Sphere::Around(p_mesh.Box, p_pose);
    for (size_t i = 0; i < parts.size(); ++i) {
        batch.Part = &parts[i];
        const Sphere reach = cullsParts ? Sphere::Around(batch.Part->Box, p_pose) : whole;
        if (cullsParts && !m_frustum.Touches(reach)) continue;
        batch.Look = p_looks[std::min(i, p_looks.size() - 1)];
        batch.Map = batch.Part->BaseMap.get();
        const float distance = Distance(reach.Center, m_view.Pose.Position);
        const auto trianglesFrom = [&](Standpoint p_from) {
            if (!p_bones.empty()) p_from.UnseenError = p_from.SimpleError;
            return TrianglesFrom(p_from, *batch.Part, reach, p_pose.X.Length());
        };
        const auto& [from, to, share] = m_passage;
        const bool canFade = share < 1 && batch.Look->Blend == EBlend::Opaque;
        batch.Triangles = trianglesFrom(p_share < 0 ? from : to);
        if (batch.Look->Blend != EBlend::Opaque) {
            if (!m_isForShadows) m_items.push_back({batch, 0, distance});
        } else if (p_share != 1) {
            AddFading(batch, distance, p_share);
        } else if (const Triangles before = canFade ? trianglesFrom(from) : batch.Triangles;
                   before != batch.Triangles) {
            AddFading(batch, distance, share);
            batch.Triangles = before;
            AddFading(batch, distance, -share);
        } else {
            AddOpaque(batch, distance);
        }
    }
}

void DrawList::AddMeshes(Looks p_looks, const RenderMesh& p_mesh, std::span<const MeshInstance> p_instances,
                         std::span<const Sphere> p_reaches, float p_maxDistance) {
    const SubMesh& part = p_mesh.SubMeshes[0];
    Batch batch{.Look = p_looks[0], .Map = part.BaseMap.get(), .Mesh = &p_mesh, .Part = &part, .Count = 1};
    const bool isPlain = p_mesh.SubMeshes.size() == 1 && batch.Look->Blend == EBlend::Opaque && Quality().IsBatching;
    const auto& [before, now, passed] = m_passage;
    bool isKnown = false;
    for (size_t i = 0; i < p_instances.size(); ++i) {
        const Sphere& reach = p_reaches[i];
        const float share = ShareSeen(reach, p_maxDistance);
        if (share == 0) continue;
        const MeshInstance& thing = p_instances[i];
        const auto trianglesFrom = [&](const Standpoint& p_from) {
            return TrianglesFrom(p_from, part, reach, thing.Pose.X.Length());
        };
        const Triangles triangles = trianglesFrom(now);
        const bool isFading = share != 1 || (passed < 1 && triangles != trianglesFrom(before));
        if (!isPlain || isFading || IsMirrored(thing.Pose)) {
            AddMesh(p_looks, p_mesh, thing.Pose, thing.Tint, share);
            isKnown = false;
            continue;
        }
        if (!isKnown || triangles != batch.Triangles) {
            batch.Triangles = triangles;
            m_lastBucket = BucketFor(batch);
            isKnown = true;
        }
        m_buckets[m_lastBucket].Members.emplace_back(Distance(reach.Center, m_view.Pose.Position),
                                                     static_cast<uint32_t>(m_gatheredInstances.size()));
        m_gatheredInstances.push_back({RowsOf(thing.Pose), thing.Tint});
    }
}

/// Returns the coarsest triangles that nobody can tell from the true surface.
DrawList::Triangles DrawList::TrianglesFrom(const Standpoint& p_from, const SubMesh& p_part, const Sphere& p_reach,
                                            float p_scale) {
    const float unseen = (Distance(p_reach.Center, p_from.Eye) - p_reach.Radius) * p_from.UnseenError;
    Triangles triangles{p_part.FirstIndex, p_part.IndexCount};
    for (const auto& [first, count, error] : p_part.Coarser) {
        if (error * p_scale > unseen) break;
        triangles = {first, count};
    }
    return triangles;
}

void DrawList::AddFading(Batch p_batch, float p_distance, float p_share) {
    Instance instance = m_gatheredInstances[p_batch.First];
    instance.Tint.A = p_share;
    p_batch.IsFading = true;
    p_batch.First = static_cast<uint32_t>(m_gatheredInstances.size());
    m_gatheredInstances.push_back(instance);
    AddOpaque(p_batch, p_distance);
}

DrawList::Kind DrawList::KindOf(const Batch& p_batch) {
    return {p_batch.Part,       p_batch.Triangles.FirstIndex,
            p_batch.Look,       p_batch.Map,
            p_batch.IsMirrored, p_batch.IsFading,
            p_batch.IsInFront,  p_batch.Masking};
}

size_t DrawList::KindHash::operator()(const Kind& p_kind) const {
    const auto mixed = [](const auto& p_value) { return std::hash<std::decay_t<decltype(p_value)>>()(p_value); };
    return mixed(std::get<0>(p_kind)) * 31 + mixed(std::get<1>(p_kind)) * 17 + mixed(std::get<2>(p_kind));
}

/// Bones belong to a draw call, so what has bones is drawn alone.
static bool IsAlone(const DrawList::Batch& p_batch) {
    return p_batch.BoneRows > 0 || p_batch.Custom || !Quality().IsBatching;
}

bool DrawList::CanJoin(const Batch& p_left, const Batch& p_right) {
    return !IsAlone(p_left) && !IsAlone(p_right) && KindOf(p_left) == KindOf(p_right);
}

size_t DrawList::BucketFor(const Batch& p_batch) {
    // Renderers of one kind mostly follow each other, so the last bucket is tried first.
    if (m_lastBucket < m_bucketCount && CanJoin(m_buckets[m_lastBucket].What, p_batch)) return m_lastBucket;
    if (!IsAlone(p_batch)) {
        const auto [known, isNew] = m_bucketOf.try_emplace(KindOf(p_batch), m_bucketCount);
        if (!isNew) return known->second;
    }
    if (++m_bucketCount > m_buckets.size()) m_buckets.emplace_back();
    m_buckets[m_bucketCount - 1].What = p_batch;
    m_buckets[m_bucketCount - 1].Members.clear();
    return m_bucketCount - 1;
}

void DrawList::AddOpaque(const Batch& p_batch, float p_distance) {
    m_lastBucket = BucketFor(p_batch);
    m_buckets[m_lastBucket].Members.emplace_back(p_distance, p_batch.First);
}

std::span<Vertex> DrawList::AddQuads(size_t p_count, const Material& p_material, Texture* p_map,
                                     const Layering& p_layering) {
    const auto first = static_cast<uint32_t>(m_gatheredCorners.size()), count = static_cast<uint32_t>(4 * p_count);
    m_gatheredCorners.resize(first + count);
    m_items.push_back({{.Look = &p_material,
                        .Map = p_map,
                        .IsInFront = m_isInFront,
                        .Masking = p_layering.Masking,
                        .First = first,
                        .Count = count},
                       p_layering.Order,
                       Distance(p_layering.Center, m_view.Pose.Position)});
    return std::span(m_gatheredCorners).subspan(first);
}

void DrawList::AddCustom(ICustomDraw& p_draw, const Layering& p_layering) {
    if (m_isForShadows) return;
    m_items.push_back({{.Custom = &p_draw, .Masking = p_layering.Masking},
                       p_layering.Order,
                       Distance(p_layering.Center, m_view.Pose.Position)});
}

/// Sorts things from near to far: those behind others are then not shaded. Among figures at about the same distance,
/// those with the same material follow each other, so that the device gets it once.
void DrawList::FinishOpaque() {
    m_bucketOrder.clear();
    for (uint32_t i = 0; i < m_bucketCount; ++i) {
        if (!m_isForShadows) std::ranges::sort(m_buckets[i].Members);
        m_buckets[i].Nearest = m_buckets[i].Members.front().first;
        m_bucketOrder.push_back(i);
    }
    std::ranges::sort(m_bucketOrder, {}, [&](uint32_t p_index) {
        constexpr float METRES_TOGETHER = 8;
        const Bucket& bucket = m_buckets[p_index];
        const bool isFigure = bucket.What.BoneRows > 0;
        return std::tuple(bucket.What.Look->ShowsThroughWalls, !isFigure,
                          isFigure ? std::floor(bucket.Nearest / METRES_TOGETHER) : 0,
                          isFigure ? bucket.What.Look : nullptr, bucket.Nearest);
    });
    Opaque.clear();
    for (const uint32_t index : m_bucketOrder) {
        Batch& batch = Opaque.emplace_back(m_buckets[index].What);
        batch.First = static_cast<uint32_t>(Instances.size());
        batch.Count = static_cast<uint32_t>(m_buckets[index].Members.size());
        for (const auto& [distance, place] : m_buckets[index].Members) Instances.push_back(m_gatheredInstances[place]);
    }
}

void DrawList::FinishTransparent() {
    std::ranges::sort(m_items, {}, [](const Item& p_item) {
        return std::tuple(p_item.What.Masking != EMasking::IsMask, p_item.Order, -p_item.Distance, p_item.What.First,
                          p_item.What.Part);
    });
    Transparent.clear();
    Corners.clear();
    for (const Item& item : m_items) {
        const Batch& what = item.What;
        if (Transparent.empty() || !CanJoin(Transparent.back(), what)) {
            Transparent.push_back(what);
            Transparent.back().First = static_cast<uint32_t>(what.Mesh ? Instances.size() : Corners.size());
            Transparent.back().Count = 0;
        }
        Transparent.back().Count += what.Count;
        if (what.Mesh)
            Instances.push_back(m_gatheredInstances[what.First]);
        else
            std::copy_n(m_gatheredCorners.begin() + what.First, what.Count, std::back_inserter(Corners));
    }
}

}
