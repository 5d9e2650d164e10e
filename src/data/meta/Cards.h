// Cards: what players own, what they take into a match, what they play with there.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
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

/// What a booster or a reward brought of one template.
struct BoosterCard {
    Cards::CardInstance CardInstance;
    int32_t Quantity = 1;
    bool IsNew = false;
};
FIELDS(BoosterCard, CardInstance, Quantity, IsNew)

// The cards of a player, in the game.

/// On an entity that only the player's client gets, together with the deck.
struct CardsCollection {
    uint32_t PlayerId = 0;
    std::vector<CardInstance> Cards;
};
FIELDS(CardsCollection, PlayerId, Cards)

struct CardsDeck {
    uint32_t PlayerId = 0;
    std::vector<CardInstance> Cards;
};
FIELDS(CardsDeck, PlayerId, Cards)

/// On the player during a match, in the order in which they were chosen.
struct CardsEquipped {
    std::vector<EquippedCard> Cards;
};
FIELDS(CardsEquipped, Cards)

/// On the player during a match. The first card of the pile is offered next.
struct ExplorationCards {
    std::vector<CardInstance> DrawPile;
    std::vector<CardInstance> DiscardPile;
};
FIELDS(ExplorationCards, DrawPile, DiscardPile)

// Card entities. Every process makes its own.

struct Card {
    Text TemplateId;
    ECardCategory Category{};
    Text Name;
    ECardRarity Rarity = ECardRarity::None;
    int32_t Price = 0;
};
FIELDS(Card, TemplateId, Category, Name, Rarity, Price)

/// Without it, the card stands for its template.
struct CardOwner {
    Text UserId;
    Text InstanceId;
};
FIELDS(CardOwner, UserId, InstanceId)

struct CardEquipped {};
FIELDS(CardEquipped)

/// Equipped as the upgrade of another card.
struct CardUpgrade {};
FIELDS(CardUpgrade)

struct CardEffects {
    std::vector<ObjectReference> EffectTemplates;
};
FIELDS(CardEffects, EffectTemplates)

/// On an effect: its card.
struct CardEffect {
    uint32_t CardId = 0;
};
FIELDS(CardEffect, CardId)

/// How long an effect stays after its condition has ended.
struct CardEffectDuration {
    Times::Duration Duration;
};
FIELDS(CardEffectDuration, Duration)

/// The effect counts while its card is an upgrade, and only then.
struct CardUpgradeEffect {};
FIELDS(CardUpgradeEffect)

struct CardEffectConditionOK {};
FIELDS(CardEffectConditionOK)

/// The condition holds and the player can take the effect now.
struct CardEffectCanBeEnabled {};
FIELDS(CardEffectCanBeEnabled)

struct CardEffectEnabled {};
FIELDS(CardEffectEnabled)

IN_BACKUP(CardsCollection, CardsDeck, CardsEquipped, ExplorationCards)
WIRE_STRUCT(CardInstance, EquippedCard)

}
