// Records that the backend has sent. Each is kept on an entity of its own, and is found by its id.
#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "data/backend/MetaRecords.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Set.h"
#include "engine/Text.h"

namespace Drovix::DB {

/// The id of the records that the entity holds.
struct DBId {
    Text Value;
};
FIELDS(DBId, Value)
COMPONENT(DBId, .DB = {8})

/// Stands on a user's entity.
struct UserAvatarId {
    Text AvatarId;
};
FIELDS(UserAvatarId, AvatarId)
COMPONENT(UserAvatarId, .DB = {12})

/// The pieces of clothing that a user owns.
struct OwnedItems {
    Set<Text> Ids;
};
FIELDS(OwnedItems, Ids)
COMPONENT(OwnedItems, .DB = {.Number = 9, .Changed = 24})

}

namespace Drovix::DB::Bank {

struct Wallet {
    Text UserId;
    uint64_t Money = 0;
};
FIELDS(Wallet, UserId, Money)
COMPONENT(Wallet, .DB = {6})

}

namespace Drovix::DB::Cards {

/// The card templates by their ids.
struct CardTemplatesList {
    std::map<std::string, Backend::CardAPI::V1::Template> CardTemplates;
};
FIELDS(CardTemplatesList, CardTemplates)
COMPONENT(CardTemplatesList, .DB = {7}, .IsUnique = true)

}

namespace Drovix::DB::Progression {

/// The steps, by ascending level.
struct AdventurePassStepsList {
    std::vector<Backend::ProgressionAPI::V3::AdventurePassStep> Steps;
};
FIELDS(AdventurePassStepsList, Steps)
COMPONENT(AdventurePassStepsList, .DB = {10}, .IsUnique = true)

}

namespace Drovix::DB::Shop {

/// The shop's offers to the user who is signed in here.
struct ShopContent {
    Backend::ShopAPI::V1::Shelf DailyOffers;
    Backend::ShopAPI::V1::Shelf OutfitDeals;
    Backend::ShopAPI::V1::Shelf BoosterPacks;
};
FIELDS(ShopContent, DailyOffers, OutfitDeals, BoosterPacks)
COMPONENT(ShopContent, .DB = {11}, .IsUnique = true)

}

namespace Drovix::Indices {

struct DBId : One<&DB::DBId::Value, In::DB> {};

}
