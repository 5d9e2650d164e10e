/*
 * Adds the component types for transforms, controls, physics, players and cameras to the table it
 * is given. One public function calls five file-local helpers, and each helper serves one
 * namespace, so a new type goes into the helper of its namespace. View components take a second
 * path: they go to Assets::AddSceneComponents and not into the table's Add lists.
 */
#include "gameplay/body/Types.h"

#include "assets/SceneComponents.h"
#include "core/types/TypeTable.h"
#include "gameplay/body/CameraConfigs.h"
#include "gameplay/body/Cameras.h"
#include "gameplay/body/Controls.h"
#include "gameplay/body/Following.h"
#include "gameplay/body/Physics.h"
#include "gameplay/body/PlayerController.h"
#include "gameplay/body/Players.h"
#include "gameplay/body/SpeedModifiers.h"
#include "gameplay/body/TransformCommands.h"
#include "gameplay/body/TransformViews.h"
#include "gameplay/body/Transforms.h"

namespace Drovix {
namespace {

// The using directive stays inside the function, here and in the other helpers, so short names
// such as Collision or Camera do not leak from one helper into the next.
void AddTransforms(TypeTable& p_types) {
    using namespace Transforms;
    p_types.Add<Direction, WorldPosition, FixedWorldRotation, SpinMove, SaveLastPosition, SaveLastRotation,
                LastPosition, LastRotation, LastWorldPosition, LastWorldRotation, PositionBuffer, WaitingForTeleport>();
    p_types.Add<Translate, Rotate, Teleport, CheatTeleport>();
    p_types
        .Add<FollowPosition, FollowRotation, ComputeDistanceToLocalPlayer, DistanceToLocalPlayer, AngleToLocalPlayer>();
    p_types.Add<SpeedModifierData, CrouchSpeedModifier, ReviveMoveSpeedModifier, HoldableInFocusSpeedModifier,
                HoldableInFocusSpeedModifierBackup>();
    // This call gets no table. Someone looking for where a view of this folder is added has to
    // look here, not in the p_types.Add lists.
    Assets::AddSceneComponents<PositionView, RotationView, LimitedRotationView, DirectionView, GameParentView>();
}

void AddControls(TypeTable& p_types) {
    using namespace Controls;
    p_types.Add<Frozen, MovedByJoystick, MovedByJoystickBackup, JoystickBuffer, MovedBySwipe, MovedBySwipeBackup,
                SwipeBuffer, BlockSwipeRotate, Swipping, TouchInput, TouchInputConfigComponent>();
    p_types.Add<PlayerController, PlayerControllerGrounded, PlayerControllerVelocity, PlayerControllerMovement,
                PlayerControllerMoved, Jump>();
    // The Controls prefix is needed to say which UI is meant, because Players has a nested UI
    // namespace as well.
    p_types.Add<Controls::UI::Joystick, Controls::UI::ControlsSettingsMenu,
                Controls::UI::Inputs::OpenControlsSettingsMenu>();
}

void AddPhysics(TypeTable& p_types) {
    using namespace Physics;
    p_types.Add<CollisionData, Collider, Collision, Trigger, Collisions, Triggers, InTriggerZone, Rigidbody,
                RigidbodyMember, RigidbodyMemberRuntime, LayersConfigComponent>();
}

void AddPlayers(TypeTable& p_types) {
    using namespace Players;
    p_types.Add<Player, LocalPlayer, PlayerHead, OutOfCity, PlayerDisconnected, PlayerDespawnTimer, PlayerName,
                PlayerInfo, InFTUe, PlayersConfigComponent>();
    p_types.Add<Players::UI::ChangeNameMenu, Players::UI::Inputs::OpenChangeNameMenu>();
}

void AddCameras(TypeTable& p_types) {
    using namespace Cameras;
    p_types.Add<Camera, CameraType, ActiveCamera, CurrentCamera, CurrentCameraTypeRequest, FPSCamera, CustoCamera,
                CinematicCamera, EmoteCamera, UICamera, LayerCulling, EmoteCameraAngle, HeadBobbing, CameraShake>();
    p_types.Add<FoVModifier, FoVTransition, CustomFoV, CustomFoVBackup, SpeedFoV>();
    p_types.Add<CameraConfigComponent, AvatarPoseCameraOffset, FPSCameraConfigComponent, EmoteCameraConfigComponent>();
}

}

// All helpers fill the same table and none reads what another has added. A second call would pass
// each type to the table again.
void AddBodyTypes(TypeTable& p_types) {
    AddTransforms(p_types);
    AddControls(p_types);
    AddPhysics(p_types);
    AddPlayers(p_types);
    AddCameras(p_types);
}

}
