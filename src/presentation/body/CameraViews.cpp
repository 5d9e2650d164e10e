// Views that apply camera entities to the engine's cameras.
#include <algorithm>

#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/views/BetweenTicks.h"
#include "core/views/Listed.h"
#include "data/body/Cameras.h"
#include "data/cinematics/Graphics.h"
#include "data/ui/Overlays.h"
#include "engine/Layers.h"
#include "engine/sound/AudioListener.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Cameras {

// Carries the state of camera entities over to the engine's cameras. CameraView writes the lens
// settings when they change and refines the field of view for each picture; when its entity
// becomes active, it puts its camera into RenderCamera::Instance. UICameraView watches that shared
// reference and adds its own camera to the stack of each new render camera. LayerCullingView
// decides which layers are drawn and how far, and CameraShakeView turns the object on top of its
// current rotation.
class CameraView final : public ViewOf<GameEntity, Camera, ActiveCamera> {
    /// Nobody sees the world behind the loading screen, and drawing it would only make loading slower.
    static constexpr float FAR_WHILE_LOADING = 11;

    void OnChanged(GameEntity&, const Camera& p_camera) override {
        m_camera->Change([&](Engine::CameraSettings& p_settings) {
            p_settings.FieldOfView = p_camera.FoV;
            p_settings.Near = p_camera.Near;
            // Reads the flag that OnLateUpdate keeps, so a change of the camera during loading
            // doesn't bring the long view distance back.
            p_settings.Far = m_wasLoading ? FAR_WHILE_LOADING : p_camera.Far;
            p_settings.Viewport = p_camera.ViewportRect;
        });
    }

    void OnChanged(GameEntity&, const ActiveCamera&) override { Switch(true); }
    void OnRemoved(GameEntity&, Removed<ActiveCamera>) override { Switch(false); }

    void Switch(bool p_isActive) {
        m_camera->SetEnabled(p_isActive);
        if (m_ears) m_ears->SetEnabled(p_isActive);
        // The camera that is switched off leaves the reference alone. So the new camera ends up in
        // it whether it is switched on before or after the old one is switched off.
        if (p_isActive) RenderCamera::Instance = *m_camera;
    }

    void OnLateUpdate() override {
        if (!IsLinked() || !Entity().Has<Camera>()) return;
        const bool isLoading = UI::IsDisplayed(Role().uI.UniqueEntity<UI::LoadingScreen>());
        // The exchange stores the new state first, because OnChanged reads it to choose the far
        // plane. OnChanged also writes the plain field of view, which the lines below correct
        // before the picture is drawn.
        if (std::exchange(m_wasLoading, isLoading) != isLoading) OnChanged(Entity(), Entity().Get<Camera>());
        const float degrees = m_fieldOfView.Show(TimeHelpers::Now(Role()), Entity().Get<Camera>().FoV);
        // The settings are only touched if the value differs, so a camera at rest costs no change.
        if (m_camera->Get().FieldOfView != degrees)
            m_camera->Change([&](Engine::CameraSettings& p_settings) { p_settings.FieldOfView = degrees; });
    }

    Part<Engine::Camera> m_camera{*this};
    // Optional, so a camera without a listener can use this view too.
    OptionalPart<Engine::AudioListener> m_ears{*this};
    bool m_wasLoading = false;
    Views::BetweenTicks<float> m_fieldOfView;
};

class FPSCameraView final : public ViewOf<GameEntity> {
    void Initialize() override { PlayerCamera::Instance = *m_camera; }

    Part<Engine::Camera> m_camera{*this};
};

class UICameraView final : public ViewOf<GameEntity> {
    void Initialize() override { UICameraUtil::Instance = *m_camera; }

    void OnUpdate() override {
        // Does its work only when the render camera has changed. Until there is one, it tries
        // again in each update.
        if (!IsLinked() || !RenderCamera::Instance || m_renderCamera == RenderCamera::Instance) return;
        m_renderCamera = RenderCamera::Instance;
        const Engine::Ref<Engine::Camera> own = *m_camera;
        m_renderCamera->Change([&](Engine::CameraSettings& p_settings) {
            // A camera that becomes the render camera again still has this one in its stack. After
            // a switch from A to B and back to A, a second entry would be added without the check.
            if (std::ranges::count(p_settings.Stack, own) == 0) p_settings.Stack.push_back(own);
        });
    }

