// How a character stands, moves and gestures.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "core/math/Vectors.h"
#include "core/types/InputContract.h"
#include "core/types/WatchedPlace.h"
#include "data/combat/Weapons.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Animations {

// The animator knows the numbers of these.
enum class EAttackState : int32_t {
    Idle = 0,
    Charging = 1,
    Execute = 2,
    Cooldown = 3,
    Defending = 4,
    Aiming = 5,
    Reloading = 6
};
VALUES(EAttackState, Idle, Charging, Execute, Cooldown, Defending, Aiming, Reloading)

enum class EJumpState : int32_t { Grounded = 0, Jumping = 1, Falling = 2 };
VALUES(EJumpState, Grounded, Jumping, Falling)

enum class EHoldableType : int32_t {
    None = 0,
    Binoculars = 1,
    WalkieTalkie = 2,
    Map = 3,
    Screwdriver = 4,
    Pickable = 5,
    Polaroid = 6
};
VALUES(EHoldableType, None, Binoculars, WalkieTalkie, Map, Screwdriver, Pickable, Polaroid)

enum class EEmotes : int32_t { Default = 0, Emote0 = 1, Emote1 = 2, Emote2 = 3, Emote3 = 4, Emote4 = 5, Emote5 = 6 };
VALUES(EEmotes, Default, Emote0, Emote1, Emote2, Emote3, Emote4, Emote5)

struct CharacterAttackState {
    EAttackState Current = EAttackState::Idle;
    uint32_t ActionTick = 0;  ///< of the last change
};
FIELDS(CharacterAttackState, Current, ActionTick)
COMPONENT(CharacterAttackState, .Game = {.Number = 134, .Changed = 56, .Removed = 57}, .Key = 74, .InBackup = true)

struct CharacterWeaponPose {
    EWeaponPose Current = EWeaponPose::None;
};
FIELDS(CharacterWeaponPose, Current)
COMPONENT(CharacterWeaponPose, .Game = {135}, .Key = 75, .InBackup = true)

struct Motion {
    Vector3 Value;  ///< the movement of the last tick, as the character sees it: x sideways, z forward
};
FIELDS(Motion, Value)
COMPONENT(Motion, .Game = {.Number = 136, .Changed = 620}, .Key = 76, .InBackup = true)
WATCHED_PLACE(Motion, OnGround)
/// The avatar's steps follow this value, with a delay, so it needs no more digits. But a player who creeps must not
/// seem to stand.
inline Motion ForWatchers(const Motion& p_motion) {
    constexpr float CREEPING = 0.1f;  // metres a tick
    const float steps = p_motion.Value.SqrLength() < CREEPING * CREEPING ? 64 : 16;
    return {VectorExtension::SetY(VectorExtension::Rounded(p_motion.Value, steps), 0)};
}

}

namespace Drovix::Avatars::Animation {

enum class EPose : uint8_t { Stand = 0, Crouch = 1, LyingDown = 2, Sit = 3, SitOnGround = 4 };
VALUES(EPose, Stand, Crouch, LyingDown, Sit, SitOnGround)

struct AvatarPose {
    EPose Current = EPose::Stand;
};
FIELDS(AvatarPose, Current)
COMPONENT(AvatarPose, .Game = {.Number = 173, .Changed = 43}, .Key = 207, .InBackup = true)

/// The character stands up as soon as there is room above it. To make one stand, set this, not the pose.
struct WantsToStand {};
FIELDS(WantsToStand)
COMPONENT(WantsToStand, .Game = {.Number = 701, .Changed = 702, .Removed = 703}, .Key = 389, .ForPredictor = true,
          .InBackup = true)

struct AvatarHoldingMap {};
FIELDS(AvatarHoldingMap)
COMPONENT(AvatarHoldingMap, .Game = {.Number = 172, .Changed = 41, .Removed = 42}, .Key = 206, .InBackup = true)

/// A clip that plays instead of the usual one while the character does nothing.
struct AvatarCustomIdle {
    AssetReference AnimationClip;
};
FIELDS(AvatarCustomIdle, AnimationClip)
COMPONENT(AvatarCustomIdle, .Game = {.Number = 171, .Changed = 37, .Removed = 38}, .Key = 205, .InBackup = true)

struct Emote {
    Text EmoteName;
    uint32_t StartTick = 0;
    Times::Duration Lifetime;
};
FIELDS(Emote, EmoteName, StartTick, Lifetime)
COMPONENT(Emote, .Game = {.Number = 174, .Changed = 75, .Removed = 76}, .Key = 210, .InBackup = true)

struct ChangeAvatarPose {
    EPose Pose = EPose::Stand;
};
FIELDS(ChangeAvatarPose, Pose)
COMPONENT(ChangeAvatarPose, .Commands = {14}, .Key = 209)
INPUT(ChangeAvatarPose, .From = Player, .PerTick = 4, .Bytes = 16)

struct ChangeAvatarHoldingMap {
    bool Value = false;
};
FIELDS(ChangeAvatarHoldingMap, Value)
COMPONENT(ChangeAvatarHoldingMap, .Commands = {13}, .Key = 208)

struct PlayEmote {
    Text EmoteName;
    Times::Duration Lifetime;
};
FIELDS(PlayEmote, EmoteName, Lifetime)
COMPONENT(PlayEmote, .Commands = {15}, .Key = 211)
INPUT(PlayEmote, .From = Player, .PerTick = 4, .Bytes = 256, .MustArrive = true)

/// An entry of the emote menu.
struct EmoteAsset {
    SpriteReference IconRef;
    float AnimationLength = 0;  ///< seconds
};
FIELDS(EmoteAsset, IconRef, AnimationLength)

}
