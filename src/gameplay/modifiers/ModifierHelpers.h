// Modifiers change one component of one entity for as long as they exist.
//
//     ModifiersEntity& modifier = Modifiers().CreateEntity();
//     modifier.Add<Modifier>({EModifierOrigin::Ability, target, creator});
//     modifier.Add<Effects::WeaponDamageModifier>({EModifierOperation::Multiply, 2});  // exactly one effect
//     modifier.Set<Destroyed>(true);  // the only way to end it; to change it, end it and make another
//
// Whenever the modifiers of a component change, it is put back to what it was before the first, and those that remain
// run again in their order. What others write to a modified component in between is lost then: they use SetUnmodified.
#pragma once
#include <cstdint>

#include "core/systems/Contexts.h"
#include "data/meta/Modifiers.h"

namespace Drovix::Modifiers::ModifierHelpers {

/// An unknown operation is an error in the log and changes nothing.
float Apply(float p_value, EModifierOperation p_operation, float p_operand);
int32_t Apply(int32_t p_value, EModifierOperation p_operation, float p_operand);  ///< toward zero
uint8_t Apply(uint8_t p_value, EModifierOperation p_operation, float p_operand);  ///< clamped; 0 when not finite

/// A component that the entity has, as it would be without modifiers: what a backup stores and a settings menu shows.
AnyComponent GetUnmodified(Contexts& p_role, const GameEntity& p_target, ComponentNumber p_number);
/// Replaces that value, and applies the modifiers to it.
void SetUnmodified(Contexts& p_role, GameEntity& p_target, ComponentNumber p_number, AnyComponent p_component);

template <class T>
Shared<T> GetUnmodified(Contexts& p_role, const GameEntity& p_target) {
    return Shared<T>(GetUnmodified(p_role, p_target, NUMBER<In::Game, T>));
}
template <class T>
void SetUnmodified(Contexts& p_role, GameEntity& p_target, T p_value) {
    SetUnmodified(p_role, p_target, NUMBER<In::Game, T>, MakeComponent<T>(std::move(p_value)));
}

}
