// Changes the field of view of the first-person camera in equal steps: to the modifier with the highest priority, or
// back to the usual angle.
#include <cmath>
#include <limits>

#include "core/systems/Scheduled.h"
#include "data/body/CameraConfigs.h"
#include "data/body/Cameras.h"

namespace Drovix::Cameras {

// Fields of view are results of float steps, so an exact comparison could start transitions over
// differences that nobody sees.
static bool IsNear(float p_degrees, float p_other) { return std::abs(p_degrees - p_other) < 0.001f; }

static void SetFoV(GameEntity& p_camera, float p_degrees) {
    p_camera.Change<Camera>([&](Camera& p_lens) { p_lens.FoV = p_degrees; });
}

// Decides on target and step only. FoVUpdater then moves the lens, one step in each update.
struct FoVModifiersApplier : DrovSystem {
    static constexpr auto Whom = AllOf<FPSCamera, Camera>();

    void Initialize() { m_modifiers = Game().GetGroup(AllOf<FoVModifier>()); }
    bool IsReady() { return Config().HasUnique<FPSCameraConfigComponent>(); }

    void Update(GameEntity& p_camera) {
        const FoVModifier wish = MostUrgent();
        const float now = p_camera.Get<Camera>().FoV;
        // A running transition is judged by its target, not by the present angle. Otherwise the
        // step would be computed anew from a shrinking rest: from 60 to 40 in 10 ticks, it would
        // fall from 2 to 1.8 after the first tick, and so on.
        if (IsNear(p_camera.Has<FoVTransition>() ? p_camera.Get<FoVTransition>().TargetFoV : now, wish.FoV)) return;
        // Don't divide by a duration of 0, because the difference may be 0 too.
        const float step = wish.Duration.Ticks > 0 ? std::abs(wish.FoV - now) / wish.Duration.Ticks
                                                   : std::numeric_limits<float>::infinity();
        // The step has no sign, since FoVUpdater takes the direction from the target. An infinite
        // step makes it arrive in its next update.
        p_camera.Replace<FoVTransition>({wish.FoV, step});
    }

private:
    FoVModifier MostUrgent() const {
        const FoVModifier* best = nullptr;
        // With equal priorities, the modifier that comes first in the group wins.
        for (const GameEntity& entity : m_modifiers)
            if (!best || entity.Get<FoVModifier>().Priority > best->Priority) best = &entity.Get<FoVModifier>();
        const auto& config = Config().Unique<FPSCameraConfigComponent>();
        // The usual angle is read from the config each time, so a value that the player sets in
        // the menu arrives by the same transition.
        return best ? *best : FoVModifier{config.Fov, config.BaseFoVTransition};
    }

    GroupOf<In::Game> m_modifiers;
};

struct FoVUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<FPSCamera, Camera, FoVTransition>();
    void Update(GameEntity& p_camera) {
        // Copies both values, which are still needed after the component is removed.
        const auto [target, step] = p_camera.Get<FoVTransition>();
        const float now = p_camera.Get<Camera>().FoV;
        // The last step is cut to land on the target: from 60 to 40 with a step of 6, the angles
        // are 54, 48, 42 and 40. The second condition ends a transition whose step and rest are
        // both 0.
        const bool arrives = step > std::abs(target - now) || target == now;
        if (arrives) p_camera.Remove<FoVTransition>();
        SetFoV(p_camera, arrives ? target : target > now ? now + step : now - step);
    }
};

// The emote camera takes its angle at once, without a transition. The comparison avoids a write in
// each update.
struct EmoteFoVModifiersApplier : DrovSystem {
    static constexpr auto Whom = AllOf<EmoteCamera, Camera>();
    bool IsReady() { return Config().HasUnique<EmoteCameraConfigComponent>(); }
    void Update(GameEntity& p_camera) {
        const float wanted = Config().Unique<EmoteCameraConfigComponent>().Fov;
        if (!IsNear(p_camera.Get<Camera>().FoV, wanted)) SetFoV(p_camera, wanted);
    }
};

}

SCHEDULED(Cameras::FoVModifiersApplier)
SCHEDULED(Cameras::FoVUpdater)
SCHEDULED(Cameras::EmoteFoVModifiersApplier)
