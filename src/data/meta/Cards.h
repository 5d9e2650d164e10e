// Cards: those that players own, those that they take into a match, and those that they play there.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Cards {

enum class ECardCategory : uint8_t {
    Charisma = 1,
    Endurance = 2,
    Intelligence = 3,
    Luck = 4,
    Social = 5,
    Strength = 6,
    Van = 7
};
VALUES(ECardCategory, Charisma, Endurance, Intelligence, Luck, Social, Strength, Van)

/// The backend's numbers.
enum class ECardRarity : uint8_t { None = 0, Common = 1, Uncommon = 2, Rare = 3, Epic = 4, Legendary = 5 };
VALUES(ECardRarity, None, Common, Uncommon, Rare, Epic, Legendary)

/// One owned card. Several can have the same template.
struct CardInstance {
    Text InstanceId;  ///< the backend's id of this card
    Text TemplateId;  ///< the backend's id of its template, and the content key of its entity template
    friend bool operator==(const CardInstance&, const CardInstance&) = default;
};
FIELDS(CardInstance, InstanceId, TemplateId)

struct EquippedCard {
    Text InstanceId;
    Text TemplateId;
    bool IsUpgrade = false;  ///< another equipped card of the same name is the base
    friend bool operator==(const EquippedCard&, const EquippedCard&) = default;
};
FIELDS(EquippedCard, InstanceId, TemplateId, IsUpgrade)

/// The cards of one template that came from a booster or a reward.
struct BoosterCard {
    Cards::CardInstance CardInstance;
    int32_t Quantity = 1;
    bool IsNew = false;
};
FIELDS(BoosterCard, CardInstance, Quantity, IsNew)

// The cards of a player, in the game.

/// All cards of a player. They are on an entity that only the player's client gets, together with the deck.
struct CardsCollection {
    uint32_t PlayerId = 0;
    std::vector<CardInstance> Cards;
};
FIELDS(CardsCollection, PlayerId, Cards)
COMPONENT(CardsCollection, .Game = {.Number = 206, .Changed = 52}, .Key = 372, .InBackup = true)

struct CardsDeck {
    uint32_t PlayerId = 0;
    std::vector<CardInstance> Cards;
};
FIELDS(CardsDeck, PlayerId, Cards)
COMPONENT(CardsDeck, .Game = {.Number = 207, .Changed = 53}, .Key = 85, .InBackup = true)

/// Stands on a player during a match. The cards are in the order in which they were chosen.
struct CardsEquipped {
    std::vector<EquippedCard> Cards;
};
FIELDS(CardsEquipped, Cards)
COMPONENT(CardsEquipped, .Game = {.Number = 208, .Changed = 54, .Removed = 55}, .Key = 86, .InBackup = true)

/// Stands on a player during a match. The first card of the pile is offered next.
struct ExplorationCards {
    std::vector<CardInstance> DrawPile;
    std::vector<CardInstance> DiscardPile;
};
FIELDS(ExplorationCards, DrawPile, DiscardPile)
COMPONENT(ExplorationCards, .Game = {.Number = 209, .Changed = 84}, .Key = 88, .InBackup = true)

// Card entities. Every process makes its own.

struct Card {
    Text TemplateId;
    ECardCategory Category{};
    Text Name;
    ECardRarity Rarity = ECardRarity::None;
    int32_t Price = 0;
};
FIELDS(Card, TemplateId, Category, Name, Rarity, Price)
COMPONENT(Card, .Cards = {.Number = 12, .Changed = 4})

/// The player who owns the card. A card entity without it stands for a template.
struct CardOwner {
    Text UserId;
    Text InstanceId;
};
FIELDS(CardOwner, UserId, InstanceId)
COMPONENT(CardOwner, .Cards = {20})

struct CardEquipped {};
FIELDS(CardEquipped)
COMPONENT(CardEquipped, .Cards = {.Number = 19, .Changed = 2, .Removed = 3})

/// The card is equipped as the upgrade of another card.
struct CardUpgrade {};
FIELDS(CardUpgrade)
COMPONENT(CardUpgrade, .Cards = {.Number = 21, .Changed = 7, .Removed = 8})

struct CardEffects {
    std::vector<ObjectReference> EffectTemplates;
};
FIELDS(CardEffects, EffectTemplates)
COMPONENT(CardEffects, .Cards = {18})

/// Stands on an effect and names its card.
struct CardEffect {
    uint32_t CardId = 0;
};
FIELDS(CardEffect, CardId)
COMPONENT(CardEffect, .Cards = {13})

/// How long an effect stays after its condition has ended.
struct CardEffectDuration {
    Times::Duration Duration;
};
FIELDS(CardEffectDuration, Duration)
COMPONENT(CardEffectDuration, .Cards = {16})

/// The effect counts only while its card is an upgrade.
struct CardUpgradeEffect {};
FIELDS(CardUpgradeEffect)
COMPONENT(CardUpgradeEffect, .Cards = {22})

struct CardEffectConditionOK {};
FIELDS(CardEffectConditionOK)
COMPONENT(CardEffectConditionOK, .Cards = {15})

/// The condition holds and the player can take the effect now.
struct CardEffectCanBeEnabled {};
FIELDS(CardEffectCanBeEnabled)
COMPONENT(CardEffectCanBeEnabled, .Cards = {14})

struct CardEffectEnabled {};
FIELDS(CardEffectEnabled)
COMPONENT(CardEffectEnabled, .Cards = {17})

WIRE_STRUCT(CardInstance, EquippedCard)

}

namespace Drovix::Indices {

struct CardEffect : Many<&Cards::CardEffect::CardId, In::Cards> {};
struct CardOwnerUserId : Many<&Cards::CardOwner::UserId, In::Cards> {};
struct CardOwnerInstanceId : One<&Cards::CardOwner::InstanceId, In::Cards> {};
struct CardEquipped : ManyByRule<std::string, In::Cards> {};
struct CardTemplate : OneByRule<std::string, In::Cards> {};
struct CardsCollection : One<&Cards::CardsCollection::PlayerId, In::Game> {};
struct CardsDeck : One<&Cards::CardsDeck::PlayerId, In::Game> {};

}
