// The shop's menu. Clients buy from the backend; nothing here is sent to game servers.
#pragma once
#include <cstdint>
#include <optional>
#include <variant>
#include <vector>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Shop {

enum class EShopTab : uint8_t { None = 0, DailyOffers = 1, OutfitDeals = 2, BoosterPacks = 3 };
VALUES(EShopTab, None, DailyOffers, OutfitDeals, BoosterPacks)

// Items on the shelves. The bucket is the place on the shelf that the backend sells from.

struct Card {
    int32_t BucketIndex = 0;
    int32_t Price = 0;
    Text CardTemplateId;
    bool AlreadyBought = false;
};
FIELDS(Card, BucketIndex, Price, CardTemplateId, AlreadyBought)

struct BoosterPack {
    int32_t BucketIndex = 0;
    int32_t Price = 0;
    Text BoosterTemplateId;
};
FIELDS(BoosterPack, BucketIndex, Price, BoosterTemplateId)

struct Outfit {
    int32_t BucketIndex = 0;
    int32_t Price = 0;
    Text AvatarAssetId;
};
FIELDS(Outfit, BucketIndex, Price, AvatarAssetId)

using ShopItem = std::variant<Card, BoosterPack, Outfit>;

}

namespace Drovix::Shop::UI {

struct ShopMenu {};
FIELDS(ShopMenu)
COMPONENT(ShopMenu, .UI = {131}, .IsUnique = true)

struct DailyOffers {
    std::vector<Card> Cards;
};
FIELDS(DailyOffers, Cards)
COMPONENT(DailyOffers, .UI = {.Number = 129, .Changed = 27})

struct BoosterPacks {
    std::vector<BoosterPack> Boosters;
};
FIELDS(BoosterPacks, Boosters)
COMPONENT(BoosterPacks, .UI = {.Number = 128, .Changed = 1})

struct OutfitDeals {
    std::vector<Outfit> Outfits;
};
FIELDS(OutfitDeals, Outfits)
COMPONENT(OutfitDeals, .UI = {.Number = 130, .Changed = 228})

}

// Each order also has the item and the price that the player has seen in that bucket, because the shelf may have
// changed since.
namespace Drovix::Shop::Inputs {

struct OpenShopMenu {};
FIELDS(OpenShopMenu)
COMPONENT(OpenShopMenu, .Commands = {150})

struct CloseShopMenu {};
FIELDS(CloseShopMenu)
COMPONENT(CloseShopMenu, .Commands = {149})

struct BuyFromDailyOffers {
    int32_t BucketId = 0;
    Text ItemId = {};
    std::optional<uint64_t> Price = {};
};
FIELDS(BuyFromDailyOffers, BucketId, ItemId, Price)
COMPONENT(BuyFromDailyOffers, .Commands = {147})

struct BuyFromBoosterPacks {
    int32_t BucketId = 0;
    Text ItemId = {};
    std::optional<uint64_t> Price = {};
};
FIELDS(BuyFromBoosterPacks, BucketId, ItemId, Price)
COMPONENT(BuyFromBoosterPacks, .Commands = {146})

struct BuyFromOutfitDeals {
    int32_t BucketId = 0;
    Text ItemId = {};
    std::optional<uint64_t> Price = {};
};
FIELDS(BuyFromOutfitDeals, BucketId, ItemId, Price)
COMPONENT(BuyFromOutfitDeals, .Commands = {148})

}
