// There is one map, which is either the minimap or fills the overlay. Its views are on its root object. A normalised
// position is a place on its picture: from 0 to 1, x along the world's x and y along the world's z. Main thread only.
#pragma once
#include "core/math/Ranges.h"
#include "core/views/WorldTransformComputer.h"
#include "data/realm/Tracking.h"
#include "engine/tweens/Tween.h"
#include "engine/ui/Canvas.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Tracking::UI {

struct MapBoundsSettings {
    FloatRange XRange{0, 1}, ZRange{0, 1};
};
FIELDS(MapBoundsSettings, XRange, ZRange)

/// The part of the world that the map's picture shows. Places outside of it are shown on its border.
class MapBounds final : public Engine::ComponentWith<MapBoundsSettings> {
public:
    bool Shows(Vector3 p_place) const { return Get().XRange.IsInRange(p_place.X) && Get().ZRange.IsInRange(p_place.Z); }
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
    /// The point in the middle of the frame. It can't come so near to the border that the sheet would no longer fill
    /// the frame.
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

    /// False while a menu or the like hides the map. Then nothing on it needs a place.
    bool IsShown() const { return m_isShown; }

private:
    void OnUpdate() override;

    Part<Engine::RectTransform> m_frame{*this, "Frame"}, m_sheet{*this, "Sheet"};
    Vector2 m_frameSize;
    float m_mapSize = 0;
    Vector2 m_position{0.5f, 0.5f}, m_wanted = m_position;
    float m_zoom = 1, m_rotation = 0;
    bool m_isShown = true;
    Engine::RunningTween m_move;
};

struct MapElementSettings {
    bool ControlVisibility = true;  ///< the element is hidden outside of the circle that fits into the frame
    bool ControlRotation = true;    ///< the element stays upright when the map is turned
    bool SnapToBorder = false;      ///< it stays on that circle instead of being hidden
};
FIELDS(MapElementSettings, ControlVisibility, ControlRotation, SnapToBorder)

/// An element on the sheet that keeps its size on the screen.
class MapElement final : public Engine::Authored<MapElementSettings> {
public:
    float ScaleFactor = 1;
    Vector2 NormalizedPosition;

    void SetWorldPosition(Vector3 p_place);
    void SetRotation(float p_yaw);
    /// Happens in each frame. A new element needs it at once, since its first late update comes only in the next frame.
    void Place();
    bool IsShown() const { return m_controls->IsShown(); }

private:
    void OnAwake() override;
    void OnLateUpdate() override { Place(); }

    Part<Engine::RectTransform> m_rect{*this};
    OptionalPart<Engine::CanvasGroup> m_group{*this};
    Engine::Ref<MapBounds> m_bounds;  // of the map that it is on, like the controls
    Engine::Ref<MapControls> m_controls;
};

/// A view of the map that knows whether the map is the minimap or the overlay.
template <class TSettings>
class AMapUIView : public Drovix::UI::ScreenView<UIView<TSettings, MapUI>> {
protected:
    void OnChanged(UIEntity&, const MapUI&) override {}
    /// All values are false or 0 while the view is not linked.
    MapUI Mode() const { return this->IsLinked() ? this->Entity().template Get<MapUI>() : MapUI{}; }
    MapControls& Controls() const { return *m_controls; }
    const MapBounds& Bounds() const { return *m_bounds; }

private:
    Part<MapControls> m_controls{*this};
    Part<MapBounds> m_bounds{*this};
};

/// The place where the picture shows the entity. A player's object moves in each picture, the entity only in ticks.
WorldTransformComputer::WorldTransform ShownPoseOf(const GameEntity& p_entity);

}
