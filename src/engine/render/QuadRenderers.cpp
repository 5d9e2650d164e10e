/*
 * Builds ribbons and sprites as quads in a DrawList. Lines take their points from the settings,
 * while trails collect them in OnLateUpdate and let them expire; both then go through AddRibbon.
 * Sprites are a single quad, along the object's axes or the camera's. None of them is drawn into
 * shadow lists.
 */
#include "engine/render/QuadRenderers.h"

#include "engine/Loop.h"

namespace Drovix::Engine {

const std::shared_ptr<Material>& PlainQuadMaterial(const char* p_shape) {
    // The map is never destroyed, so the references handed out stay valid until the program ends;
    // later entries don't move earlier ones. Null shares the key of the empty string.
    static auto& materials = *new std::map<std::string, std::shared_ptr<Material>>;
    std::shared_ptr<Material>& material = materials[p_shape ? p_shape : ""];
    if (material) return material;
    material = std::make_shared<Material>(MaterialSettings{"Unlit", EBlend::Transparent, true});
    if (p_shape) material->Keywords = {p_shape};
    return material;
}

Vertex* PutQuad(Vertex* p_corners, Vector3 p_center, Vector3 p_right, Vector3 p_up, Color p_color) {
    // Maps 0 and 1 to -1 and +1, so p_right and p_up are half the width and half the height.
    for (const Vector2 uv : {Vector2{0, 0}, {0, 1}, {1, 1}, {1, 0}})
        *p_corners++ = {p_center + p_right * (2 * uv.X - 1) + p_up * (2 * uv.Y - 1), UP, uv, Color32::From(p_color)};
    return p_corners;
}

static void AddRibbon(DrawList& p_list, const Material& p_material, std::span<const Vector3> p_points,
                      const auto& p_settings) {
    if (p_points.size() < 2 || p_list.IsForShadows()) return;
    const size_t last = p_points.size() - 1;
    const auto cornerAt = [&](size_t p_index, float p_side) {
        const float share = static_cast<float>(p_index) / static_cast<float>(last);
        // Runs from the previous point to the next, or from the point itself at the ends.
        // Neighbouring quads thus compute the same corners at their common point, and the ribbon
        // has no gaps at bends.
        const Vector3 along = p_points[std::min(p_index + 1, last)] - p_points[p_index > 0 ? p_index - 1 : 0];
        const Vector3 aside = Cross(p_points[p_index] - p_list.View().Pose.Position, along).Normalized();
        const float width = Lerp(p_settings.StartWidth, p_settings.EndWidth, share);
        return Vertex{p_points[p_index] + aside * (width * (p_side - 0.5f)),
                      UP,
                      {share, p_side},
                      Color32::From(Mix(p_settings.StartColor, p_settings.EndColor, share))};
    };
    Vertex* corner = p_list.AddQuads(last, p_material, nullptr, {p_points[last / 2]}).data();
    for (size_t i = 0; i < last; ++i)
        for (const Vertex& one : {cornerAt(i, 0), cornerAt(i, 1), cornerAt(i + 1, 1), cornerAt(i + 1, 0)})
            *corner++ = one;
}

void LineRenderer::AddTo(DrawList& p_list) { AddRibbon(p_list, *SharedMaterial(), Get().Points, Get()); }

void TrailRenderer::AddTo(DrawList& p_list) { AddRibbon(p_list, *SharedMaterial(), m_points, Get()); }

void TrailRenderer::Clear() {
    m_points.clear();
    m_times.clear();
}

void TrailRenderer::OnDisable() {
    AQuadRenderer::OnDisable();
    Clear();
}

void TrailRenderer::OnLateUpdate() {
    // Both lists have the newest entry first and must change together, so the expired ones are all
    // at the back.
    while (!m_times.empty() && GameTime() - m_times.back() > Get().Time) {
        m_times.pop_back();
        m_points.pop_back();
    }
    MarkPlace();
}

void TrailRenderer::MarkPlace() {
    const Vector3 place = Owner().WorldPosition();
    // Without emission, the points that are there still age away in OnLateUpdate.
    if (!IsEmitting || (!m_points.empty() && Distance(place, m_points[0]) < Get().MinDistance)) return;
    m_points.insert(m_points.begin(), place);
    m_times.push_front(GameTime());
}

void SpriteRenderer::OnSet() {
    AQuadRenderer::OnSet();
    // AddTo fetches the picture again when it next needs it, as the settings may name another.
    m_picture.reset();
}

void SpriteRenderer::AddTo(DrawList& p_list) {
    const SpriteSettings& settings = Get();
    const Matrix& pose = Owner().WorldMatrix();
    const Matrix& eye = p_list.View().Pose;
    // A sprite that faces the camera keeps the object's scale, which is the length of its axes.
    const Vector3 right = (settings.FacesCamera ? eye.X * pose.X.Length() : pose.X) * (settings.Size.X / 2);
    const Vector3 up = (settings.FacesCamera ? eye.Y * pose.Y.Length() : pose.Y) * (settings.Size.Y / 2);
    // The radius is half the diagonal: for a size of 3 by 4 at scale 1, it is 2.5.
    if (p_list.IsForShadows() || !p_list.Sees({pose.Position, (right + up).Length()})) return;
    if (settings.Picture && !m_picture) m_picture = Texture::Named(*settings.Picture.RuntimeKey());
    // A named picture of width 0 draws nothing, whereas no picture at all draws the plain
    // rectangle.
    if (m_picture && m_picture->Size().X == 0) return;
    const Layering layering{pose.Position, settings.Order, settings.Masking};
    PutQuad(p_list.AddQuads(1, *SharedMaterial(), m_picture.get(), layering).data(), pose.Position, right, up,
            settings.Color);
}

}
