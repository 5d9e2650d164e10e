// Lists of the backend as the game keeps them: plain values with the fields of its messages. The generated protocol
// stays inside the files that call the backend. Texts are never absent in them.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/Fields.h"

namespace Drovix::Backend::ProgressionAPI::V3 {

struct CardReward {
    std::string TemplateId;
};
FIELDS(CardReward, TemplateId)

struct MoneyReward {
    int32_t Amount = 0;
};
FIELDS(MoneyReward, Amount)

struct BoosterReward {
    std::string BoosterId;
};
FIELDS(BoosterReward, BoosterId)

struct AvatarAssetReward {
    std::string AvatarAssetId;
};
FIELDS(AvatarAssetReward, AvatarAssetId)

/// Only one of the members is set.
struct Reward {
    std::optional<CardReward> Card;
    std::optional<MoneyReward> Money;
    std::optional<BoosterReward> Booster;
    std::optional<AvatarAssetReward> AvatarAsset;
};
FIELDS(Reward, Card, Money, Booster, AvatarAsset)

struct AdventurePassStep {
    int32_t Level = 0;
    int32_t Xp = 0;  ///< needed in all to reach it
    std::optional<V3::Reward> Reward;
};
FIELDS(AdventurePassStep, Level, Xp, Reward)

}

namespace Drovix::Backend::ShopAPI::V1 {

struct PurchasableCard {
    std::string CardTemplateId;
};
FIELDS(PurchasableCard, CardTemplateId)

struct PurchasableBooster {
    std::string BoosterId;
};
FIELDS(PurchasableBooster, BoosterId)

struct PurchasableAvatarAsset {
    std::string AvatarAssetId;
};
FIELDS(PurchasableAvatarAsset, AvatarAssetId)

/// Only one of the members is set.
struct PurchasableItem {
    std::optional<PurchasableCard> Card;
    std::optional<PurchasableBooster> Booster;
    std::optional<PurchasableAvatarAsset> AvatarAsset;
};
FIELDS(PurchasableItem, Card, Booster, AvatarAsset)

struct ShelfBucket {
    int32_t BucketIndex = 0;  ///< names the offer in a purchase
    std::optional<PurchasableItem> Item;
    uint64_t Price = 0;
    bool AlreadyBought = false;
};
FIELDS(ShelfBucket, BucketIndex, Item, Price, AlreadyBought)

struct Shelf {
    std::vector<ShelfBucket> Buckets;
};
FIELDS(Shelf, Buckets)

}

namespace Drovix::Backend::CardAPI::V1 {

enum class Rarity : int32_t { NONE = 0, COMMON = 1, UNCOMMON = 2, RARE = 3, EPIC = 4, LEGENDARY = 5 };
VALUES(Rarity, NONE, COMMON, UNCOMMON, RARE, EPIC, LEGENDARY)

struct Template {
    std::string Id;
    std::string Category;
    std::string Name;
    V1::Rarity Rarity = V1::Rarity::NONE;
    int32_t Price = 0;
};
FIELDS(Template, Id, Category, Name, Rarity, Price)

}
