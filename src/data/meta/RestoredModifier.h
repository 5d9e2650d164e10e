// A restart ends all modifiers, because they have entities of their own. So the backup keeps them on what they change.
#pragma once
#include <vector>

#include "data/meta/Modifiers.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Modifiers {

struct SavedModifier {
    EModifierOrigin Origin = EModifierOrigin::Cards;
    uint32_t CreatorId = 0;  ///< of the game; 0 for cards, whose entities are not saved
    Text CardInstanceId;     ///< the backend's id of the card, if it comes from one
    Text Effect;             ///< the name of its component
    Text Values;             ///< that component as JSON
};
FIELDS(SavedModifier, Origin, CreatorId, CardInstanceId, Effect, Values)

/// In a backup, components have the values that they would have without modifiers. These were the modifiers of this
/// entity, in their order.
struct ModifiersWhenSaved {
    std::vector<SavedModifier> Modifiers;
};
FIELDS(ModifiersWhenSaved, Modifiers)
COMPONENT(ModifiersWhenSaved, .Game = {719}, .InBackup = true)

/// A restored modifier of a player's card. It ends when the card is back, or when the backend no longer has it.
struct RestoredModifier {
    Text CardInstanceId;
};
FIELDS(RestoredModifier, CardInstanceId)
COMPONENT(RestoredModifier, .Modifiers = {49})

}
