// What a player carries in the hand: tools, weapons, things picked up. One at a time.
#pragma once
#include <cstdint>
#include <string>

#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Holdables {

/// How an item comes into use once it is held.
enum class EHoldableFocusBehaviour : uint8_t { NoFocus = 0, FocusOnly = 1, FocusToggleButton = 2, FocusHoldButton = 3 };
VALUES(EHoldableFocusBehaviour, NoFocus, FocusOnly, FocusToggleButton, FocusHoldButton)

struct Holdable {
    EHoldableFocusBehaviour FocusBehaviour = EHoldableFocusBehaviour::NoFocus;
    SpriteReference FocusIcon;
    SpriteReference StopFocusIcon;
};
FIELDS(Holdable, FocusBehaviour, FocusIcon, StopFocusIcon)

/// On a held item: who holds it.
struct HoldableOwner {
    uint32_t OwnerId = 0;
};
FIELDS(HoldableOwner, OwnerId)

/// In use: a weapon aimed, a map unfolded, a camera raised.
struct HoldableInFocus {};
FIELDS(HoldableInFocus)

/// Let go in this tick.
struct HoldableDropped {};
FIELDS(HoldableDropped)

struct HoldableUnusable {};
FIELDS(HoldableUnusable)

/// Made for one player and kept for it between uses.
struct HoldableTool {};
FIELDS(HoldableTool)

/// On a tool, held or not: whose it is.
struct HoldableToolOwner {
    uint32_t OwnerId = 0;
};
FIELDS(HoldableToolOwner, OwnerId)

/// What a player's tool is found by.
struct HoldableToolOwnerKey {
    uint32_t OwnerId = 0;
    std::string TemplateKey;
    friend bool operator==(const HoldableToolOwnerKey&, const HoldableToolOwnerKey&) = default;
};
FIELDS(HoldableToolOwnerKey, OwnerId, TemplateKey)

/// Sounds at the owner's place.
struct HoldableToolFeedback {
    AssetReference StartUsing;
    AssetReference StopUsing;
    AssetReference StartFocus;
    AssetReference StopFocus;
};
FIELDS(HoldableToolFeedback, StartUsing, StopUsing, StartFocus, StopFocus)

struct WalkieTalkie {};
FIELDS(WalkieTalkie)

/// A photo camera. Its rear looks away from the player, its front at the player. Angles in degrees.
struct Polaroid {
    float CameraSize = 0;  ///< side of the picture, as a share of the screen's height
    Vector3 RearCamPositionOffset;
    ESpace RearCamPositionOffsetSpace = ESpace::World;
    Quaternion RearCamRotationOffset;
    ESpace RearCamRotationOffsetSpace = ESpace::World;
    float RearCamFov = 0;
    Vector3 FrontCamPositionOffset;
    ESpace FrontCamPositionOffsetSpace = ESpace::World;
    Quaternion FrontCamRotationOffset;
    ESpace FrontCamRotationOffsetSpace = ESpace::World;
    float FrontCamFov = 0;
};
FIELDS(Polaroid, CameraSize, RearCamPositionOffset, RearCamPositionOffsetSpace, RearCamRotationOffset,
       RearCamRotationOffsetSpace, RearCamFov, FrontCamPositionOffset, FrontCamPositionOffsetSpace,
       FrontCamRotationOffset, FrontCamRotationOffsetSpace, FrontCamFov)

/// Turned towards its holder.
struct PolaroidInReverse {};
FIELDS(PolaroidInReverse)

/// The holder was turned round for it and must be turned back.
struct PolaroidReverseRotationApplied {};
FIELDS(PolaroidReverseRotationApplied)

IN_BACKUP(Holdable, HoldableOwner, HoldableInFocus, HoldableDropped, HoldableUnusable, HoldableTool, HoldableToolOwner)
IN_BACKUP(HoldableToolFeedback, WalkieTalkie, Polaroid, PolaroidInReverse, PolaroidReverseRotationApplied)

}

namespace Drovix::Holdables::Pickables {

/// Lies in the world for anybody to pick up and throw.
struct Pickable {};
FIELDS(Pickable)

IN_BACKUP(Pickable)

}

namespace Drovix::Holdables::Inputs {

struct GrabHoldable {
    uint32_t HoldableId = 0;
};
FIELDS(GrabHoldable, HoldableId)

/// Takes the player's tool of that template, which is made when the player has none yet.
struct GrabHoldableTool {
    Text ToolAssetAddress;
};
FIELDS(GrabHoldableTool, ToolAssetAddress)

struct DropHoldable {};
FIELDS(DropHoldable)

struct ToggleHoldableFocus {};
FIELDS(ToggleHoldableFocus)

/// Turns the camera round.
struct PolaroidReverse {};
FIELDS(PolaroidReverse)

}
