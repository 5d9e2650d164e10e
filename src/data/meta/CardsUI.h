// The card screens. Clients only.
#pragma once
#include <cstdint>
#include <vector>

#include "data/meta/Cards.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Cards {

/// The tabs of the collection.
enum class ECollectionMenuTab : uint8_t { Deck = 0, Owned = 1, ToFind = 2 };
VALUES(ECollectionMenuTab, Deck, Owned, ToFind)

/// On the shop: the card just bought.
struct CardAdded {
    Text CardTemplateId;
};
FIELDS(CardAdded, CardTemplateId)

}

namespace Drovix::Cards::UI {

/// On a card.
struct CardArt {
    SpriteReference LightCardSpriteRef;      ///< baked, nothing moves
    AssetReference DetailedCardMaterialRef;  ///< with all its effects
};
FIELDS(CardArt, LightCardSpriteRef, DetailedCardMaterialRef)

struct CardsBoosterOverlay {
    Text BoosterId;  ///< none: nothing to show
    std::vector<CardInstance> CardInstances;
};
FIELDS(CardsBoosterOverlay, BoosterId, CardInstances)

struct CardsCollectionMenu {
    ECollectionMenuTab CurrentTab = ECollectionMenuTab::Deck;
};
FIELDS(CardsCollectionMenu, CurrentTab)

/// The choice that a level-up offers.
struct CardSelectionMenu {};
FIELDS(CardSelectionMenu)

}

namespace Drovix::Cards::UI::Inputs {

struct OpenCardsCollectionMenu {
    ECollectionMenuTab Tab = ECollectionMenuTab::Deck;
};
FIELDS(OpenCardsCollectionMenu, Tab)

struct OpenCardSelectionMenu {};
FIELDS(OpenCardSelectionMenu)

struct CloseCardsBoosterOverlay {};
FIELDS(CloseCardsBoosterOverlay)

struct CloseCardAcquired {};
FIELDS(CloseCardAcquired)

}
