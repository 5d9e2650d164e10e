// The adventure pass: how far a user has come and what that earns. The backend decides both.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "data/meta/Cards.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Progression {

/// On an entity of its own that only the user's clients get.
struct UserProgression {
    Text UserID;
    int32_t Points = 0;
    int32_t CurrentStep = 0;  ///< the level reached
    int32_t ClaimedStep = 0;  ///< the level of the last reward claimed
};
FIELDS(UserProgression, UserID, Points, CurrentStep, ClaimedStep)

/// Beside it: what it was before its last change.
struct PreviousUserProgression {
    int32_t Points = 0;
    int32_t CurrentStep = 0;
    int32_t ClaimedStep = 0;
};
FIELDS(PreviousUserProgression, Points, CurrentStep, ClaimedStep)

struct AdventurePass {
    std::vector<Text> Steps;
};
FIELDS(AdventurePass, Steps)

/// The backend's numbers for a claimed reward. Those of the pass's steps differ.
enum class ERewardCase : uint8_t {
    None = 0,
    RewardMoney = 1,
    RewardAvatarAsset = 2,
    RewardCard = 3,
    RewardBooster = 4
};
VALUES(ERewardCase, None, RewardMoney, RewardAvatarAsset, RewardCard, RewardBooster)

struct RewardMoney {
    int32_t Money = 0;  ///< what the user has now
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

    /// Whatever cards were drawn, it is the same reward.
    bool FieldsEquals(const RewardBooster& p_other) const { return BoosterId == p_other.BoosterId; }
};
FIELDS(RewardBooster, BoosterId, Cards)

/// Only the part that the case names is there.
struct Reward {
    ERewardCase Case = ERewardCase::None;
    std::optional<RewardAvatarAsset> AvatarAsset;
    std::optional<RewardBooster> Booster;
    std::optional<RewardCard> Card;
    std::optional<RewardMoney> Money;
};
FIELDS(Reward, Case, AvatarAsset, Booster, Card, Money)

IN_BACKUP(UserProgression, PreviousUserProgression, AdventurePass)
WIRE_STRUCT(Reward)
WIRE_CLASS(RewardMoney, RewardAvatarAsset, RewardCard, RewardBooster)

}

namespace Drovix::Progression::Inputs {

/// The next reward.
struct ClaimReward {};
FIELDS(ClaimReward)

/// The server tells the client what the claim brought.
struct ShowReward {
    Progression::Reward Reward;
};
FIELDS(ShowReward, Reward)

struct OpenAdventurePassMenu {};
FIELDS(OpenAdventurePassMenu)

struct CloseGettingRewardOverlay {};
FIELDS(CloseGettingRewardOverlay)

}

namespace Drovix::Progression::UI {

struct AdventurePassMenu {
    bool UpdateQueue = false;  ///< the open menu shall show its rewards anew
};
FIELDS(AdventurePassMenu, UpdateQueue)

struct GettingRewardOverlay {
    Progression::Reward Reward;
};
FIELDS(GettingRewardOverlay, Reward)

}
