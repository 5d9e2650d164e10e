// Pins float over a point of the world: icons, name labels, buttons. A pin is a UI entity with the component Pin, and
// with those of the components below that it needs. Most of them come from its template.
#pragma once
#include <cstdint>
#include <functional>

#include "core/math/ColorPalette.h"
#include "core/math/Ranges.h"
#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Pins {

struct Pin {};
FIELDS(Pin)
COMPONENT(Pin, .UI = {82})

/// The parent of all pins.
struct PinsOverlay {};
FIELDS(PinsOverlay)
COMPONENT(PinsOverlay, .UI = {109}, .IsUnique = true)

/// In a full hub, names further away than that lie behind nearer ones. So strangers there have no pin.
struct CrowdedNames {
    float Range = 0;  ///< metres
};
FIELDS(CrowdedNames, Range)
COMPONENT(CrowdedNames, .UI = {280}, .IsUnique = true)

/// A place of the realm that shows a pin.
struct PinSpawner {
    AssetReference PinTemplate;
};
FIELDS(PinSpawner, PinTemplate)
COMPONENT(PinSpawner, .Game = {421}, .Key = 4, .InBackup = true)

/// Stands on the pin that a PinSpawner shows, and names the PinSpawner's entity.
struct PinSpawned {
    uint32_t SpawningEntityID = 0;
};
FIELDS(PinSpawned, SpawningEntityID)
COMPONENT(PinSpawned, .UI = {110})

struct PinFollowGameEntity {
    uint32_t GameEntityId = 0;
    Vector3 Offset;  ///< in the space of the entity
};
FIELDS(PinFollowGameEntity, GameEntityId, Offset)
COMPONENT(PinFollowGameEntity, .UI = {89})

/// An offset on the screen, in units of the overlay.
struct PinUIPositionOffset {
    Vector2 Offset;
};
FIELDS(PinUIPositionOffset, Offset)
COMPONENT(PinUIPositionOffset, .UI = {116})

/// The pin is visible at distances from Min to Max metres.
struct PinDistance {
    float Min = 0, Max = 0;
    float Normalized = 0;  ///< 0 at Min, 1 at Max
};
FIELDS(PinDistance, Min, Max, Normalized)
COMPONENT(PinDistance, .UI = {87})

struct PinDistanceModifier {
    float Factor = 0;  ///< of the greatest distance
};
FIELDS(PinDistanceModifier, Factor)
COMPONENT(PinDistanceModifier, .UI = {88})

/// The cone in front of the camera in which the pin is visible.
struct PinVisibleAngle {
    float Angle = 0;  ///< degrees, from side to side
};
FIELDS(PinVisibleAngle, Angle)
COMPONENT(PinVisibleAngle, .UI = {118})

/// The pin is near enough, in the cone, and not blocked.
struct PinVisible {};
FIELDS(PinVisible)
COMPONENT(PinVisible, .UI = {117})

/// The pin is hidden while something stands between it and the camera. It has PinBlocked then.
struct PinObstacleCheck {};
FIELDS(PinObstacleCheck)
COMPONENT(PinObstacleCheck, .UI = {104})

struct PinBlocked {};
FIELDS(PinBlocked)
COMPONENT(PinBlocked, .UI = {85})

/// The pin stays as it is until then, whatever passes in front of it.
struct PinSteady {
    double Until = 0;  ///< game time
};
FIELDS(PinSteady, Until)
COMPONENT(PinSteady, .UI = {281})

/// The pin is never shown, whatever the other components say.
struct PinHide {};
FIELDS(PinHide)
COMPONENT(PinHide, .UI = {91})

// Value is the size of the present tick, between the other two members. PinOpacity is like it.
struct PinSize {
    float Min = 0, Max = 0;
    float Value = 0;
};
FIELDS(PinSize, Min, Max, Value)
COMPONENT(PinSize, .UI = {.Number = 108, .Changed = 247})

struct PinOpacity {
    float Min = 0, Max = 1;
    float Value = 0;

    static PinOpacity Cleared() { return {.Max = 0}; }
};
FIELDS(PinOpacity, Min, Max, Value)
COMPONENT(PinOpacity, .UI = {.Number = 105, .Changed = 244})

/// When the pin is out of sight, it stays at the edge of the screen for a while.
struct PinSticking {
    Times::Duration Duration;
};
FIELDS(PinSticking, Duration)
COMPONENT(PinSticking, .UI = {.Number = 111, .Changed = 248, .Removed = 249})

/// The pin is at the edge now.
struct PinStickingVisibility {};
FIELDS(PinStickingVisibility)
COMPONENT(PinStickingVisibility, .UI = {.Number = 112, .Changed = 250, .Removed = 251})

struct PinInteractable {};
FIELDS(PinInteractable)
COMPONENT(PinInteractable, .UI = {.Number = 98, .Changed = 240, .Removed = 241})

