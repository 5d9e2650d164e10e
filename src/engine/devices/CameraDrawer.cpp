/*
 * Draws one camera's picture in passes: the sun's shadow map first, then opaque batches, sky and
 * transparent batches, then the overlays, and last up to two blits into the output. The passes
 * share m_values: SetLight fills in light and fog, GatherAndDrawShadows adds the shadow matrix and
 * two w parts, and SetView adds the view and uploads the whole block. SetLight must come first,
 * because it resets those w parts, and its values reach the device only with the next SetView.
 * m_list holds one viewpoint at a time and is gathered anew for each overlay that is drawn.
 */
#include "engine/devices/CameraDrawer.h"

#include <algorithm>

#include "engine/Loop.h"
#include "engine/render/Lighting.h"

namespace Drovix::Engine {
namespace {

Float4 Four(Vector3 p_vector, float p_w = 0) { return {p_vector.X, p_vector.Y, p_vector.Z, p_w}; }

// The factor applies after the curve, so an intensity of 2 doubles the light itself: 0.5 becomes
// about 0.218, then 0.435. Negative parts count as 0, since pow would return NaN for them.
Float4 Linear(Color p_color, float p_factor = 1) {
    const auto linear = [&](float p_part) { return std::pow(std::max(p_part, 0.f), 2.2f) * p_factor; };
    return {linear(p_color.R), linear(p_color.G), linear(p_color.B), 0};
}

struct Area {
    Vector2Int Corner, Size;
};

// Rounds both corners and subtracts, so that neighbouring viewports share an edge. On a width of
// 101, the halves cover pixels 0 to 51 and 51 to 101, without a gap or an overlap.
Area AreaOf(const Rect& p_viewport, Vector2Int p_size) {
    const auto pixel = [&](float p_x, float p_y) {
        return Vector2Int{static_cast<int32_t>(std::lround(Lerp(0, static_cast<float>(p_size.X), p_x))),
                          static_cast<int32_t>(std::lround(Lerp(0, static_cast<float>(p_size.Y), p_y)))};
    };
    const Vector2Int corner = pixel(p_viewport.X, p_viewport.Y);
    return {corner, pixel(p_viewport.XMax(), p_viewport.YMax()) - corner};
}

void DrawTo(GLuint p_framebuffer, const Area& p_area) {
    glBindFramebuffer(GL_FRAMEBUFFER, p_framebuffer);
    glViewport(p_area.Corner.X, p_area.Corner.Y, p_area.Size.X, p_area.Size.Y);
}

void Clear(GLbitfield p_what, const Area& p_area) {
    // glClear ignores the viewport. Without the scissor, a camera with a small viewport would wipe
    // the whole output.
    glEnable(GL_SCISSOR_TEST);
    glScissor(p_area.Corner.X, p_area.Corner.Y, p_area.Size.X, p_area.Size.Y);
    // A depth clear has no effect while the depth mask is off, and DrawSky leaves it off.
    glDepthMask(true);
    glClear(p_what);
    glDisable(GL_SCISSOR_TEST);
}

void Blit(const Gl::Surface& p_from, GLuint p_to, const Area& p_area) {
    const Vector2Int end = p_area.Corner + p_area.Size;
    glBindFramebuffer(GL_READ_FRAMEBUFFER, p_from.Framebuffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, p_to);
    glBlitFramebuffer(0, 0, p_from.Size.X, p_from.Size.Y, p_area.Corner.X, p_area.Corner.Y, end.X, end.Y,
                      GL_COLOR_BUFFER_BIT, p_from.Size == p_area.Size ? GL_NEAREST : GL_LINEAR);
}

Vector2Int Scaled(Vector2Int p_size, float p_scale) {
    const auto scaled = [&](int32_t p_length) {
        // Truncates, but keeps at least one pixel: 1920 at a scale of 0.75 gives 1440, and 5 at
        // 0.1 gives 1 instead of 0.
        return std::max(1, static_cast<int32_t>(static_cast<float>(p_length) * Clamp(p_scale, 0.1f, 2)));
    };
    return {scaled(p_size.X), scaled(p_size.Y)};
}

}

void CameraDrawer::Draw(const Camera& p_camera, const Output& p_output) {
    const CameraSettings& settings = p_camera.Get();
    const Area area = AreaOf(settings.Viewport, p_output.Size);
    // A flat viewport has no aspect: the division below would be by zero.
    if (area.Size.X <= 0 || area.Size.Y <= 0) return;
    const Viewpoint view = Viewpoint::Of(p_camera, static_cast<float>(area.Size.X) / static_cast<float>(area.Size.Y));
    SetLight();
    GatherAndDrawShadows(view);

    // With separate stages, a target's camera and the screen's camera don't make each other's
    // surfaces anew in every frame.
    Stage& stage = settings.Target ? m_targetStage : m_screenStage;
    const Vector2Int size = settings.Target ? area.Size : Scaled(area.Size, Quality().RenderScale);
    // With one sample and the full size, the passes draw straight into the output. With more
    // samples, Resolved goes without depth, because it receives only a blit of colour.
    const bool isSampled = Quality().Samples > 1, isStaged = isSampled || size != area.Size;
    // A preset that needs no such surfaces must not keep their memory: behind a loading screen, the game draws a
    // picture with every preset.
    isStaged ? stage.Resolved.Resize(size, 1, !isSampled) : stage.Resolved.Free();
    isSampled ? stage.Sampled.Resize(size, Quality().Samples) : stage.Sampled.Free();
    // A stage is filled from its own corner. The viewport's offset comes in with the last blit.
    const Area drawn = isStaged ? Area{{}, size} : area;
    DrawTo(isSampled ? stage.Sampled.Framebuffer : isStaged ? stage.Resolved.Framebuffer : p_output.Framebuffer, drawn);

    const auto [red, green, blue, alpha] = settings.BackgroundColor;
    glClearColor(red * alpha, green * alpha, blue * alpha, alpha);
    Clear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT, drawn);
    DrawGathered(view, false);
    for (const Ref<Camera>& overlay : settings.Stack) {
        if (!overlay || !overlay->IsEnabled() || !overlay->Owner().IsActiveInScene()) continue;
        // Colour stays and depth starts anew, so an overlay covers the picture below it, however
        // near the things in that picture are.
        Clear(GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT, drawn);
        const Viewpoint above = Viewpoint::Of(*overlay, view.Aspect);
        m_list.Gather(above);
        DrawGathered(above, true);
    }
    // OpenGL ES resolves samples only between equal rectangles, so scaling and moving need the
    // second blit.
    if (isSampled) Blit(stage.Sampled, stage.Resolved.Framebuffer, drawn);
    if (isStaged) Blit(stage.Resolved, p_output.Framebuffer, area);
}

