// The shop's menu. Clients buy from the backend; nothing here travels.
#pragma once
#include <cstdint>
#include <variant>
#include <vector>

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

struct DailyOffers {
    std::vector<Card> Cards;
};
FIELDS(DailyOffers, Cards)

struct BoosterPacks {
    std::vector<BoosterPack> Boosters;
};
FIELDS(BoosterPacks, Boosters)

struct OutfitDeals {
    std::vector<Outfit> Outfits;
};
FIELDS(OutfitDeals, Outfits)

}

namespace Drovix::Shop::Inputs {

struct OpenShopMenu {};
FIELDS(OpenShopMenu)

struct CloseShopMenu {};
FIELDS(CloseShopMenu)

struct BuyFromDailyOffers {
    int32_t BucketId = 0;
};
FIELDS(BuyFromDailyOffers, BucketId)

struct BuyFromBoosterPacks {
    int32_t BucketId = 0;
};
FIELDS(BuyFromBoosterPacks, BucketId)

struct BuyFromOutfitDeals {
    int32_t BucketId = 0;
};
FIELDS(BuyFromOutfitDeals, BucketId)

}
