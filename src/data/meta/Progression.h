// The adventure pass: a user's progress, and the rewards for it. The backend decides both.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "core/types/InputContract.h"
#include "data/meta/Cards.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Progression {

/// A user's progress, on an entity that only the user's clients get.
struct UserProgression {
    Text UserID;
    int32_t Points = 0;
    int32_t CurrentStep = 0;  ///< the level reached
    int32_t ClaimedStep = 0;  ///< the level of the last reward claimed
};
FIELDS(UserProgression, UserID, Points, CurrentStep, ClaimedStep)
COMPONENT(UserProgression, .Game = {.Number = 441, .Changed = 669, .Removed = 670}, .Key = 170, .InBackup = true)

/// Stands on the same entity, and has the progress before its last change.
struct PreviousUserProgression {
    int32_t Points = 0;
    int32_t CurrentStep = 0;
    int32_t ClaimedStep = 0;
};
FIELDS(PreviousUserProgression, Points, CurrentStep, ClaimedStep)
COMPONENT(PreviousUserProgression, .Game = {.Number = 440, .Changed = 637}, .Key = 169, .InBackup = true)

struct AdventurePass {
    std::vector<Text> Steps;
};
FIELDS(AdventurePass, Steps)
COMPONENT(AdventurePass, .Game = {439}, .Key = 373, .IsUnique = true, .InBackup = true)

/// The backend's numbers for a claimed reward. The numbers of the pass's steps differ.
enum class ERewardCase : uint8_t {
    None = 0,
    RewardMoney = 1,
    RewardAvatarAsset = 2,
    RewardCard = 3,
    RewardBooster = 4
};
VALUES(ERewardCase, None, RewardMoney, RewardAvatarAsset, RewardCard, RewardBooster)

struct RewardMoney {
    int32_t Money = 0;  ///< all the money that the user has now
    int32_t Amount = 0;
};
FIELDS(RewardMoney, Money, Amount)

struct RewardAvatarAsset {
    Text AvatarAssetId = "";
};
FIELDS(RewardAvatarAsset, AvatarAssetId)

struct RewardCard {
    Text CardInstanceId = "";
    Text CardTemplateId = "";
};
FIELDS(RewardCard, CardInstanceId, CardTemplateId)

struct RewardBooster {
    Text BoosterId = "";
    std::vector<Cards::CardInstance> Cards;

    /// The drawn cards don't count: it is still the same reward.
    bool FieldsEquals(const RewardBooster& p_other) const { return BoosterId == p_other.BoosterId; }
};
FIELDS(RewardBooster, BoosterId, Cards)

/// A reward. Only the member that the case names is set.
struct Reward {
    ERewardCase Case = ERewardCase::None;
    std::optional<RewardAvatarAsset> AvatarAsset;
    std::optional<RewardBooster> Booster;
    std::optional<RewardCard> Card;
    std::optional<RewardMoney> Money;
};
FIELDS(Reward, Case, AvatarAsset, Booster, Card, Money)

WIRE_STRUCT(Reward)
WIRE_CLASS(RewardMoney, RewardAvatarAsset, RewardCard, RewardBooster)

}

namespace Drovix::Progression::Inputs {

/// The user claims the next reward.
struct ClaimReward {};
FIELDS(ClaimReward)
COMPONENT(ClaimReward, .Commands = {138}, .Key = 381)
INPUT(ClaimReward, .From = Player, .PerTick = 1, .Bytes = 16, .PauseTicks = 15, .MustArrive = true)

/// The server tells the client which reward the user has got.
struct ShowReward {
    Progression::Reward Reward;
};
FIELDS(ShowReward, Reward)
COMPONENT(ShowReward, .Commands = {141}, .Key = 380)
INPUT(ShowReward, .From = Server, .MustArrive = true)

struct OpenAdventurePassMenu {};
FIELDS(OpenAdventurePassMenu)
COMPONENT(OpenAdventurePassMenu, .Commands = {140})

struct CloseGettingRewardOverlay {};
FIELDS(CloseGettingRewardOverlay)
COMPONENT(CloseGettingRewardOverlay, .Commands = {139})

}

namespace Drovix::Progression::UI {

struct AdventurePassMenu {
    bool UpdateQueue = false;  ///< the open menu shall show its rewards anew
};
FIELDS(AdventurePassMenu, UpdateQueue)
COMPONENT(AdventurePassMenu, .UI = {.Number = 121, .Changed = 0}, .IsUnique = true)

struct GettingRewardOverlay {
    Progression::Reward Reward;
};
FIELDS(GettingRewardOverlay, Reward)
COMPONENT(GettingRewardOverlay, .UI = {.Number = 122, .Changed = 210}, .IsUnique = true)

}

namespace Drovix::Indices {

struct UserProgression : One<&Progression::UserProgression::UserID, In::Game> {};

}
