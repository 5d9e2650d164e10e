/*
 * Hands out the rewards of a ladder of steps that players climb with experience. The steps come
 * from the catalogue, and a user's row holds the points and the number of steps claimed so far,
 * which is also the index of the next step. Points are only added, not spent by a claim, so a
 * step's threshold is a total. A claim checks the row, moves the counter and then gives the
 * reward, and the progress in a reply is read back from the database after the change.
 */
#include <algorithm>

#include "progression.v3.pb.h"
#include "services/Accounts.h"
#include "services/Belongings.h"
#include "services/Matchmaking.h"
#include "services/Methods.h"

namespace Drovix::Services {
namespace {

namespace V3 = ::progression::v3;

V3::AdventurePassSteps GetSteps(Call& p_call, const V3::Empty&) {
    V3::AdventurePassSteps reply;
    for (const PassStep& step : p_call.Catalogue.Pass) {
        V3::AdventurePassStep& entry = *reply.add_steps();
        // The entry was added above and counts already, so levels begin at 1: the step at index 0
        // gets level 1.
        entry.set_level(reply.steps_size());
        entry.set_xp(step.Xp);
        V3::Reward& reward = *entry.mutable_reward();
        if (step.Money > 0) reward.mutable_money()->set_amount(step.Money);
        if (!step.Card.empty()) reward.mutable_card()->set_template_id(step.Card);
        if (!step.Booster.empty()) reward.mutable_booster()->set_booster_id(step.Booster);
        if (!step.AvatarItem.empty()) reward.mutable_avatar_asset()->set_avatar_asset_id(step.AvatarItem);
    }
    return reply;
}

V3::UserProgression ProgressionOf(Call& p_call, const std::string& p_user) {
    RequireUser(p_call, p_user);
    // The row is used without a check for its absence, which relies on RequireUser above to let
    // only existing users through.
    const Row row = *p_call.Db.First("SELECT xp, claimed_step FROM users WHERE id = ?", {p_user});
    V3::UserProgression progression;
    progression.set_user_id(p_user);
    // This fits because AddXp never stores more than INT32_MAX.
    progression.set_xp(static_cast<int32_t>(row.Number(0)));
    progression.set_claimed_step(static_cast<int32_t>(row.Number(1)));
    return progression;
}

V3::UserProgression Get(Call& p_call, const V3::UserID& p_request) {
    return ProgressionOf(p_call, p_request.user_id());
}

/// An account that was deleted meanwhile is left out.
V3::UserProgressionMap AddXp(Call& p_call, const V3::UserXPMap& p_request) {
    V3::UserProgressionMap reply;
    // Servers also ask for 0 points, to hear how many a player has. A changed client can make them ask without end, and
    // the kept replies would fill the disk.
    p_call.ChangesNothing =
        std::ranges::all_of(p_request.user_xp(), [](const auto& p_one) { return p_one.second == 0; });
    for (const auto& [user, xp] : p_request.user_xp()) {
        if (xp < 0) throw Refusal(EStatus::InvalidArgument, "Experience cannot be taken away");
        // The sum stops at INT32_MAX, since the messages carry 32 bits: 2147483600 points and 100
        // more become 2147483647. When no row was changed, the user is gone, and going on to
        // ProgressionOf would fail the whole batch.
        if (!p_call.Db.Run("UPDATE users SET xp = MIN(xp + ?, ?) WHERE id = ?", {xp, INT32_MAX, user})) continue;
        (*reply.mutable_user_progressions())[user] = ProgressionOf(p_call, user);
        TellHubOfGain(p_call, user);
    }
    return reply;
}

// Gives only one kind of reward, the first that the step has in the order money, card, booster,
// clothing.
V3::ClaimedReward Give(Call& p_call, const std::string& p_user, const PassStep& p_step) {
    V3::ClaimedReward reward;
    const auto giveMoney = [&](int32_t p_amount) {
        const int64_t balance = Credit(p_call, p_user, p_amount);
        reward.mutable_rewarded_money()->set_amount(p_amount);
        // The balance has 64 bits, but this field has 32. A balance of 3000000000 is reported as
        // 2147483647, while the account keeps the full amount.
        reward.mutable_rewarded_money()->set_money(static_cast<int32_t>(std::min<int64_t>(balance, INT32_MAX)));
    };
    if (p_step.Money > 0) {
        giveMoney(p_step.Money);
    } else if (!p_step.Card.empty()) {
        reward.mutable_rewarded_card()->set_card_id(GiveCard(p_call, p_user, p_step.Card).Id);
        reward.mutable_rewarded_card()->set_card_template(p_step.Card);
    } else if (!p_step.Booster.empty()) {
        reward.mutable_rewarded_booster()->set_booster_id(p_step.Booster);
        for (const OwnedCard& card : GiveBooster(p_call, p_user, p_step.Booster)) {
            // The key is the id of the single card, so two cards of the same template are two
            // entries.
            V3::Card& entry = (*reward.mutable_rewarded_booster()->mutable_cards())[card.Id];
            entry.set_card_id(card.Id);
            entry.set_card_template_id(card.Template);
        }
    } else if (GiveAvatarItem(p_call, p_user, p_step.AvatarItem)) {
        reward.mutable_rewarded_avatar_asset()->set_avatar_asset_id(p_step.AvatarItem);
    } else {
        // A user who has bought the item before gets its price.
        giveMoney(FindById(p_call.Catalogue.AvatarItems, p_step.AvatarItem)->Cost);
    }
    return reward;
}

V3::ClaimRewardResponse ClaimReward(Call& p_call, const V3::UserID& p_request) {
    const std::string& user = p_request.user_id();
    const std::vector<PassStep>& steps = p_call.Catalogue.Pass;
    const V3::UserProgression before = ProgressionOf(p_call, user);
    // The first test must come first, because it guards the index: after 10 of 10 steps, steps[10]
    // does not exist. With 2 steps claimed, the points are compared with steps[2], the third step.
    if (before.claimed_step() >= std::ssize(steps) || before.xp() < steps[before.claimed_step()].Xp)
        throw Refusal(EStatus::FailedPrecondition, "There is no reward to claim");
    // The reward is chosen below by the count read before this update. If it was 2, the row now
    // says 3, and the user gets steps[2].
    p_call.Db.Run("UPDATE users SET claimed_step = claimed_step + 1 WHERE id = ?", {user});
    V3::ClaimRewardResponse reply;
    *reply.mutable_reward() = Give(p_call, user, steps[before.claimed_step()]);
    *reply.mutable_progression() = ProgressionOf(p_call, user);
    return reply;
}

}

Methods PassMethods() {
    using enum EAccess;
    return {
        {"progression.v3.AdventurePass/GetAllSteps", User, GetSteps},
        {"progression.v3.UserProgressions/Get", Owner, Get},
        Once({"progression.v3.UserProgressions/AddXP", Server, AddXp}),
        Once({"progression.v3.UserProgressions/ClaimReward", Server, ClaimReward}),
    };
}

}
