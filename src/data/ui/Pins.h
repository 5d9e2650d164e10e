// Pins float over a point of the world: icons, name labels, buttons. A pin is a UI entity with Pin and what it needs of
// the components below, most of them from its template.
#pragma once
#include <cstdint>
#include <functional>

#include "core/math/ColorPalette.h"
#include "core/math/Ranges.h"
#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Pins {

struct Pin {};
FIELDS(Pin)

/// The parent of all pins.
struct PinsOverlay {};
FIELDS(PinsOverlay)

/// A place of the realm that shows a pin.
struct PinSpawner {
    AssetReference PinTemplate;
};
FIELDS(PinSpawner, PinTemplate)

/// On the pin of such a place.
struct PinSpawned {
    uint32_t SpawningEntityID = 0;
};
FIELDS(PinSpawned, SpawningEntityID)

struct PinFollowGameEntity {
    uint32_t GameEntityId = 0;
    Vector3 Offset;  ///< in the space of the entity
};
FIELDS(PinFollowGameEntity, GameEntityId, Offset)

/// On the screen, in units of the overlay.
struct PinUIPositionOffset {
    Vector2 Offset;
};
FIELDS(PinUIPositionOffset, Offset)

/// It is visible from Min to Max metres.
struct PinDistance {
    float Min = 0, Max = 0;
    float Normalized = 0;  ///< 0 at Min, 1 at Max
};
FIELDS(PinDistance, Min, Max, Normalized)

struct PinDistanceModifier {
    float Factor = 0;  ///< of the greatest distance
};
FIELDS(PinDistanceModifier, Factor)

/// The cone in front of the camera in which it is visible.
struct PinVisibleAngle {
    float Angle = 0;  ///< degrees, from side to side
};
FIELDS(PinVisibleAngle, Angle)

/// Near enough, in the cone, not blocked.
struct PinVisible {};
FIELDS(PinVisible)

/// Hidden while something stands between it and the camera: then it is PinBlocked.
struct PinObstacleCheck {};
FIELDS(PinObstacleCheck)

struct PinBlocked {};
FIELDS(PinBlocked)

/// Never shown, whatever else holds.
struct PinHide {};
FIELDS(PinHide)

// Value is the size or the opacity of this tick, between the other two.
struct PinSize {
    float Min = 0, Max = 0;
    float Value = 0;
};
FIELDS(PinSize, Min, Max, Value)

struct PinOpacity {
    float Min = 0, Max = 1;
    float Value = 0;

    static PinOpacity Cleared() { return {.Max = 0}; }
};
FIELDS(PinOpacity, Min, Max, Value)

/// Out of sight it stays at the edge of the screen for a while.
struct PinSticking {
    Times::Duration Duration;
};
FIELDS(PinSticking, Duration)

/// It is there now.
struct PinStickingVisibility {};
FIELDS(PinStickingVisibility)

struct PinInteractable {};
FIELDS(PinInteractable)

struct PinInteractDistance {
    float Max = 0;  ///< metres
};
FIELDS(PinInteractDistance, Max)

struct PinInteractionBlocked {};
FIELDS(PinInteractionBlocked)

struct PinTap {
    std::function<void()> Interaction;
};
FIELDS(PinTap, Interaction)

struct PinTapFeedback {
    AssetReference InteractionSoundAsset;
};
FIELDS(PinTapFeedback, InteractionSoundAsset)

/// A button to keep pressed.
struct PinHold {
    LocalizedString CallToActionLabel;
    LocalizedString HoldingActionLabel;
    Times::Duration HoldDuration;
    float TouchPositionOffset = 0;
};
FIELDS(PinHold, CallToActionLabel, HoldingActionLabel, HoldDuration, TouchPositionOffset)

struct PinHolding {};
FIELDS(PinHolding)

/// Called when it was held long enough.
struct PinHoldAction {
    std::function<void()> Action;
};
FIELDS(PinHoldAction, Action)

struct PinHoldStartAction {
    std::function<void()> Action;
};
FIELDS(PinHoldStartAction, Action)

struct PinHoldFeedback {
    AssetReference StartHoldingSoundAsset;
    AssetReference WhileHoldingSoundAsset;
};
FIELDS(PinHoldFeedback, StartHoldingSoundAsset, WhileHoldingSoundAsset)

struct PinIcon {
    SpriteReference IconRef;
};
FIELDS(PinIcon, IconRef)

struct PinBackground {
    SpriteReference BackgroundRef;
};
FIELDS(PinBackground, BackgroundRef)

struct PinBackgroundColor {
    Drovix::Color Color;
};
FIELDS(PinBackgroundColor, Color)

/// Of the icon and the distance.
struct PinColor {
    Drovix::Color Color;
};
FIELDS(PinColor, Color)

struct PinOutlineColor {
    Drovix::Color Color;
};
FIELDS(PinOutlineColor, Color)

/// Over the icon.
struct PinGradient {
    Color ColorStart;
    Color ColorEnd;
};
FIELDS(PinGradient, ColorStart, ColorEnd)

/// The name of somebody.
struct PinLabel {
    Drovix::Color Color;
    ColorPalette Gradient;
    bool IsMinion = false;
};
FIELDS(PinLabel, Color, Gradient, IsMinion)

struct PinLevel {
    int32_t Level = 0;
};
FIELDS(PinLevel, Level)

struct PinText {
    Drovix::Text Text;
};
FIELDS(PinText, Text)

struct PinProgression {
    LocalizedString ProgressionTerm;
};
FIELDS(PinProgression, ProgressionTerm)

/// It shrinks to a miniature over these metres.
struct PinMiniaturization {
    FloatRange TransitionDistances;
};
FIELDS(PinMiniaturization, TransitionDistances)

IN_BACKUP(PinSpawner)

}
