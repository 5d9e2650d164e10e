// The backend decides which step of the pass a claim takes, and grants its reward. The server only shows the result.
#include "backend/calls/Call.h"
#include "backend/calls/UserTurn.h"
#include "backend/records/ProgressionUtility.h"
#include "core/systems/Scheduled.h"
#include "data/backend/Requests.h"
#include "data/meta/Bank.h"
#include "data/meta/Progression.h"
#include "data/world/Users.h"
#include "engine/Routine.h"
#include "gameplay/meta/cards/Gifts.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "net/sessions/ClientFilters.h"

namespace Drovix::Progression {

using Inputs::ClaimReward;
using Inputs::ShowReward;

// Runs each claim as a routine that waits for the user's turn, calls the backend and then brings
// the server's copies of progression, money and cards up to date before the client is shown the
// reward. The reply is first translated into a Reward with a single case, and the later steps go
// by which part of it is filled. When a call fails in a way that leaves its outcome open, the
// copies are read again instead.
static Reward RewardOf(const Api::ClaimedReward& p_claimed) {
    const auto& [money, outfit, card, booster] = p_claimed;
    Reward reward;
    if (money) {
        reward.Case = ERewardCase::RewardMoney;
        // The first value is the new balance, not the gain: Claim passes it to UpdateWallet as the
        // total.
        reward.Money = {money->Money, money->Amount};
    } else if (outfit) {
        reward.Case = ERewardCase::RewardAvatarAsset;
        reward.AvatarAsset = {outfit->AvatarAssetId};
    } else if (card) {
        reward.Case = ERewardCase::RewardCard;
        reward.Card = {card->CardId, card->CardTemplate};
    } else if (booster) {
        reward.Case = ERewardCase::RewardBooster;
        reward.Booster = {booster->BoosterId, {}};
        for (const auto& [id, drawn] : booster->Cards)
            reward.Booster->Cards.push_back({drawn.CardId, drawn.CardTemplateId});
    }
    return reward;
}

struct ClaimRewardHandler : CommandHandler<ClaimReward, HandlerOptions{.NeedCommandTarget = true}> {
    void Handle(const ClaimReward&, const Command& p_command) override {
        const auto* user = p_command.Target().TryGet<Users::UserRef>();
        if (user && p_command.Source) m_routines.Start(Claim(user->UserID.value_or("")));
    }

private:
    Engine::Routine Claim(std::string p_user) {
        // The step is noted before the wait. Two quick taps both note step 4; once the first claim
        // has moved it to 5, the second sees the difference when its turn comes, and ends.
        const int32_t claimedBefore = ClaimedStepOf(p_user);
        const DB::UserTurn turn(Role(), std::vector(1, p_user));
        if (turn.IsFlooded()) co_return;
        co_await turn.Comes();
        // While the services are slow, a player taps again. That would claim the next step too, and nobody would see
        // its reward.
        if (ClaimedStepOf(p_user) != claimedBefore) co_return;
        if (!DB::CanCall(DBIO(), Api::UserProgressions::ClaimReward))
            co_return JDebug::LogError("No progression client");
        const auto claim = DB::Call(DBIO(), Api::UserProgressions::ClaimReward, {p_user}, "Failed to claim reward");
        co_await claim;
        // This must come before the return for failures, since the doubtful outcomes are failures
        // too.
        if (MayHaveGranted(DB::StatusOf(claim))) co_await ReadAgain(p_user);
        if (claim.HasFailed()) co_return;
        ProgressionUtility::UpdateUserProgression(Role(), p_user, claim.Result().Progression);

        const Reward reward = RewardOf(claim.Result().Reward);
        if (reward.Case == ERewardCase::None) co_return;
        if (reward.Money) UpdateWallet(p_user, reward.Money->Money);
        std::vector<Cards::CardInstance> cards;
        if (reward.Card) cards.push_back({reward.Card->CardInstanceId, reward.Card->CardTemplateId});
        if (reward.Booster) cards = reward.Booster->Cards;
        // An empty list is skipped because UpdateCollection would still discard the collection and
        // have it read again for nothing.
        if (!cards.empty()) co_await Cards::UpdateCollection(Game(), p_user, cards);
        // The player may have another connection by now, and somebody else the id of the former one.
        CreateInput<ShowReward>(Role(), {reward},
                                Networking::NetworkUtils::GetClientIds(Game().Find<Indices::UserRef>(p_user)));
    }

    int32_t ClaimedStepOf(const std::string& p_user) const {
        // While there is no record, both readings give 0 and the claim goes ahead.
        const GameEntity* holder = Game().Find<Indices::UserProgression>(p_user);
        return holder ? holder->Get<UserProgression>().ClaimedStep : 0;
    }

    /// True for failures that are no refusal: perhaps only the reply was lost.
    static bool MayHaveGranted(DB::EStatus p_status) {
        return p_status != DB::EStatus::OK && p_status != DB::EStatus::FailedPrecondition &&
               !DB::WasNotCarriedOut(p_status);
    }

    Engine::Routine ReadAgain(std::string p_user) {
        // The wallet request is left in the queue and not awaited. WalletApiReader needs the
        // user's turn for it, and Claim holds that turn until it ends.
        DBIO().CreateEntity().Add<DB::Bank::ReadWalletRequest>({p_user});
        DBIOEntity& progress = DBIO().CreateEntity();
        progress.Add<DB::Progression::UserProgressionRequest>({p_user});
        progress.Set<DB::ReadRequest>(true);
        // No cards are added, but UpdateCollection still marks the collection as destroyed a frame
        // later, and that brings the new read.
        const std::vector<Cards::CardInstance> none;
        co_await Cards::UpdateCollection(Game(), p_user, none);
    }

    void UpdateWallet(const std::string& p_user, int32_t p_total) const {
        // A total that needs more than 31 bits arrives as a negative number.
        if (p_total < 0)
            DBIO().CreateEntity().Add<DB::Bank::ReadWalletRequest>({p_user});
        else if (GameEntity* wallet = Game().Find<Indices::UserWallet>(p_user))
            wallet->Replace<Bank::UserWallet>({p_user, static_cast<uint64_t>(p_total)});
    }

    Engine::Routines m_routines;
};

}

SCHEDULED(Progression::ClaimRewardHandler)