void CameraDrawer::SetLight() {
    const DirectionalLight* sun = DirectionalLight::Sun();
    // Points against the light's direction, towards the sun. Without a sun, up is a harmless
    // direction, since SunLight is then zero.
    m_values.ToSun = Four(sun ? sun->Owner().WorldRotation() * -FORWARD : UP);
    m_values.SunLight = sun ? Linear(sun->Get().Color, sun->Get().Intensity) : Float4{};
    const SceneLighting& lighting = Lighting();
    m_values.AmbientSky = Linear(lighting.AmbientSky);
    m_values.AmbientEquator = Linear(lighting.AmbientEquator);
    m_values.AmbientGround = Linear(lighting.AmbientGround);

    Float4 heights = ShaderGlobals().GetVector("_HeightFogParams");
    const bool hasHeights = heights[1] > heights[0];
    // These heights keep the division below finite, at 1/35. Both fog colours are then equal, so a
    // blend between them changes nothing.
    if (!hasHeights) heights = {20, 55};
    m_values.FogAbove = Linear(lighting.FogColor);
    m_values.FogBelow = hasHeights ? Linear(ShaderGlobals().GetColor("_HeightFogColor")) : m_values.FogAbove;
    m_values.FogRanges = {lighting.FogStart, 0, heights[0], 1 / (heights[1] - heights[0])};
}

void CameraDrawer::PrepareShadowMap(int32_t p_size) {
    if (p_size == m_shadowMapSize) return;
    m_shadowMapSize = p_size;
    m_shadowMap = {};
    m_shadowFramebuffer = {};
    if (p_size == 0) return;
    m_shadowMap = Gl::Name(Gl::EKind::Texture);
    // The map stays bound to its own unit. Unit 0 becomes active again below, because TextureOf
    // binds to whichever unit is active.
    glActiveTexture(GL_TEXTURE0 + Gl::Program::SHADOW_UNIT);
    glBindTexture(GL_TEXTURE_2D, m_shadowMap);
    glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT16, p_size, p_size);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    // A lookup then compares a depth with the stored one and returns the result, instead of the
    // depth itself.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glActiveTexture(GL_TEXTURE0);
    m_shadowFramebuffer = Gl::Name(Gl::EKind::Framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, m_shadowFramebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, m_shadowMap, 0);
}

