// Things that a player carries in the hand: tools, weapons, things picked up. One at a time.
#pragma once
#include <cstdint>
#include <string>

#include "core/types/InputContract.h"
#include "core/types/WatchedPlace.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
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
COMPONENT(Holdable, .Game = {.Number = 354, .Changed = 588}, .Key = 118, .InBackup = true)

/// Stands on a held item and names its holder.
struct HoldableOwner {
    uint32_t OwnerId = 0;
};
FIELDS(HoldableOwner, OwnerId)
COMPONENT(HoldableOwner, .Game = {.Number = 357, .Changed = 589, .Removed = 590}, .Key = 121, .InBackup = true)
WATCHED_PLACE(HoldableOwner, Untold)

/// Stands on an item in use: a weapon aimed, a map unfolded, a camera raised.
struct HoldableInFocus {};
FIELDS(HoldableInFocus)
COMPONENT(HoldableInFocus, .Game = {.Number = 356, .Changed = 586, .Removed = 587}, .Key = 120, .InBackup = true)

/// The player has let the item go in this tick.
struct HoldableDropped {};
FIELDS(HoldableDropped)
COMPONENT(HoldableDropped, .Game = {355}, .Key = 119, .InBackup = true)

struct HoldableUnusable {};
FIELDS(HoldableUnusable)
COMPONENT(HoldableUnusable, .Game = {.Number = 361, .Changed = 591, .Removed = 592}, .Key = 365, .InBackup = true)

/// An item that was made for one player, and is kept for that player between uses.
struct HoldableTool {};
FIELDS(HoldableTool)
COMPONENT(HoldableTool, .Game = {358}, .Key = 122, .InBackup = true)

/// Stands on a tool, held or not, and names the player who owns it.
struct HoldableToolOwner {
    uint32_t OwnerId = 0;
};
FIELDS(HoldableToolOwner, OwnerId)
COMPONENT(HoldableToolOwner, .Game = {360}, .Key = 123, .InBackup = true)

/// The key by which a player's tool is found.
struct HoldableToolOwnerKey {
    uint32_t OwnerId = 0;
    std::string TemplateKey;
    friend bool operator==(const HoldableToolOwnerKey&, const HoldableToolOwnerKey&) = default;
};
FIELDS(HoldableToolOwnerKey, OwnerId, TemplateKey)

/// Sounds that are heard at the owner's place.
struct HoldableToolFeedback {
    AssetReference StartUsing;
    AssetReference StopUsing;
    AssetReference StartFocus;
    AssetReference StopFocus;
};
FIELDS(HoldableToolFeedback, StartUsing, StopUsing, StartFocus, StopFocus)
COMPONENT(HoldableToolFeedback, .Game = {359}, .InBackup = true)

struct WalkieTalkie {};
FIELDS(WalkieTalkie)
COMPONENT(WalkieTalkie, .Game = {366}, .Key = 128, .InBackup = true)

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
COMPONENT(Polaroid, .Game = {363}, .Key = 125, .InBackup = true)

/// The photo camera is turned towards its holder.
struct PolaroidInReverse {};
FIELDS(PolaroidInReverse)
COMPONENT(PolaroidInReverse, .Game = {.Number = 364, .Changed = 634, .Removed = 635}, .Key = 126, .InBackup = true)

/// The holder was turned round for the photo, and must be turned back.
struct PolaroidReverseRotationApplied {};
FIELDS(PolaroidReverseRotationApplied)
COMPONENT(PolaroidReverseRotationApplied, .Game = {365}, .Key = 127, .InBackup = true)

}

namespace Drovix::Holdables::Pickables {

/// The item lies in the world, and anybody can pick it up and throw it.
struct Pickable {};
FIELDS(Pickable)
COMPONENT(Pickable, .Game = {362}, .Key = 304, .InBackup = true)

}

namespace Drovix::Holdables::Inputs {

struct GrabHoldable {
    uint32_t HoldableId = 0;
};
FIELDS(GrabHoldable, HoldableId)
COMPONENT(GrabHoldable, .Commands = {103}, .Key = 300)
INPUT(GrabHoldable, .From = Player, .PerTick = 4, .Bytes = 16)

/// Takes the player's tool of that template, which is made when the player has none yet.
struct GrabHoldableTool {
    Text ToolAssetAddress;
};
FIELDS(GrabHoldableTool, ToolAssetAddress)
COMPONENT(GrabHoldableTool, .Commands = {104}, .Key = 301)
INPUT(GrabHoldableTool, .From = Player, .PerTick = 4, .Bytes = 256)

struct DropHoldable {};
FIELDS(DropHoldable)
COMPONENT(DropHoldable, .Commands = {102}, .Key = 299)
INPUT(DropHoldable, .From = Player, .PerTick = 4, .Bytes = 16)

struct ToggleHoldableFocus {};
FIELDS(ToggleHoldableFocus)
COMPONENT(ToggleHoldableFocus, .Commands = {106}, .Key = 303)
INPUT(ToggleHoldableFocus, .From = Player, .PerTick = 4, .Bytes = 16)

/// Turns the camera round.
struct PolaroidReverse {};
FIELDS(PolaroidReverse)
COMPONENT(PolaroidReverse, .Commands = {105}, .Key = 302)
INPUT(PolaroidReverse, .From = Player, .PerTick = 4, .Bytes = 16)

}

namespace Drovix::Indices {

struct HoldableToolKey {
    uint32_t OwnerId = 0;
    std::string TemplateKey;
    friend bool operator==(const HoldableToolKey&, const HoldableToolKey&) = default;
};
FIELDS(HoldableToolKey, OwnerId, TemplateKey)

struct HoldableToolOfOwner : OneByRule<HoldableToolKey, In::Game> {};
struct HoldableOwner : One<&Holdables::HoldableOwner::OwnerId, In::Game> {};
struct HoldableToolOwner : Many<&Holdables::HoldableToolOwner::OwnerId, In::Game> {};

}
