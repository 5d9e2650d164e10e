/*
 * Converts places in the world to places on the map's picture, and lays out that picture and the
 * elements on it. MapBounds does the conversion, MapControls moves and scales the sheet inside the
 * frame, and MapElement reads both to find its spot. Setting an element's place only stores it,
 * and Place applies it. Until the frame has a size, the controls just remember the wanted position
 * and zoom.
 */
#include "presentation/realm/map/MapFrame.h"

#include "core/components/ViewComponents.h"
#include "core/math/Vectors.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"

namespace Drovix::Tracking::UI {

using Engine::RectTransform;

static void TurnTo(Engine::Object& p_object, float p_degrees) {
    p_object.SetLocalRotation(Quaternion::FromEuler({0, 0, p_degrees}));
}

WorldTransformComputer::WorldTransform ShownPoseOf(const GameEntity& p_entity) {
    // The object of a landmark only makes its pin, and stays at the origin.
    const auto* view = p_entity.Has<Players::Player>() ? p_entity.TryGet<Views::ViewPrefabInstance>() : nullptr;
    if (!view || !view->Instance) return WorldTransformComputer::GetWorldTransform(&p_entity);
    return {view->Instance->WorldPosition(), view->Instance->WorldRotation()};
}

Vector2 MapBounds::GetNormalizedPosition(Vector3 p_place) const {
    const auto share = [](FloatRange p_range, float p_at) {
        // With a range from -200 to 200, a place at 100 gives 300 / 400 = 0.75, and one at 300
        // gives 1.25, which is cut to 1. Max must differ from Min.
        return Clamp((p_at - p_range.Min) / (p_range.Max - p_range.Min), 0, 1);
    };
    return {share(Get().XRange, p_place.X), share(Get().ZRange, p_place.Z)};
}

Vector2 MapBounds::GetWorldPosition(Vector2 p_normalized) const {
    const auto [x, z] = Vector2Util::Clamp(p_normalized, {0, 0}, {1, 1});
    return {Lerp(Get().XRange.Min, Get().XRange.Max, x), Lerp(Get().ZRange.Min, Get().ZRange.Max, z)};
}

void MapControls::OnUpdate() {
    m_isShown = Engine::IsVisible(Owner());
    if (m_frame->Size() == m_frameSize) return;
    m_frameSize = m_frame->Size();
    m_mapSize = std::max({m_frameSize.X, m_frameSize.Y, 0.0f});
    m_sheet->SetSizeDelta({m_mapSize, m_mapSize});
    // Starts from the wanted position and not from the clamped one, so that a frame size with a
    // larger margin doesn't shift the map for good.
    SetNormalizedPositionAndZoom(m_wanted, m_zoom);
}

void MapControls::SetNormalizedPositionAndZoom(Vector2 p_position, float p_zoom) {
    if (!std::isfinite(p_position.X + p_position.Y + p_zoom) || p_zoom <= 0) return;
    m_wanted = p_position;
    m_zoom = p_zoom;
    if (m_mapSize == 0) return;
    // Half of the frame's share of the zoomed sheet: a 400 x 200 frame at zoom 2 gives 400 / 1600
    // = 0.25 and 200 / 1600 = 0.125, so x stays within 0.25 to 0.75. Below zoom 1, the cap of 0.5
    // centres the longer side.
    const Vector2 margin = Vector2Util::Clamp(m_frameSize / (2 * m_mapSize * m_zoom), {0, 0}, {0.5f, 0.5f});
    m_position = Vector2Util::Clamp(p_position, margin, Vector2{1, 1} - margin);
    m_sheet->Owner().SetLocalScale({m_zoom, m_zoom, 1});
    m_sheet->SetAnchoredPosition(m_position * (-m_mapSize * m_zoom));
}

void MapControls::MoveToNormalizedPosition(Vector2 p_position, float p_zoom) {
    m_move = Engine::Tween::Of<Vector3>(
                 [this] {
                     return Vector3{m_position.X, m_position.Y, m_zoom};
                 },
                 [this](Vector3 p_now) {
                     SetNormalizedPositionAndZoom({p_now.X, p_now.Y}, p_now.Z);
                 },
                 {p_position.X, p_position.Y, p_zoom}, Get().MoveDuration.Seconds())
                 .Ease(Engine::EEase::Linear)
                 .BoundTo(Owner());
}

void MapControls::SetRotation(float p_degrees) {
    if (std::exchange(m_rotation, p_degrees) != p_degrees) TurnTo(m_frame->Owner(), p_degrees);
}

bool MapControls::IsScreenPointInMapMask(Vector2 p_point) const {
    return m_frame->GetRect().Contains(m_frame->ToLocal(p_point));
}

std::optional<Vector2> MapControls::TryGetNormalizedPosition(Vector2 p_screenPoint) const {
    if (m_mapSize == 0) return {};
    return m_sheet->ToLocal(p_screenPoint) / m_mapSize;
}

void MapElement::OnAwake() {
    if (Get().ControlVisibility) Engine::Ensure<Engine::CanvasGroup>(Owner());
    m_bounds = Owner().FindAbove<MapBounds>();
    m_controls = Owner().FindAbove<MapControls>();
}

void MapElement::SetWorldPosition(Vector3 p_place) { NormalizedPosition = m_bounds->GetNormalizedPosition(p_place); }

// Given the map's own rotation, the minus sign cancels it: 30 degrees on the frame and -30 here
// leave the element upright.
void MapElement::SetRotation(float p_yaw) { TurnTo(Owner(), -p_yaw); }

void MapElement::Place() {
    if (!IsShown()) return;
    // A square frame shows 1 / zoom of the sheet, so at zoom 2 the circle has a radius of 0.25. An
    // element that is (0.3, 0.4) from the middle, so 0.5 away, snaps to (0.15, 0.2) from it. The
    // scale is divided by the zoom to undo that of the sheet.
    const float reach = 0.5f / m_controls->Zoom(), scale = ScaleFactor / m_controls->Zoom();
    const Vector2 way = NormalizedPosition - m_controls->NormalizedPosition();
    const bool isOutside = way.Length() >= reach;
    // Only the visible marker moves to the rim. The element keeps its own place for the moment when the map shows that
    // place again.
    const Vector2 shown = Get().SnapToBorder && isOutside
                              ? m_controls->NormalizedPosition() + way * (reach / way.Length())
                              : NormalizedPosition;

    m_rect->SetAnchorMin(shown);
    m_rect->SetAnchorMax(shown);
    Owner().SetLocalScale({scale, scale, 1});
    if (Get().ControlRotation) SetRotation(m_controls->Rotation());
    if (Get().ControlVisibility && m_group) m_group->SetAlpha(Get().SnapToBorder || !isOutside);
}

}

LISTED(Tracking::UI::MapBounds)
LISTED(Tracking::UI::MapControls)
LISTED(Tracking::UI::MapElement)
