// The height of a player's eyes. The server needs it too: shots start there.
#include <algorithm>

#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "data/body/CameraConfigs.h"
#include "data/body/Cameras.h"
#include "data/body/Players.h"

namespace Drovix::Cameras {

using Avatars::Animation::AvatarPose;
using Networking::Snapshots::Authority;

// Moves the eyes of a simulated player up and down while it walks, and puts its head entity at the
// height of its pose. The first system keeps the current offset and its direction in HeadBobbing,
// from tick to tick. The second adds that offset to the one configured for the pose and writes the
// sum to the head.
struct HeadBobbingOffsetComputer : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, Animations::Motion, Authority>();

    bool IsReady() { return Config().UniqueOrDefault<FPSCameraConfigComponent>().enableHeadBobbing; }

    void Update(GameEntity& p_player) {
        if (!p_player.Has<HeadBobbing>()) return p_player.Add<HeadBobbing>({0, true});
        const auto& config = Config().Unique<FPSCameraConfigComponent>();
        const Vector3 motion = p_player.Get<Animations::Motion>().Value;
        // Y is left out, so that a fall or a jump doesn't count as walking speed.
        const float speed = Vector2{motion.X, motion.Z}.Length() * Times::Duration::TICKS_PER_SECOND;
        const auto at = [&](const std::optional<Curve>& p_curve) { return p_curve ? p_curve->Evaluate(speed) : 0; };
        const float amplitude = at(config.HeadBobbingAmplitudeForSpeed),
                    step = at(config.HeadBobbingTranslationForSpeed);

        const auto [before, wasRising] = p_player.Get<HeadBobbing>();
        const float offset = wasRising ? before + step : before - step;
        // The direction turns after the offset has passed the amplitude, so it can overshoot by up
        // to one step. With amplitude 0.05 and step 0.02, a rising 0.04 becomes 0.06 and turns,
        // and the next tick gives 0.04 again.
        const bool isRising = wasRising ? offset <= amplitude : offset < -amplitude;
        if (std::abs(offset - before) >= 0.001f || isRising != wasRising)
            p_player.Replace<HeadBobbing>({offset, isRising});
    }
};

struct PlayerHeadPositionSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, AvatarPose, Authority>();

    bool IsReady() { return Config().HasUnique<FPSCameraConfigComponent>(); }

    void Update(GameEntity& p_player) {
        const auto& offsets = Config().Unique<FPSCameraConfigComponent>().AvatarPoseOffsets;
        const auto eyes = std::ranges::find(offsets, p_player.Get<AvatarPose>().Current, &AvatarPoseCameraOffset::Pose);
        GameEntity* head = Game().Find<Indices::PlayerHead>(p_player.Get<Id>().Value);
        // A head that doesn't exist yet, or a pose without a configured offset, is no error: the
        // position stays as it was.
        if (!head || eyes == offsets.end()) return;
        const float bobbing = p_player.GetOrDefault<HeadBobbing>().CurrentOffset;
        head->Replace<Transforms::Position>({eyes->Offset + UP * bobbing});
    }
};

}

SCHEDULED(Cameras::HeadBobbingOffsetComputer)
SCHEDULED(Cameras::PlayerHeadPositionSetter)
