#pragma once
#include "backend/calls/Call.h"
#include "core/components/Components.h"
#include "data/backend/Rewards.h"

namespace Drovix::DB {

/// Call it when a call for an UnpaidReward has ended. A user who doesn't exist any more gets nothing. After any other
/// failure the reward stays, and the next start of the server asks for it again.
inline void Settle(GameContext& p_game, const Text& p_rewardKey, EStatus p_status) {
    if (p_status != EStatus::OK && p_status != EStatus::NotFound) return;
    for (GameEntity& reward : p_game.GetGroup(AllOf<UnpaidReward>()))
        if (reward.Get<UnpaidReward>().Key == p_rewardKey) reward.Set<Destroyed>(true);
}

}
