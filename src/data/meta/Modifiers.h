// Modifiers change one component of one entity for as long as they exist.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"

namespace Drovix::Modifiers {

enum class EModifierOrigin : uint8_t { Cards = 0, Revive = 1, HoldableInFocus = 2, Crouch = 3, Ability = 7 };
VALUES(EModifierOrigin, Cards, Revive, HoldableInFocus, Crouch, Ability)

enum class EModifierOperation : int32_t { Add = 0, AddPercentage = 1, Multiply = 2, Divide = 3 };
VALUES(EModifierOperation, Add, AddPercentage, Multiply, Divide)

struct Modifier {
    EModifierOrigin Origin = EModifierOrigin::Cards;
    uint32_t TargetId = 0;   ///< of the game
    uint32_t CreatorId = 0;  ///< of the game or of the cards
};
FIELDS(Modifier, Origin, TargetId, CreatorId)
COMPONENT(Modifier, .Modifiers = {41})

/// The key by which an origin finds its modifiers.
struct ModifierKey {
    EModifierOrigin Origin = EModifierOrigin::Cards;
    uint32_t CreatorId = 0;
    uint32_t TargetId = 0;
    friend bool operator==(const ModifierKey&, const ModifierKey&) = default;
};
FIELDS(ModifierKey, Origin, CreatorId, TargetId)

/// The modifiers of a component are applied in this order, from 0.
struct ModifierOrder {
    uint8_t Order = 0;
};
FIELDS(ModifierOrder, Order)
COMPONENT(ModifierOrder, .Modifiers = {42})

}

namespace Drovix::Indices {

struct ModifierKey {
    Drovix::Modifiers::EModifierOrigin Origin{};
    uint32_t CreatorId = 0, TargetId = 0;
    friend bool operator==(const ModifierKey&, const ModifierKey&) = default;
};
FIELDS(ModifierKey, Origin, CreatorId, TargetId)

struct Modifier : ManyByRule<ModifierKey, In::Modifiers> {};
struct ModifierTargetId : Many<&Modifiers::Modifier::TargetId, In::Modifiers> {};
struct ModifierCreatorId : Many<&Modifiers::Modifier::CreatorId, In::Modifiers> {};

}
