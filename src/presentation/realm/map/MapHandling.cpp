// Moves the map. In the overlay it follows the fingers, and on the minimap the local player.
#include "backend/users/UserDBUtil.h"
#include "core/collections/Historic.h"
#include "core/views/Listed.h"
#include "data/avatars/Animation.h"
#include "data/body/TransformCommands.h"
#include "engine/Loop.h"
#include "engine/input/Touches.h"
#include "engine/tweens/Tweens.h"
#include "presentation/realm/map/MapFrame.h"

namespace Drovix::Tracking::UI {

namespace Touches = Engine::Touches;

struct MapTouchSettings {
    int32_t VelocityHistoricSize = 5;
    float Inertia = 0.5f;
    FloatRange ZoomRange{1, 4};
    float PinchFactor = 1;
};
FIELDS(MapTouchSettings, VelocityHistoricSize, Inertia, ZoomRange, PinchFactor)

class MapTouchControls final : public AMapUIView<MapTouchSettings> {
    void OnChanged(UIEntity&, const MapUI&) override {
        m_deltas = Collections::Historic<Vector2>(Get().VelocityHistoricSize);
    }

    void OnUpdate() override {
        // Fingers are updated once in a tick, and a tick may have several frames.
        if (!Mode().TouchControls || std::exchange(m_seenUpdate, Touches::UpdateCount()) == Touches::UpdateCount())
            return;
        const Vector2 delta = FollowFingers().value_or(MeanDelta() * Clamp(Get().Inertia, 0, 1));
        m_deltas.Push(delta);
        if (delta.SqrLength() >= 1e-10f) Controls().Translate(delta);
    }

    /// Zooms, and returns how far to move the map. None while no finger is on the map.
    std::optional<Vector2> FollowFingers() {
        const auto gesture = Touches::CurrentGesture();
        if (!gesture || !Controls().IsScreenPointInMapMask(gesture->Center)) return {};
        const auto now = Controls().TryGetNormalizedPosition(gesture->Center);
        const auto before = Controls().TryGetNormalizedPosition(gesture->LastCenter);
        if (!now || !before) return {};
        LetGoOfMarkers();
        ZoomAbout(*now, (gesture->PinchScale - 1) * Get().PinchFactor);
        return *before - *now;
    }

    /// When the player drags the map by a marker, the marker stays below the finger. So it must forget the press, or it
    /// would count as clicked at the end.
    void LetGoOfMarkers() {
        for (const auto& finger : Touches::Fingers())
            if (finger->StartElement && finger->StartElement->IsBelow(Owner()) &&
                Distance(finger->StartPosition, finger->Position) > Touches::Settings.SwipeDistance)
                finger->StartElement = Owner();
    }

    /// Zooms so that p_point stays under the fingers.
    void ZoomAbout(Vector2 p_point, float p_amount) {
        const float from = Controls().Zoom(), to = Clamp(from + p_amount, Get().ZoomRange.Min, Get().ZoomRange.Max);
        if (std::abs(to - from) >= 0.001f)
            Controls().SetNormalizedPositionAndZoom(p_point + (Controls().NormalizedPosition() - p_point) * (from / to),
                                                    to);
    }

    Vector2 MeanDelta() const {
        Vector2 sum;
        for (const Vector2 delta : m_deltas) sum += delta;
        return sum / std::max(m_deltas.Count(), 1);
    }

    Collections::Historic<Vector2> m_deltas{1};
    uint64_t m_seenUpdate = 0;
};

struct MapCenterSettings {
    float FreeZoom = 2.5f;
};
FIELDS(MapCenterSettings, FreeZoom)

class MapCenterOnPlayer final : public AMapUIView<MapCenterSettings> {
    void OnAwake() override {
        OnClickOf("CenterMap", [this] { Center(Get().FreeZoom); });
    }
    void OnChanged(UIEntity&, const MapUI& p_mode) override {
        m_centerMap->Display(!p_mode.PlayerCentric);
        if (p_mode.PlayerCentric) return;
        Center(Get().FreeZoom);
        Controls().SetRotation(0);
    }

    /// Between two ticks, the player's object has its present turn only after the updates.
    void OnLateUpdate() override {
        constexpr float SETTLING_SECONDS =
            0.6f;  // a player reaches full speed in two ticks, so the map must follow slowly
        if (!Mode().PlayerCentric || !Player()) return;
        const float speed =
            Player()->GetOrDefault<Animations::Motion>().Value.Length() * Times::Duration::TICKS_PER_SECOND;
        const auto& zoomForSpeed = Role().config.Unique<TrackingConfigComponent>().MinimapZoomForSpeed;
        const float zoom = zoomForSpeed ? zoomForSpeed->Evaluate(speed) : Get().FreeZoom;
        Center(Lerp(Controls().Zoom(), zoom, std::min(Engine::FrameSeconds() / SETTLING_SECONDS, 1.0f)));
        if (Mode().PlayerOriented) Controls().SetRotation(ShownPoseOf(*Player()).Rotation.EulerAngles().Y);
    }