    Part<Engine::Camera> m_camera{*this};
    Engine::Ref<Engine::Camera> m_renderCamera;
};

class LayerCullingView final : public ViewOf<GameEntity, LayerCulling> {
    static constexpr std::string_view EYECANDY = "Eyecandy";

    void OnChanged(GameEntity&, const LayerCulling& p_culling) override {
        const auto* quality = Role().game.TryUnique<Rendering::GraphicSettings>();
        // Without graphic settings, the distances count as they are and the eye candy is shown.
        const float factor = quality ? quality->ViewDistance : 1;
        const bool hasEyecandy = !quality || quality->Eyecandy;

        // Layers that are not listed start as hidden or as drawn. The loop then sets or clears
        // only the bits of listed layers.
        uint32_t mask = p_culling.CullUnaddedLayers ? 0 : ~0u;
        std::array<float, 32> distances{};
        // The loop goes backwards, so that the first entry counts if a layer has two.
        for (size_t i = std::min(p_culling.LayerNames.size(), p_culling.LayerClipDistances.size()); i-- > 0;) {
            // The shorter of the two lists sets the number of entries, so a name without a
            // distance, or a distance without a name, is ignored.
            const std::string_view name = View(p_culling.LayerNames[i]);
            const int32_t layer = Engine::LayerNamed(name);
            // An unknown name gives a negative number, which can be neither an array index nor a
            // shift.
            if (layer < 0) continue;
            const float distance = factor * p_culling.LayerClipDistances[i];
            const bool isSeen = distance > 0 && (hasEyecandy || name != EYECANDY);
            distances[layer] = isSeen ? distance : 0;
            // Example: a clip distance of 50 with a view distance factor of 0.5 gives 25 and sets
            // the bit of the layer. A distance of 0 clears the bit. A hidden layer and an unlisted
            // one both have 0 in the distances, so it is the mask that hides a layer.
            mask = isSeen ? mask | 1u << layer : mask & ~(1u << layer);
        }
        m_camera->Change([&](Engine::CameraSettings& p_settings) {
            p_settings.CullsSpherically = p_culling.SphericalClipping;
            p_settings.CullingMask = {static_cast<int32_t>(mask)};
            p_settings.LayerCullDistances = distances;
        });
    }

    Part<Engine::Camera> m_camera{*this};
};

/// Tilts only the object. The entity still follows the head, and the eyes of the local player turn the object to where
/// they look in each picture.
class CameraShakeView final : public ViewOf<GameEntity> {
    void OnLateUpdate() override {
        if (!IsLinked() || !Entity().Has<CameraShake>() || !Entity().Has<Transforms::Rotation>()) return;
        const CameraShake& shake = Entity().Get<CameraShake>();
        // The signed cast makes a start in the future negative instead of huge: a start 3 ticks
        // ahead gives -3, and the shake is removed below.
        const auto ticks = static_cast<float>(static_cast<int32_t>(TimeHelpers::Now(Role()) - shake.StartTick));
        // The picture lies between the last two ticks, so it is up to one tick behind. After 5 of
        // 10 ticks, with a shown share of 0.5, the progress is (5 - 1 + 0.5) / 10 = 0.45.
        const float progress = (ticks - 1 + GameUpdate::Instance()->ShownShare()) / shake.Duration.Ticks;
        // The negated form also catches a progress that is not a number, as 0 / 0 gives for a
        // duration of zero. The reference to the shake must not be used after the removal, so the
        // method ends here.
        if (!(ticks >= 0 && progress <= 1)) return Entity().Remove<CameraShake>();
        const Quaternion calm = Owner().LocalRotation();
        const auto at = [&](size_t p_axis) {
            // An axis without a curve doesn't tilt.
            return shake.AnimationCurve[p_axis] ? shake.AnimationCurve[p_axis]->Evaluate(progress) : 0;
        };
        // The tilt is laid over the rotation the object has now. The object must therefore be
        // turned afresh before each picture, or the tilts would add up.
        Owner().SetLocalRotation(Quaternion::FromEuler(Scale(shake.Amplitude, {at(0), at(1), at(2)})) * calm);
    }
};

}

LISTED(Cameras::CameraView)
LISTED(Cameras::FPSCameraView)
LISTED(Cameras::UICameraView)
LISTED(Cameras::LayerCullingView)
LISTED(Cameras::CameraShakeView)
