/*
 * Turns what a player asks for into values that the controls can use: swipes become angles, wanted
 * settings are cut down to limits, and a cause such as aiming becomes a pair of speed modifiers.
 * Swipes are shaped by the player's own settings and locks. Joystick settings are limited by the
 * template that the player was made from, swipe settings by fixed numbers. These functions work on
 * copies and leave the player as it is, so storing the result is up to the caller. SetActive
 * differs: it creates and ends entities in the modifiers context.
 */
#include "gameplay/body/ControlsUtility.h"

#include <algorithm>
#include <cmath>

#include "core/assets/EntityTemplate.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "data/body/Controls.h"
#include "data/meta/CardEffects.h"
#include "engine/Equality.h"

namespace Drovix::Controls::ControlsUtility {

using Modifiers::EModifierOperation;

template <class TEffect>
static void Keep(ModifiersContext& p_modifiers, const Indices::ModifierKey& p_cause, float p_factor, bool p_isActive) {
    for (ModifiersEntity& modifier : p_modifiers.Find<Indices::Modifier>(p_cause)) {
        const auto* effect = modifier.TryGet<TEffect>();
        // Walking and turning share the same key, so the search also finds modifiers of the other
        // effect. One that is already marked as destroyed must not count as present, or its
        // replacement would be missing.
        if (!effect || modifier.Is<Destroyed>()) continue;
        if (p_isActive && std::abs(effect->Value - p_factor) < 0.001f) return;
        modifier.Set<Destroyed>(true);
    }
    if (!p_isActive) return;
    ModifiersEntity& modifier = p_modifiers.CreateEntity();
    modifier.Add<Modifiers::Modifier>({p_cause.Origin, p_cause.TargetId, p_cause.CreatorId});
    modifier.Add<TEffect>({EModifierOperation::Multiply, p_factor});
}

void SetActive(Contexts& p_role, const Indices::ModifierKey& p_cause, Transforms::SpeedModifierData p_factors,
               bool p_isActive) {
    Keep<Cards::Effects::MoveSpeedModifier>(p_role.modifiers, p_cause, p_factors.Translation, p_isActive);
    Keep<Cards::Effects::RotationSpeedModifier>(p_role.modifiers, p_cause, p_factors.Rotation, p_isActive);
}

std::optional<SwipeRotations> TryGetSwipeRotations(const GameEntity& p_player, Vector2 p_swipe) {
    const auto* settings = p_player.TryGet<MovedBySwipe>();
    if (!settings || AreEqual(p_swipe, Vector2{})) return std::nullopt;
    const auto shaped = [&](float p_value, bool p_isLocked, bool p_isInverted) {
        const float value = p_isLocked ? 0 : p_isInverted ? -p_value : p_value;
        // Within pi on either side of zero, the square loses the sign and the sine brings it back,
        // while small swipes are damped: 0.5 becomes about 0.12, and -0.5 about -0.12.
        return settings->SquareValues ? value * value * std::sin(value) : value;
    };
    const auto& locks = p_player.GetOrDefault<BlockSwipeRotate>();
    // Pitch is negated because positive looks down: a swipe with a positive Y raises the head.
    return SwipeRotations{
        .Pitch = -(shaped(p_swipe.Y, locks.LockVertical, settings->InvertVertical) * settings->RotationSpeeds.Y),
        .Yaw = shaped(p_swipe.X, locks.LockHorizontal, settings->InvertHorizontal) * settings->RotationSpeeds.X};
}

// This must run before the limits are applied: std::min(NaN, limit) returns NaN, so a NaN would
// pass through them. Zero is accepted.
static bool AreSound(std::initializer_list<float> p_values) {
    return std::ranges::all_of(p_values, [](float p_value) { return std::isfinite(p_value) && p_value >= 0; });
}

// Keeps the duration between 1 and 60 ticks: 0 becomes 1, and 600 becomes 60.
static Times::Duration LimitedSmoothing(Times::Duration p_wanted) { return {std::clamp(p_wanted.Ticks, 1, 60)}; }

// Null also when the template is loaded but has no such component. The result points at the
// template's component and isn't a copy, so it shouldn't be kept.
template <class T>
const T* SettingsOfTemplate(const GameEntity& p_player) {
    const auto* found = p_player.TryGet<Templates::EntityTemplatePrefab>();
    if (!found || !found->Prefab) return nullptr;
    for (const AnyComponent& component : found->Prefab->Components())
        if (component.Is<T>()) return &component.As<T>();
    return nullptr;
}
// The header only declares the template function, so other files can link just the types that are
// instantiated here. A further type needs its own line.
template const MovedByJoystick* SettingsOfTemplate(const GameEntity&);
template const MovedBySwipe* SettingsOfTemplate(const GameEntity&);

std::optional<MovedByJoystick> Allowed(const GameEntity& p_player, MovedByJoystick p_wanted) {
    const auto* own = SettingsOfTemplate<MovedByJoystick>(p_player);
    // Without the template there is no limit to compare with, so the request is refused rather
    // than accepted unchecked.
    if (!own || !AreSound({p_wanted.ForwardSpeed, p_wanted.BackwardSpeed, p_wanted.SideSpeed})) return std::nullopt;
    // With a template speed of 5, a wish for 8 becomes 5 and a wish for 3 stays 3.
    p_wanted.ForwardSpeed = std::min(p_wanted.ForwardSpeed, own->ForwardSpeed);
    p_wanted.BackwardSpeed = std::min(p_wanted.BackwardSpeed, own->BackwardSpeed);
    p_wanted.SideSpeed = std::min(p_wanted.SideSpeed, own->SideSpeed);
    // JoystickPositionHandler multiplies the speed by the curve's value, so a curve chosen by the
    // client could undo the limits above.
    p_wanted.Curve = own->Curve;
    p_wanted.SmoothDuration = LimitedSmoothing(p_wanted.SmoothDuration);
    return p_wanted;
}

std::optional<MovedBySwipe> Allowed(MovedBySwipe p_wanted) {
    // No hand needs such a speed, and no modifier can make it infinite.
    constexpr float MAX_ROTATION_SPEED = 10000;
    if (!AreSound({p_wanted.RotationSpeeds.X, p_wanted.RotationSpeeds.Y, p_wanted.SwipeThreshold})) return std::nullopt;
    for (float* speed : {&p_wanted.RotationSpeeds.X, &p_wanted.RotationSpeeds.Y})
        *speed = std::min(*speed, MAX_ROTATION_SPEED);
    p_wanted.SmoothDuration = LimitedSmoothing(p_wanted.SmoothDuration);
    return p_wanted;
}

}
