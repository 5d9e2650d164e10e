// For the sources of gameplay/modifiers: the components that modifiers can change, by their numbers.
#pragma once
#include <span>
#include <vector>

#include "core/systems/Contexts.h"

namespace Drovix::Modifiers {

using ModifierList = std::span<ModifiersEntity* const>;

struct Stat {
    ComponentNumber Component;             ///< in the game
    std::vector<ComponentNumber> Effects;  ///< on modifiers
    /// Saves the target's component on the modifier, then changes it by the modifier's effect.
    void (*Apply)(GameEntity& p_target, ModifiersEntity& p_modifier);
    /// Returns the component without these modifiers. There is at least one, and they are in the order in which they
    /// were applied.
    AnyComponent (*Undo)(const GameEntity& p_target, ModifierList p_applied);
    /// Called after all modifiers have run. If the component is a maximum, this adjusts the value that it limits.
    /// p_before is the old component.
    void (*Settle)(GameEntity& p_target, const AnyComponent& p_before);
};

/// All stats, in the order in which they are applied.
std::span<const Stat> AllStats();

}
