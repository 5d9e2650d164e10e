// During an emote, the player sees itself. A finger can move the camera around it.
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "data/body/CameraConfigs.h"
#include "data/body/Cameras.h"
#include "data/body/Physics.h"
#include "data/body/Players.h"
#include "data/combat/CombatUI.h"
#include "gameplay/body/TransformsUtil.h"
#include "presentation/touch/TouchReceivers.h"

namespace Drovix::Cameras {

using Avatars::Animation::Emote;
using Players::LocalPlayer;
using Transforms::Position;
using Transforms::Rotation;

namespace {

class AEmoteCameraSystem : public DrovSystem {
protected:
    bool IsCurrent() const {
        const auto* current = Game().TryUnique<CurrentCamera>();
        return Game().Is<EmoteCamera>() && Config().HasUnique<EmoteCameraConfigComponent>() && current &&
               current->Value == ECameraType::Emote;
    }
    GameEntity& CameraEntity() const { return *Game().UniqueEntity<EmoteCamera>(); }
    const EmoteCameraConfigComponent& Settings() const { return Config().Unique<EmoteCameraConfigComponent>(); }
};

}

struct EmoteCameraAdder : AEmoteCameraSystem {
    static constexpr float BEHIND = 180;
    static constexpr auto Whom = AllOf<LocalPlayer, Emote>();

    bool IsReady() { return Game().Is<EmoteCamera>() && !UI().Is<Holdables::UI::PolaroidMenu>(); }
    void Update(GameEntity&) {
        Game().CreateEntity().Add<CurrentCameraTypeRequest>({ECameraType::Emote});
        if (!IsCurrent()) CameraEntity().Replace<EmoteCameraAngle>({BEHIND});
    }
};

struct EmoteCameraRotator : AEmoteCameraSystem {
    static constexpr auto Whom = AllOf<LocalPlayer, Emote>();

    bool IsReady() { return IsCurrent(); }
    void Update(GameEntity&) {
        const float turn = Controls::FreeFingerSwipe().X * Settings().RotationSpeed;
        if (turn == 0) return;
        const float angle = CameraEntity().Get<EmoteCameraAngle>().Value + turn;
        CameraEntity().Replace<EmoteCameraAngle>({Transforms::TransformsUtil::ClampAngle360(angle)});
    }
};

struct EmoteCameraRotationUpdate : AEmoteCameraSystem {
    static constexpr auto Whom = AllOf<LocalPlayer, Position, Rotation>();

    bool IsReady() { return IsCurrent(); }
    void Update(GameEntity& p_player) {
        const Vector3 feet = p_player.Get<Position>().Value;
        const float yaw = p_player.Get<Rotation>().Value.EulerAngles().Y + CameraEntity().Get<EmoteCameraAngle>().Value;
        const Vector3 away = Quaternion::FromAxisAngle(UP, yaw) * FORWARD * Settings().CameraDistanceFromPlayer;
        const Vector3 place = BeforeObstacles(feet + UP * Settings().CameraHeight + away, feet);
        CameraEntity().Replace<Position>({place});
        CameraEntity().Replace<Rotation>(
            {Quaternion::LookRotation(feet + UP * Settings().TargetHeightOnPlayer - place)});
    }

private:
    static constexpr float OWN_GROUND = 0.5f;  ///< metres: the ground under the player is no obstacle

    Vector3 BeforeObstacles(Vector3 p_wanted, Vector3 p_feet) const {
        const auto* layers = Config().TryUnique<Physics::LayersConfigComponent>();
        if (!layers) return p_wanted;
        const auto hit = DrovPhysics(Role()).Raycast(p_wanted, p_feet - p_wanted,
                                                     Distance(p_wanted, p_feet) - OWN_GROUND, {layers->ObstacleLayers});
        return hit ? Lerp(p_feet, hit->Point, Settings().DistanceRatioFromObstacles) : p_wanted;
    }
};

}

SCHEDULED(Cameras::EmoteCameraAdder)
SCHEDULED(Cameras::EmoteCameraRotator)
SCHEDULED(Cameras::EmoteCameraRotationUpdate)
