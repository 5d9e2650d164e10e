#pragma once
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Modifiers {

/// A restart ends all modifiers. This one stands for those of a player's cards until the cards are back.
struct RestoredModifier {};
FIELDS(RestoredModifier)
COMPONENT(RestoredModifier, .Modifiers = {49})

}
