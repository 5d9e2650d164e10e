// Modifiers change one component of one entity for as long as they exist.
//
//     ModifiersEntity& modifier = Modifiers().CreateEntity();
//     modifier.Add<Modifier>({EModifierOrigin::Ability, target, creator});
//     modifier.Add<Effects::WeaponDamageModifier>({EModifierOperation::Multiply, 2});  // exactly one effect
//     modifier.Set<Destroyed>(true);  // the only way to end it; to change it, end it and make another
//
// When the modifiers of a component change, the component gets the value that it had before the first modifier, and the
// remaining modifiers are applied again in their order. Other changes to a modified component are lost then, so use
// SetUnmodified for them.
#pragma once
#include <cstdint>

#include "core/systems/Contexts.h"
#include "data/meta/Modifiers.h"

namespace Drovix::Modifiers::ModifierHelpers {

/// An unknown operation is an error in the log and changes nothing.
float Apply(float p_value, EModifierOperation p_operation, float p_operand);
int32_t Apply(int32_t p_value, EModifierOperation p_operation, float p_operand);  ///< toward zero
uint8_t Apply(uint8_t p_value, EModifierOperation p_operation, float p_operand);  ///< clamped; 0 when not finite

/// The value that a component of the entity would have without modifiers. Backups store it, and settings menus show it.
AnyComponent GetUnmodified(Contexts& p_role, const GameEntity& p_target, ComponentNumber p_number);
/// Replaces that value, and applies the modifiers to it.
void SetUnmodified(Contexts& p_role, GameEntity& p_target, ComponentNumber p_number, AnyComponent p_component);

/// Call it before a world is saved, in which all values are without modifiers. It notes the modifiers on their targets.
void NoteModifiers(Contexts& p_role);
/// Call it when a world is restored. Everything is then modified as it was. The cards of a player come back some time
/// later, or never, and then decide again.
void RestoreModifiers(Contexts& p_server);

/// Applies new modifiers of the component and takes back those that were ended, without waiting for the next tick.
template <class T>
void Reapply(Contexts& p_role, GameEntity& p_target) {
    constexpr ComponentNumber NUMBER_OF_T = NUMBER<In::Game, T>;
    SetUnmodified(p_role, p_target, NUMBER_OF_T, GetUnmodified(p_role, p_target, NUMBER_OF_T));
}

template <class T>
Shared<T> GetUnmodified(Contexts& p_role, const GameEntity& p_target) {
    return Shared<T>(GetUnmodified(p_role, p_target, NUMBER<In::Game, T>));
}
template <class T>
void SetUnmodified(Contexts& p_role, GameEntity& p_target, T p_value) {
    SetUnmodified(p_role, p_target, NUMBER<In::Game, T>, MakeComponent<T>(std::move(p_value)));
}

}