struct PinInteractDistance {
    float Max = 0;  ///< metres
};
FIELDS(PinInteractDistance, Max)
COMPONENT(PinInteractDistance, .UI = {99})

struct PinInteractionBlocked {};
FIELDS(PinInteractionBlocked)
COMPONENT(PinInteractionBlocked, .UI = {100})

struct PinTap {
    std::function<void()> Interaction;
};
FIELDS(PinTap, Interaction)
COMPONENT(PinTap, .UI = {.Number = 113, .Changed = 253})

struct PinTapFeedback {
    AssetReference InteractionSoundAsset;
};
FIELDS(PinTapFeedback, InteractionSoundAsset)
COMPONENT(PinTapFeedback, .UI = {.Number = 114, .Changed = 252})

/// A button to keep pressed.
struct PinHold {
    LocalizedString CallToActionLabel;
    LocalizedString HoldingActionLabel;
    Times::Duration HoldDuration;
    float TouchPositionOffset = 118;  ///< the height of the progress bar above the button, which a finger covers
};
FIELDS(PinHold, CallToActionLabel, HoldingActionLabel, HoldDuration, TouchPositionOffset)
COMPONENT(PinHold, .UI = {.Number = 92, .Changed = 237})

struct PinHolding {};
FIELDS(PinHolding)
COMPONENT(PinHolding, .UI = {.Number = 95, .Changed = 235, .Removed = 236})

/// The function that is called when the button was held long enough.
struct PinHoldAction {
    std::function<void()> Action;
};
FIELDS(PinHoldAction, Action)
COMPONENT(PinHoldAction, .UI = {93})

struct PinHoldStartAction {
    std::function<void()> Action;
};
FIELDS(PinHoldStartAction, Action)
COMPONENT(PinHoldStartAction, .UI = {96})

struct PinHoldFeedback {
    AssetReference StartHoldingSoundAsset;
    AssetReference WhileHoldingSoundAsset;
};
FIELDS(PinHoldFeedback, StartHoldingSoundAsset, WhileHoldingSoundAsset)
COMPONENT(PinHoldFeedback, .UI = {.Number = 94, .Changed = 234})

struct PinIcon {
    SpriteReference IconRef;
};
FIELDS(PinIcon, IconRef)
COMPONENT(PinIcon, .UI = {.Number = 97, .Changed = 238, .Removed = 239})

struct PinBackground {
    SpriteReference BackgroundRef;
};
FIELDS(PinBackground, BackgroundRef)
COMPONENT(PinBackground, .UI = {.Number = 83, .Changed = 230, .Removed = 231})

struct PinBackgroundColor {
    Drovix::Color Color;
};
FIELDS(PinBackgroundColor, Color)
COMPONENT(PinBackgroundColor, .UI = {.Number = 84, .Changed = 229})

/// The colour of the icon and of the distance.
struct PinColor {
    Drovix::Color Color;
};
FIELDS(PinColor, Color)
COMPONENT(PinColor, .UI = {.Number = 86, .Changed = 232})

struct PinOutlineColor {
    Drovix::Color Color;
};
FIELDS(PinOutlineColor, Color)
COMPONENT(PinOutlineColor, .UI = {.Number = 106, .Changed = 245, .Removed = 246})

/// A gradient over the icon.
struct PinGradient {
    Color ColorStart;
    Color ColorEnd;
};
FIELDS(PinGradient, ColorStart, ColorEnd)
COMPONENT(PinGradient, .UI = {.Number = 90, .Changed = 233})

/// The label with a player's name.
struct PinLabel {
    Drovix::Color Color;
    ColorPalette Gradient;
    bool IsMinion = false;
    bool IsEnemy = false;
};
FIELDS(PinLabel, Color, Gradient, IsMinion, IsEnemy)
COMPONENT(PinLabel, .UI = {.Number = 101, .Changed = 242})

struct PinLevel {
    int32_t Level = 0;
};
FIELDS(PinLevel, Level)
COMPONENT(PinLevel, .UI = {.Number = 102, .Changed = 243})

struct PinText {
    Drovix::Text Text;
};
FIELDS(PinText, Text)
COMPONENT(PinText, .UI = {.Number = 115, .Changed = 254})

struct PinProgression {
    LocalizedString ProgressionTerm;
};
FIELDS(PinProgression, ProgressionTerm)
COMPONENT(PinProgression, .UI = {107})

/// The pin shrinks to a miniature between these distances.
struct PinMiniaturization {
    FloatRange TransitionDistances;
};
FIELDS(PinMiniaturization, TransitionDistances)
COMPONENT(PinMiniaturization, .UI = {103})

}

namespace Drovix::Indices {

struct PinFollowGameEntity : Many<&Pins::PinFollowGameEntity::GameEntityId, In::UI> {};
struct PinSpawned : One<&Pins::PinSpawned::SpawningEntityID, In::UI> {};

}
