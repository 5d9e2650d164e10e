// The backend's methods for things that players keep after a match: the adventure pass, cards, clothes and the shop.
#pragma once
#include <map>
#include <vector>

#include "backend/api/Accounts.h"
#include "data/backend/MetaRecords.h"
#include "data/backend/Records.h"

namespace Drovix::Api {

struct AdventurePassSteps {
    std::vector<Backend::ProgressionAPI::V3::AdventurePassStep> Steps;
};
FIELDS(AdventurePassSteps, Steps)

namespace AdventurePass {
// The request names no user: these are the steps themselves, and how far a user has come is in
// UserProgressions.
inline constexpr Method<AdventurePassClient, Empty, AdventurePassSteps> GetAllSteps{
    CallTo("progression.v3.AdventurePass", "GetAllSteps")};
}

struct UserProgression {
    std::string UserId;
    int32_t Xp = 0;
    int32_t ClaimedStep = 0;
};
FIELDS(UserProgression, UserId, Xp, ClaimedStep)

struct UserXPMap {
    std::map<std::string, int32_t> UserXp;
};
FIELDS(UserXPMap, UserXp)

struct UserProgressionMap {
    std::map<std::string, UserProgression> UserProgressions;
};
FIELDS(UserProgressionMap, UserProgressions)

struct RewardedMoney {
    // With 100 before and an `Amount` of 50, this is 150. Show it as the balance and do not add
    // the amount again.
    int32_t Money = 0;  ///< afterwards
    int32_t Amount = 0;
};
FIELDS(RewardedMoney, Money, Amount)

struct RewardedAvatarAsset {
    std::string AvatarAssetId;
};
FIELDS(RewardedAvatarAsset, AvatarAssetId)

/// A card that came from the pass or the shop.
struct AcquiredCard {
    std::string CardId;
    std::string CardTemplate;
};
FIELDS(AcquiredCard, CardId, CardTemplate)

struct RewardedBoosterCard {
    // The same pair as in AcquiredCard, but the second member has another name here, so the two
    // types cannot stand in for each other.
    std::string CardId;
    std::string CardTemplateId;
};
FIELDS(RewardedBoosterCard, CardId, CardTemplateId)

struct RewardedBooster {
    std::string BoosterId;
    std::map<std::string, RewardedBoosterCard> Cards;
};
FIELDS(RewardedBooster, BoosterId, Cards)

/// Only one of the members is set.
struct ClaimedReward {
    // The `Api::` is needed where a member has the name of its type. As the reward can be of four
    // kinds, test each member before reading it.
    std::optional<Api::RewardedMoney> RewardedMoney;
    std::optional<Api::RewardedAvatarAsset> RewardedAvatarAsset;
    std::optional<AcquiredCard> RewardedCard;
    std::optional<Api::RewardedBooster> RewardedBooster;
};
FIELDS(ClaimedReward, RewardedMoney, RewardedAvatarAsset, RewardedCard, RewardedBooster)

struct ClaimRewardResponse {
    UserProgression Progression;
    ClaimedReward Reward;
};
FIELDS(ClaimRewardResponse, Progression, Reward)

namespace UserProgressions {
// The caller cannot choose a step, as the request holds the user alone. Without a deadline, it
// does not give up on a claim that the backend may still carry out.
inline constexpr Method<UserProgressionsClient, UserID, ClaimRewardResponse> ClaimReward{
    CallTo("progression.v3.UserProgressions", "ClaimReward"), NO_DEADLINE};
inline constexpr Method<UserProgressionsClient, UserID, UserProgression> Get{
    CallTo("progression.v3.UserProgressions", "Get")};
// Takes many users in one call. The numbers are added, so sending the same map again after an
// unclear failure could count them twice.
inline constexpr Method<UserProgressionsClient, UserXPMap, UserProgressionMap> AddXP{
    CallTo("progression.v3.UserProgressions", "AddXP"), NO_DEADLINE};
}

struct TemplateMap {
    std::map<std::string, Backend::CardAPI::V1::Template> Templates;
};
FIELDS(TemplateMap, Templates)

namespace Templates {
inline constexpr Method<TemplatesClient, Empty, TemplateMap> GetAll{CallTo("card.v1.Templates", "GetAll")};
}

struct IDRequest {
    // Says nothing about what the id belongs to; that depends on the method it is sent to.
    std::string Id;
};
FIELDS(IDRequest, Id)

struct Card {
    std::string CardId;
    std::string TemplateId;
};
FIELDS(Card, CardId, TemplateId)

/// A collection or a deck.
struct CardMap {
    std::map<std::string, Card> Cards;
};
FIELDS(CardMap, Cards)

struct CreateCardRequest {
    std::string UserId;
    std::string TemplateId;
};
FIELDS(CreateCardRequest, UserId, TemplateId)

struct CreateCardsFromBoosterRequest {
    std::string UserId;
    std::string BoosterId;
};
FIELDS(CreateCardsFromBoosterRequest, UserId, BoosterId)

namespace Collections {
inline constexpr Method<CollectionsClient, CreateCardsFromBoosterRequest, CardMap> CreateCardsFromBooster{
    CallTo("card.v1.Collections", "CreateCardsFromBooster")};
inline constexpr Method<CollectionsClient, IDRequest, CardMap> Get{CallTo("card.v1.Collections", "Get")};
// Answers with nothing, so the id of the new card has to come from a later Get.
inline constexpr Method<CollectionsClient, CreateCardRequest, Empty> CreateCard{
    CallTo("card.v1.Collections", "CreateCard")};
}

struct DeckEdit {
    std::string UserId;
    std::string CardId;
};
FIELDS(DeckEdit, UserId, CardId)

namespace Decks {
inline constexpr Method<DecksClient, IDRequest, CardMap> Get{CallTo("card.v1.Decks", "Get")};
// The reply has no mark for added or removed cards: it is the deck itself, and replaces the one
// the caller has.
inline constexpr Method<DecksClient, DeckEdit, CardMap> AddCard{CallTo("card.v1.Decks", "AddCard"), NO_DEADLINE};
inline constexpr Method<DecksClient, DeckEdit, CardMap> RemoveCard{CallTo("card.v1.Decks", "RemoveCard"), NO_DEADLINE};
}

struct UserMoney {
    std::string UserId;
    // Unsigned: -30 would become 18,446,744,073,709,551,586, so money is taken with RemoveMoney
    // and not by adding a negative number.
    uint64_t Money = 0;
};
FIELDS(UserMoney, UserId, Money)

struct UserMoneyMap {
    std::map<std::string, uint64_t> UserMoney;
};
FIELDS(UserMoneyMap, UserMoney)

/// Each method answers with the money that the users have afterwards.
namespace Bank {
inline constexpr Method<BankClient, UserIDList, UserMoneyMap> GetMany{CallTo("shop.v1.Bank", "GetMany")};
inline constexpr Method<BankClient, UserMoneyMap, UserMoneyMap> AddMoney{CallTo("shop.v1.Bank", "AddMoney"),
                                                                         NO_DEADLINE};
// In the request, `Money` is the amount to take, and in the reply what is left: from 100, a
// request of 30 gives 70.
inline constexpr Method<BankClient, UserMoney, UserMoney> RemoveMoney{CallTo("shop.v1.Bank", "RemoveMoney"),
                                                                      NO_DEADLINE};
}

struct BuyRequest {
    std::string UserId;
    int32_t BucketIndex = 0;
    std::string ItemId;
    // None is not the same as 0, which would say that the buyer has read a price of 0.
    std::optional<uint64_t> Price;  ///< as the buyer has read it; none when nobody has shown it
};
FIELDS(BuyRequest, UserId, BucketIndex, ItemId, Price)

struct PurchasedBooster {
    std::string BoosterId;
    std::map<std::string, AcquiredCard> Cards;
};
FIELDS(PurchasedBooster, BoosterId, Cards)

struct PurchasedItem {
    // Test each member: unlike in ClaimedReward, no rule here says that just one is set.
    std::optional<AcquiredCard> Card;
    std::optional<PurchasedBooster> Booster;
    std::optional<RewardedAvatarAsset> AvatarAsset;
};
FIELDS(PurchasedItem, Card, Booster, AvatarAsset)

struct Purchase {
    // May hold several items or none, so loop over it instead of reading the first.
    std::vector<PurchasedItem> Items;
};
FIELDS(Purchase, Items)

namespace Shop {
using Backend::ShopAPI::V1::Shelf;
// The three methods for buying take the same request, so the method alone decides what kind of
// purchase it is.
inline constexpr Method<ShopClient, BuyRequest, Purchase> BuyFromDaily{CallTo("shop.v1.Shop", "BuyFromDaily"),
                                                                       NO_DEADLINE};
inline constexpr Method<ShopClient, BuyRequest, Purchase> BuyBooster{CallTo("shop.v1.Shop", "BuyBooster"), NO_DEADLINE};
inline constexpr Method<ShopClient, BuyRequest, Purchase> BuyAvatarAsset{CallTo("shop.v1.Shop", "BuyAvatarAsset"),
                                                                         NO_DEADLINE};
inline constexpr Method<ShopClient, UserID, Shelf> GetDailyOffer{CallTo("shop.v1.Shop", "GetDailyOffer")};
inline constexpr Method<ShopClient, UserID, Shelf> GetBoosterPacks{CallTo("shop.v1.Shop", "GetBoosterPacks")};
}

struct IDList {
    std::vector<std::string> Ids;
};
FIELDS(IDList, Ids)

struct AssetList {
    std::vector<Backend::AvatarAPI::Asset> Assets;
};
FIELDS(AssetList, Assets)

namespace Assets {
// Gives ids only. What the assets are comes from List, which takes no user.
inline constexpr Method<AssetsClient, IDRequest, IDList> GetOwned{CallTo("avatar.Assets", "GetOwned")};
inline constexpr Method<AssetsClient, Empty, AssetList> List{CallTo("avatar.Assets", "List")};
}

}