    void Center(float p_zoom) {
        if (Player())
            Controls().SetNormalizedPositionAndZoom(Bounds().GetNormalizedPosition(ShownPoseOf(*Player()).Position),
                                                    p_zoom);
    }

    Part<Engine::CanvasGroup> m_centerMap{*this, "CenterMap"};
};

struct MapClippingSettings {
    Times::Duration TransitionDuration{6};
    float CornerRadius = 0;  ///< in the overlay
    float RimWidth = 0;      ///< of the minimap: room beyond the frame for whole markers on its circle
};
FIELDS(MapClippingSettings, TransitionDuration, CornerRadius, RimWidth)

/// The minimap is round.
class MapClippingView final : public AMapUIView<MapClippingSettings> {
    void OnChanged(UIEntity&, const MapUI& p_mode) override {
        m_transition = Engine::Tween::Of<float>([this] { return m_roundness; }, [this](float p_now) { Clip(p_now); },
                                                !p_mode.TouchControls, Get().TransitionDuration.Seconds())
                           .BoundTo(Owner());
    }

    void Clip(float p_roundness) {
        constexpr float ROUND = 400;
        m_roundness = p_roundness;
        m_window->Put(&Engine::MaskSettings::Radius, Lerp(Get().CornerRadius, ROUND, p_roundness));
        m_frame->SetSizeDelta(Vector2{-2, -2} * (Get().RimWidth * p_roundness));
    }

    Part<Engine::Mask> m_window{*this, "Window"};
    Part<Engine::RectTransform> m_frame{*this, "Frame"};
    float m_roundness = 0;
    Engine::RunningTween m_transition;
};

struct MapTextureAlphaSettings {
    Times::Duration Duration{6};
};
FIELDS(MapTextureAlphaSettings, Duration)

class MapTextureAlphaView final : public AMapUIView<MapTextureAlphaSettings> {
    void OnChanged(UIEntity&, const MapUI& p_mode) override {
        m_fade = TweenAlpha(*m_picture, p_mode.TextureAlpha, Get().Duration.Seconds());
    }

    Part<Engine::RawImage> m_picture{*this, "Picture"};
    Engine::RunningTween m_fade;
};

struct MapCheatSettings {
    float SecondsToHide = 0.1f;  ///< so that a tap on the question's buttons doesn't count as a tap on the map
};
FIELDS(MapCheatSettings, SecondsToHide)

/// For admins: after a tap on the map, asks whether the player wants to go there.
class MapCheatTeleportView final : public AMapUIView<MapCheatSettings> {
    void OnAwake() override {
        OnClickOf("ConfirmTeleport", [this] {
            if (m_destination) Send<Transforms::CheatTeleport>({*m_destination});
            Forget(Get().SecondsToHide);
        });
        OnClickOf("CancelTeleport", [this] { Forget(Get().SecondsToHide); });
    }
    void Initialize() override { WhileLinked(Touches::OnFingerTap.Subscribe(this, &MapCheatTeleportView::OnTap)); }
    void OnChanged(UIEntity&, const MapUI&) override { Forget(0); }

    void Forget(float p_secondsToHide) {
        m_destination.reset();
        Later(p_secondsToHide, [this] { m_teleport->Hide(); });
    }

    void OnTap(const Engine::Finger& p_finger) {
        if (!Mode().TouchControls || m_teleport->IsVisible()) return;
        const auto* user = DB::UserDBUtil::Local(Role().dB);
        if (!user || user->GetPerms() < Backend::UserAPI::V1::EUserPerms::Privileged) return;
        const auto point = Controls().TryGetNormalizedPosition(p_finger.Position);
        if (!point || p_finger.ElementBelow() != m_picture.Get()) return;
        m_destination = Bounds().GetWorldPosition(*point);
        m_teleport->Show();
    }

    Part<Engine::Object> m_picture{*this, "Picture"};
    Part<Engine::CanvasGroup> m_teleport{*this, "Teleport"};
    std::optional<Vector2> m_destination;
};

}

LISTED(Tracking::UI::MapTouchControls)
LISTED(Tracking::UI::MapCenterOnPlayer)
LISTED(Tracking::UI::MapClippingView)
LISTED(Tracking::UI::MapTextureAlphaView)
LISTED(Tracking::UI::MapCheatTeleportView)
