// What players do with their cards.
#pragma once
#include <vector>

#include "data/meta/Cards.h"
#include "engine/Fields.h"

namespace Drovix::Cards::Inputs {

struct AddCardToDeck {
    Text InstanceId;
};
FIELDS(AddCardToDeck, InstanceId)

struct RemoveCardFromDeck {
    Text InstanceId;
};
FIELDS(RemoveCardFromDeck, InstanceId)

struct ReplaceCardInDeck {
    Text toAddInstanceId;
    Text toRemoveInstanceId;
};
FIELDS(ReplaceCardInDeck, toAddInstanceId, toRemoveInstanceId)

/// Chooses one of the cards that a level-up offers.
struct SelectCard {
    Text InstanceId;
};
FIELDS(SelectCard, InstanceId)

/// Bought: the server reads the player's cards and money again.
struct CardAcquired {
    Text TemplateId;
};
FIELDS(CardAcquired, TemplateId)

/// To a client: show it. To the server: read the player's cards and money again.
struct BoosterUnpacked {
    Text BoosterId;
    std::vector<CardInstance> CardInstances;
};
FIELDS(BoosterUnpacked, BoosterId, CardInstances)

struct AdminGiveBooster {
    Text BoosterId;
};
FIELDS(AdminGiveBooster, BoosterId)

struct AdminShowBoosterUnpacking {};
FIELDS(AdminShowBoosterUnpacking)

}
