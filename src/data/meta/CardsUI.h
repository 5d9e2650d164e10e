// The card screens. Clients only.
#pragma once
#include <cstdint>
#include <vector>

#include "data/meta/Cards.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Cards {

/// The tabs of the collection.
enum class ECollectionMenuTab : uint8_t { Deck = 0, Owned = 1, ToFind = 2 };
VALUES(ECollectionMenuTab, Deck, Owned, ToFind)

/// Stands on the shop and names the card that was just bought.
struct CardAdded {
    Text CardTemplateId;
};
FIELDS(CardAdded, CardTemplateId)
COMPONENT(CardAdded, .UI = {.Number = 40, .Changed = 2})

}

namespace Drovix::Cards::UI {

/// Stands on a card and names its pictures.
struct CardArt {
    SpriteReference LightCardSpriteRef;      ///< a finished picture in which nothing moves
    AssetReference DetailedCardMaterialRef;  ///< with all its effects
};
FIELDS(CardArt, LightCardSpriteRef, DetailedCardMaterialRef)
COMPONENT(CardArt, .Cards = {.Number = 55, .Changed = 0, .Removed = 1})

struct CardsBoosterOverlay {
    Text BoosterId;  ///< none: nothing to show
    std::vector<CardInstance> CardInstances;
};
FIELDS(CardsBoosterOverlay, BoosterId, CardInstances)
COMPONENT(CardsBoosterOverlay, .UI = {.Number = 41, .Changed = 3}, .IsUnique = true)

struct CardsCollectionMenu {
    ECollectionMenuTab CurrentTab = ECollectionMenuTab::Deck;
};
FIELDS(CardsCollectionMenu, CurrentTab)
COMPONENT(CardsCollectionMenu, .UI = {.Number = 42, .Changed = 4}, .IsUnique = true)

/// The menu in which players choose a card after a level-up.
struct CardSelectionMenu {};
FIELDS(CardSelectionMenu)
COMPONENT(CardSelectionMenu, .UI = {.Number = 43, .Changed = 5}, .IsUnique = true)

}

namespace Drovix::Cards::UI::Inputs {

struct OpenCardsCollectionMenu {
    ECollectionMenuTab Tab = ECollectionMenuTab::Deck;
};
FIELDS(OpenCardsCollectionMenu, Tab)
COMPONENT(OpenCardsCollectionMenu, .Commands = {38})

struct OpenCardSelectionMenu {};
FIELDS(OpenCardSelectionMenu)
COMPONENT(OpenCardSelectionMenu, .Commands = {39})

struct CloseCardsBoosterOverlay {};
FIELDS(CloseCardsBoosterOverlay)
COMPONENT(CloseCardsBoosterOverlay, .Commands = {37})

struct CloseCardAcquired {};
FIELDS(CloseCardAcquired)
COMPONENT(CloseCardAcquired, .Commands = {36})

}
