// Two tables: for each kind of effect its target and its text, and for each kind of condition when it holds. A new kind
// is a component of the Cards context, a row in one of the two tables, and a term. Main thread only.
#pragma once
#include <span>
#include <string>
#include <string_view>

#include "core/systems/Contexts.h"

namespace Drovix::Cards {

using EffectEntities = std::span<const CardsEntity* const>;

struct EffectHelper {
    ComponentNumber Effect;
    /// The entity that the effect would change now: the player, the weapon in its hands, or null.
    GameEntity* (*GetTargetEntity)(GameContext& p_game, GameEntity& p_player);
    void (*Enable)(Contexts& p_role, GameEntity& p_target, const CardsEntity& p_effect);
    /// A line of text with the sum of the current effects of this kind, and then the sum of the new ones. There must be
    /// at least one new effect. Effects of other kinds are ignored.
    std::string (*GetEffectText)(EffectEntities p_current, EffectEntities p_new);
};

struct EffectConditionHelper {
    ComponentNumber Condition;
    bool (*IsOK)(Contexts& p_role, const GameEntity& p_player, const CardsEntity& p_effect);
    /// Empty for a condition that always holds.
    std::string (*GetConditionText)(const CardsEntity& p_effect);
};

namespace EffectHelpers {
std::span<const EffectHelper> All();
/// Null until the effect's template is loaded.
const EffectHelper* GetHelper(const CardsEntity& p_effect);
}

namespace EffectConditionHelpers {
std::span<const EffectConditionHelper> All();
const EffectConditionHelper* GetHelper(const CardsEntity& p_effect);
}

/// "Cards/NAME/" and "Clover" make "Cards/NAME/CLOVER".
std::string TermOf(std::string_view p_prefix, std::string_view p_name);

}
