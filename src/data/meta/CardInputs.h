// Things that players do with their cards.
#pragma once
#include <vector>

#include "core/types/InputContract.h"
#include "data/meta/Cards.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Cards::Inputs {

struct AddCardToDeck {
    Text InstanceId;
};
FIELDS(AddCardToDeck, InstanceId)
COMPONENT(AddCardToDeck, .Commands = {28}, .Key = 378)
INPUT(AddCardToDeck, .From = Player, .PerTick = 1, .Bytes = 256, .PauseTicks = 5, .MustArrive = true)

/// The menu removes all cards at once that the game no longer knows. The pause is short, so that all of them can wait.
struct RemoveCardFromDeck {
    Text InstanceId;
};
FIELDS(RemoveCardFromDeck, InstanceId)
COMPONENT(RemoveCardFromDeck, .Commands = {33}, .Key = 375)
INPUT(RemoveCardFromDeck, .From = Player, .PerTick = 1, .Bytes = 256, .PauseTicks = 5, .MustArrive = true)

struct ReplaceCardInDeck {
    Text toAddInstanceId;
    Text toRemoveInstanceId;
};
FIELDS(ReplaceCardInDeck, toAddInstanceId, toRemoveInstanceId)
COMPONENT(ReplaceCardInDeck, .Commands = {34}, .Key = 374)
INPUT(ReplaceCardInDeck, .From = Player, .PerTick = 1, .Bytes = 512, .PauseTicks = 5, .MustArrive = true)

/// Chooses one of the cards that a level-up offers.
struct SelectCard {
    Text InstanceId;
};
FIELDS(SelectCard, InstanceId)
COMPONENT(SelectCard, .Commands = {35}, .Key = 219)
INPUT(SelectCard, .From = Player, .PerTick = 4, .Bytes = 256, .MustArrive = true)

/// The player has bought a card: the server reads the player's cards and money again.
struct CardAcquired {
    Text TemplateId;
};
FIELDS(CardAcquired, TemplateId)
COMPONENT(CardAcquired, .Commands = {32}, .Key = 217)
INPUT(CardAcquired, .From = Player, .PerTick = 1, .Bytes = 256, .PauseTicks = 15, .MustArrive = true)

/// To a client: show it. To the server: read the player's cards and money again.
struct BoosterUnpacked {
    Text BoosterId;
    std::vector<CardInstance> CardInstances;
};
FIELDS(BoosterUnpacked, BoosterId, CardInstances)
COMPONENT(BoosterUnpacked, .Commands = {31}, .Key = 379)
// It lists the cards, and a booster of an event may hold dozens.
INPUT(BoosterUnpacked, .From = Player | Server, .PerTick = 1, .Bytes = 4096, .PauseTicks = 15, .MustArrive = true)

struct AdminGiveBooster {
    Text BoosterId;
};
FIELDS(AdminGiveBooster, BoosterId)
COMPONENT(AdminGiveBooster, .Commands = {29}, .Key = 376)
INPUT(AdminGiveBooster, .From = Privileged, .PerTick = 1, .Bytes = 256, .PauseTicks = 15, .MustArrive = true)

struct AdminShowBoosterUnpacking {};
FIELDS(AdminShowBoosterUnpacking)
COMPONENT(AdminShowBoosterUnpacking, .Commands = {30}, .Key = 377)
INPUT(AdminShowBoosterUnpacking, .From = Privileged, .PerTick = 4, .Bytes = 16, .MustArrive = true)

}
