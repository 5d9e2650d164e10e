// During an emote, the player sees itself. A finger can move the camera around it.
#include "core/components/TransformComponents.h"
#include "core/components/ViewComponents.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "core/views/Listed.h"
#include "data/body/CameraConfigs.h"
#include "data/body/Cameras.h"
#include "data/body/Physics.h"
#include "data/body/Players.h"
#include "data/combat/CombatUI.h"
#include "engine/ShownPoses.h"
#include "gameplay/body/TransformsUtil.h"
#include "presentation/touch/TouchReceivers.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Cameras {

using Avatars::Animation::Emote;
using Players::LocalPlayer;
using Transforms::Position;
using Transforms::Rotation;

namespace {

// Shared by the systems and the view. When it is true, the camera entity and its config exist, so
// callers may fetch both without a check.
bool IsCurrentIn(Contexts& p_role) {
    const auto* current = p_role.game.TryUnique<CurrentCamera>();
    return p_role.game.Is<EmoteCamera>() && p_role.config.HasUnique<EmoteCameraConfigComponent>() && current &&
           current->Value == ECameraType::Emote;
}

struct CameraPose {
    Vector3 Place;
    Quaternion Rotation;
};

/// Looks from the player outwards, because a ray hits walls and ground only from the front.
Vector3 BeforeObstacles(Contexts& p_role, Vector3 p_wanted, Vector3 p_player) {
    const auto* layers = p_role.config.TryUnique<Physics::LayersConfigComponent>();
    if (!layers) return p_wanted;
    // The ray ends at the wanted place, so an obstacle behind the camera has no effect.
    const auto hit = DrovPhysics(p_role).Raycast(p_player, p_wanted - p_player, Distance(p_wanted, p_player),
                                                 {layers->ObstacleLayers});
    // The ratio counts from the player: with a wall 4 m away and a ratio of 0.9, the camera stands
    // at 3.6 m, a little before the wall.
    const float ratio = p_role.config.Unique<EmoteCameraConfigComponent>().DistanceRatioFromObstacles;
    return hit ? Lerp(p_player, hit->Point, ratio) : p_wanted;
}

// Places the camera in the direction of the yaw and lets it look back at a point above the feet.
// With a distance of 3, a camera height of 2 and a target height of 1, it stands 3 m away and 1 m
// above its target. The direction of view is computed after the check for obstacles, so a camera
// that was pulled in still faces the target.
CameraPose PoseAround(Contexts& p_role, Vector3 p_feet, float p_yaw) {
    const auto& settings = p_role.config.Unique<EmoteCameraConfigComponent>();
    const Vector3 away = Quaternion::FromAxisAngle(UP, p_yaw) * FORWARD * settings.CameraDistanceFromPlayer;
    const Vector3 target = p_feet + UP * settings.TargetHeightOnPlayer;
    const Vector3 place = BeforeObstacles(p_role, p_feet + UP * settings.CameraHeight + away, target);
    return {place, Quaternion::LookRotation(target - place)};
}

// CameraEntity and Settings dereference what they find. A system must first make sure that both
// exist, by IsCurrent or a check of its own.
class AEmoteCameraSystem : public DrovSystem {
protected:
    bool IsCurrent() const { return IsCurrentIn(Role()); }
    GameEntity& CameraEntity() const { return *Game().UniqueEntity<EmoteCamera>(); }
    const EmoteCameraConfigComponent& Settings() const { return Config().Unique<EmoteCameraConfigComponent>(); }
};

}

struct EmoteCameraAdder : AEmoteCameraSystem {
    // Is added to the player's yaw: a player facing 30 degrees gets the camera at 210, which is at
    // its back.
    static constexpr float BEHIND = 180;
    static constexpr auto Whom = AllOf<LocalPlayer, Emote>();

    bool IsReady() { return Game().Is<EmoteCamera>() && !UI().Is<Holdables::UI::PolaroidMenu>(); }
    void Update(GameEntity&) {
        // The request is repeated in each update of the emote. The other systems here start to
        // work only when CurrentCamera names the emote camera.
        Game().CreateEntity().Add<CurrentCameraTypeRequest>({ECameraType::Emote});
        // Resets the angle only while another camera is current, so an emote starts from behind,
        // and what the finger turns later is kept.
        if (!IsCurrent()) CameraEntity().Replace<EmoteCameraAngle>({BEHIND});
    }
};

struct EmoteCameraRotator : AEmoteCameraSystem {
    static constexpr auto Whom = AllOf<LocalPlayer, Emote>();

    bool IsReady() { return IsCurrent(); }
    void Update(GameEntity&) {
        const float turn = Controls::FreeFingerSwipe().X * Settings().RotationSpeed;
        // Without a swipe, the component is not replaced, so nothing is reported as changed.
        if (turn == 0) return;
        const float angle = CameraEntity().Get<EmoteCameraAngle>().Value + turn;
        // Without the clamp, the angle would keep growing as the finger circles the player.
        CameraEntity().Replace<EmoteCameraAngle>({Transforms::TransformsUtil::ClampAngle360(angle)});
    }
};

// The stored angle is relative to the player, so the camera also swings round when the player
// turns: a yaw of 90 and an angle of 180 give 270.
struct EmoteCameraRotationUpdate : AEmoteCameraSystem {
    static constexpr auto Whom = AllOf<LocalPlayer, Position, Rotation>();

    bool IsReady() { return IsCurrent(); }
    void Update(GameEntity& p_player) {
        const float yaw = p_player.Get<Rotation>().Value.EulerAngles().Y + CameraEntity().Get<EmoteCameraAngle>().Value;
        const auto [place, rotation] = PoseAround(Role(), p_player.Get<Position>().Value, yaw);
        CameraEntity().Replace<Position>({place});
        CameraEntity().Replace<Rotation>({rotation});
    }
};

/// When there are several pictures for each tick, all of them show what the hand has done.
class EmoteCameraView final : public ViewOf<GameEntity> {
    // Computes the pose again for a picture between two ticks, from the object on the screen
    // instead of the Position and Rotation of the tick. Without an instance of the player's view
    // there is nothing to follow, and the camera is left as it is.
    void OnLateUpdate() override {
        if (!Engine::ShownPoses::AreBetweenTicks || !IsLinked() || !IsCurrentIn(Role())) return;
        const GameEntity* player = LocalPlayerOf(Role().game);
        const auto* view = player ? player->TryGet<Views::ViewPrefabInstance>() : nullptr;
        if (!view || !view->Instance) return;
        const float swipe = Controls::ComingSwipe().X;
        // The coming swipe goes into a local sum only. The component is left to
        // EmoteCameraRotator, so that a movement is not added once for each picture.
        const float angle = Entity().Get<EmoteCameraAngle>().Value +
                            swipe * Role().config.Unique<EmoteCameraConfigComponent>().RotationSpeed;
        const auto [place, rotation] = PoseAround(Role(), view->Instance->WorldPosition(),
                                                  view->Instance->WorldRotation().EulerAngles().Y + angle);
        Owner().SetWorldPosition(place);
        Engine::ShownPoses::Turn(Owner(), rotation);
    }
};

}

SCHEDULED(Cameras::EmoteCameraAdder)
SCHEDULED(Cameras::EmoteCameraRotator)
SCHEDULED(Cameras::EmoteCameraRotationUpdate)
LISTED(Cameras::EmoteCameraView)
