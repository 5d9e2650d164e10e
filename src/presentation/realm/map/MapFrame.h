// The one map, which is the minimap or fills the overlay. Its views sit on its root. A normalised position is a place
// on its picture: from 0 to 1, x along the world's x and y along the world's z. Main thread only.
#pragma once
#include "core/math/Ranges.h"
#include "data/realm/Tracking.h"
#include "engine/tweens/Tween.h"
#include "engine/ui/Canvas.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Tracking::UI {

struct MapBoundsSettings {
    FloatRange XRange{0, 1}, ZRange{0, 1};
};
FIELDS(MapBoundsSettings, XRange, ZRange)

/// What the picture shows of the world. Whatever lies outside is on its border.
class MapBounds final : public Engine::ComponentWith<MapBoundsSettings> {
public:
    Vector2 GetNormalizedPosition(Vector3 p_place) const;
    float GetNormalizedLength(float p_metres) const { return p_metres / (Get().XRange.Max - Get().XRange.Min); }
    Vector2 GetWorldPosition(Vector2 p_normalized) const;  ///< x and z
};

struct MapControlsSettings {
    Times::Duration MoveDuration{4};
};
FIELDS(MapControlsSettings, MoveDuration)

/// Places the part "Sheet", a square with its pivot at the lower left, in the part "Frame".
class MapControls final : public Engine::ComponentWith<MapControlsSettings> {
public:
    /// What is in the middle of the frame. It stays so far from the border that the sheet covers the frame.
    Vector2 NormalizedPosition() const { return m_position; }
    float Zoom() const { return m_zoom; }
    float Rotation() const { return m_rotation; }  ///< degrees, counter-clockwise

    void SetNormalizedPositionAndZoom(Vector2 p_position, float p_zoom);
    void Translate(Vector2 p_by) { SetNormalizedPositionAndZoom(m_position + p_by, m_zoom); }
    void MoveToNormalizedPosition(Vector2 p_position, float p_zoom);
    void SetRotation(float p_degrees);

    float GetUISizeFromNormalized(float p_size) const { return p_size * m_mapSize; }
    bool IsScreenPointInMapMask(Vector2 p_point) const;
    /// None before the map has a size.
    std::optional<Vector2> TryGetNormalizedPosition(Vector2 p_screenPoint) const;

private:
    void OnAwake() override;
    void OnUpdate() override;

    Engine::RectTransform *m_frame = nullptr, *m_sheet = nullptr;
    Vector2 m_frameSize;
    float m_mapSize = 0;
    Vector2 m_position{0.5f, 0.5f}, m_wanted = m_position;
    float m_zoom = 1, m_rotation = 0;
    Engine::Tween m_move;
};

struct MapElementSettings {
    bool ControlVisibility = true;  ///< hidden outside of the circle that fits the frame
    bool ControlRotation = true;    ///< upright, however the map is turned
    bool SnapToBorder = false;      ///< stays on that circle instead
};
FIELDS(MapElementSettings, ControlVisibility, ControlRotation, SnapToBorder)

/// Something on the sheet that keeps its size on the screen.
class MapElement final : public Engine::Authored<MapElementSettings> {
public:
    float ScaleFactor = 1;
    Vector2 NormalizedPosition;

    void SetWorldPosition(Vector3 p_place);
    void SetRotation(float p_yaw);

private:
    void OnLateUpdate() override;
};

/// A view of the map that hears which of the two it is.
template <class TSettings>
class AMapUIView : public Drovix::UI::ScreenView<CombatViews::UIView<TSettings, MapUI>> {
protected:
    void OnChanged(UIEntity&, const MapUI&) override {}
    /// All false and 0 while it is not linked.
    MapUI Mode() const { return this->IsLinked() ? this->Entity().template Get<MapUI>() : MapUI{}; }
    MapControls& Controls() const { return *this->Owner().template Find<MapControls>(); }
    const MapBounds& Bounds() const { return *this->Owner().template Find<MapBounds>(); }
};

/// Degrees, clockwise from north.
inline float YawOf(const GameEntity& p_entity) {
    return WorldTransformComputer::GetWorldRotation(&p_entity).EulerAngles().Y;
}

}
