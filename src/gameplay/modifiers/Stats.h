// Inside gameplay/modifiers: the components that modifiers can change, known by number.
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
    /// The component without these modifiers: at least one, in the order in which they were applied.
    AnyComponent (*Undo)(const GameEntity& p_target, ModifierList p_applied);
    /// After all have run. Brings along what the component is the maximum of; p_before is the one in force until now.
    void (*Settle)(GameEntity& p_target, const AnyComponent& p_before);
};

/// In the order in which they are applied.
std::span<const Stat> AllStats();

}