void CameraDrawer::GatherAndDrawShadows(const Viewpoint& p_view) {
    const DirectionalLight* sun = DirectionalLight::Sun();
    const RenderSettings& quality = Quality();
    m_shadowTaps = 0;
    // Only the quality setting frees the map. A camera without shadows keeps it, so that the next
    // one needn't make it again.
    if (quality.ShadowDistance <= 0) PrepareShadowMap(0);
    if (!sun || !sun->Get().CastsShadows || !p_view.Source->Get().HasShadows || quality.ShadowDistance <= 0)
        return m_list.Gather(p_view);
    m_shadowTaps = Gl::Program::ShadowTaps(quality.ShadowTaps);
    PrepareShadowMap(std::clamp(quality.ShadowMapSize, 64, 4096));

    // The map covers a square with sides of twice the reach. A ShadowDistance of 50 gives a reach
    // of 30 and a depth of 60, and a map of 2048 then has texels of about 0.03 units. The depth is
    // at least 40, so that a small square still catches casters far above it.
    const float reach = 0.6f * quality.ShadowDistance, depth = std::max(2 * reach, 40.f);
    const float texel = 2 * reach / static_cast<float>(m_shadowMapSize);
    // This frame turns with the sun but keeps the world's origin, so the grid for the snapping
    // below doesn't move with the camera.
    const Matrix toSunFrame = Matrix::From({}, sun->Owner().WorldRotation()).Inverse();
    const Vector3 middle = toSunFrame.Point(p_view.Pose.Point({0, 0, 0.7f * reach}));
    // The shadow map moves in whole texels: the edges of shadows then stand still while the camera moves.
    const auto snapped = [&](float p_place) { return std::round(p_place / texel) * texel; };
    const Rect covered{snapped(middle.X) - reach, snapped(middle.Y) - reach, 2 * reach, 2 * reach};
    m_values.WorldToShadow =
        Matrix4::Orthographic(covered, middle.Z - depth, middle.Z + depth) * Matrix4::From(toSunFrame);
    // One and a half texels in world units, and below it one texel as a share of the map.
    m_values.ToSun[3] = 1.5f * texel;
    m_values.SunLight[3] = 1 / static_cast<float>(m_shadowMapSize);

    // Uploads the new shadow matrix, which the draw calls below need.
    SetView(p_view);
    m_list.Gather(p_view, m_shadows, m_values.WorldToShadow);
    const Area all{{}, {m_shadowMapSize, m_shadowMapSize}};
    DrawTo(m_shadowFramebuffer, all);
    Clear(GL_DEPTH_BUFFER_BIT, all);
    glEnable(GL_POLYGON_OFFSET_FILL);
    // Pushes the stored depths away from the sun, more so on steep faces, so that lit surfaces
    // don't shade themselves.
    glPolygonOffset(2, 4);
    // No shadow taps here: reading the map while drawing into it is undefined.
    m_batches.Begin(m_shadows, 0);
    m_batches.DrawOpaque();
    glDisable(GL_POLYGON_OFFSET_FILL);
}

void CameraDrawer::SetView(const Viewpoint& p_view) {
    const CameraSettings& settings = p_view.Source->Get();
    const float halfHeight = std::tan(settings.FieldOfView * DEGREES_TO_RADIANS / 2);
    m_values.WorldToClip = p_view.WorldToClip;
    // The time starts anew each hour: a larger number would be too coarse for waves.
    m_values.Eye = Four(p_view.Pose.Position, static_cast<float>(std::fmod(GameTime(), 3600)));
    // The w parts hold half the picture's extent at distance 1. A field of view of 60 degrees
    // gives 0.577 for the height and, at 16:9, 1.026 for the width.
    m_values.ViewRight = Four(p_view.Pose.X, halfHeight * p_view.Aspect);
    m_values.ViewUp = Four(p_view.Pose.Y, halfHeight);
    m_values.ViewForward = Four(p_view.Pose.Z);
    const SceneLighting& lighting = Lighting();
    const bool hasFog = lighting.HasFog && settings.HasFog && lighting.FogEnd > lighting.FogStart;
    // The factor is 0 without fog. Equal start and end count as no fog, which avoids a division by
    // zero; 20 to 120 gives 0.01.
    m_values.FogRanges[1] = hasFog ? 1 / (lighting.FogEnd - lighting.FogStart) : 0;
    glBindBufferBase(GL_UNIFORM_BUFFER, 0, m_valuesBuffer);
    // New storage for each view lets draw calls that still wait keep the values they were issued
    // with.
    glBufferData(GL_UNIFORM_BUFFER, sizeof m_values, &m_values, GL_STREAM_DRAW);
}

void CameraDrawer::DrawGathered(const Viewpoint& p_view, bool p_isOverlay) {
    const CameraSettings& settings = p_view.Source->Get();
    SetView(p_view);
    // An overlay uses the map made for the base camera, and gets no taps if that camera had no
    // shadows.
    m_batches.Begin(m_list, settings.HasShadows ? m_shadowTaps : 0);
    m_batches.DrawOpaque();
    // After the opaque things, the sky fills only what they left free, and transparent things can
    // blend over it. In an overlay, it would hide the picture below.
    if (!p_isOverlay && settings.Background == EBackground::Sky) DrawSky();
    m_batches.DrawTransparent();
}

void CameraDrawer::DrawSky() {
    static const Material clearDay({.Shader = "Sky", .Colors = {{"_ZenithColor", Rgb(0x2488f2)}}});
    const Material& sky = Lighting().Sky ? *Lighting().Sky : clearDay;
    const Gl::Program* program = Gl::Program::Find(sky.Shader, sky.Keywords);
    // With a broken shader, the background colour stays visible.
    if (!program) return;
    glEnable(GL_DEPTH_TEST);
    // Cleared depth is 1, so a sky at the far plane passes only if equal depths do.
    glDepthFunc(GL_LEQUAL);
    glDepthMask(false);
    glDisable(GL_BLEND);
    glDisable(GL_CULL_FACE);
    program->Use();
    program->Apply(sky);
    Gl::DrawCover();
}

}
