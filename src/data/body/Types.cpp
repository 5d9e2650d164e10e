/*
 * Puts the data types of players, their movement, physics and cameras into a TypeTable.
 * AddBodyTypes is the one function here that other sources can call; it passes the caller's table
 * by reference through five helpers, which hand lists of types to Add as template arguments. The
 * helpers keep no state of their own, so what they leave behind is in the table. A new type has to
 * be named in one of these lists to enter the table from here.
 */
#include "data/body/Types.h"

#include "core/types/TypeTable.h"
#include "data/body/CameraConfigs.h"
#include "data/body/Cameras.h"
#include "data/body/Controls.h"
#include "data/body/Following.h"
#include "data/body/Physics.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/body/SpeedModifiers.h"
#include "data/body/TransformCommands.h"
#include "data/body/Transforms.h"

namespace Drovix {
namespace {

void AddTransforms(TypeTable& p_types) {
    using namespace Transforms;
    // PastBody from the same header is not in the list: it has neither a FIELDS nor a COMPONENT
    // row and lives inside PositionBuffer.
    p_types.Add<Direction, WorldPosition, FixedWorldRotation, SpinMove, SaveLastPosition, SaveLastRotation,
                LastPosition, LastRotation, LastWorldPosition, LastWorldRotation, PositionBuffer, WaitingForTeleport>();
    p_types.Add<Translate, Rotate, Teleport, CheatTeleport>();
    p_types
        .Add<FollowPosition, FollowRotation, ComputeDistanceToLocalPlayer, DistanceToLocalPlayer, AngleToLocalPlayer>();
    p_types.Add<SpeedModifierData, CrouchSpeedModifier, ReviveMoveSpeedModifier, HoldableInFocusSpeedModifier,
                HoldableInFocusSpeedModifierBackup>();
}

// The using directive ends with the function, so the short names of Controls don't meet those of
// Physics or Players below.
void AddControls(TypeTable& p_types) {
    using namespace Controls;
    p_types.Add<Frozen, MovedByJoystick, MovedByJoystickBackup, JoystickBuffer, MovedBySwipe, MovedBySwipeBackup,
                SwipeBuffer, BlockSwipeRotate, Swipping, TouchInput, TouchInputConfigComponent>();
    p_types.Add<PlayerController, PlayerControllerGrounded, PlayerControllerVelocity, PlayerControllerMovement,
                PlayerControllerMoved, Jump>();
    // A bare UI would be ambiguous wherever Drovix::UI is declared too, since the using directive
    // makes Controls::UI visible beside it.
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

void AddBodyTypes(TypeTable& p_types) {
    AddTransforms(p_types);
    AddControls(p_types);
    AddPhysics(p_types);
    AddPlayers(p_types);
    AddCameras(p_types);
}

}
