#pragma once
#include "backend/calls/Call.h"
#include "core/components/Components.h"
#include "core/systems/Contexts.h"
#include "data/backend/Rewards.h"
#include "engine/Routine.h"

namespace Drovix::DB {

/// Start it when a call for an UnpaidReward has ended. A user who doesn't exist any more gets nothing. After a failure
/// that the caller doesn't repeat, for example because the backend's disk is full, the same request comes again a
/// minute later: the key makes that safe.
template <class TRequest>
Engine::Routine Settle(Contexts& p_role, TRequest p_request, EStatus p_status) {
    if (WasNotCarriedOut(p_status)) co_return;
    if (p_status != EStatus::OK && p_status != EStatus::NotFound) {
        co_await Engine::Seconds(60);
        p_role.dBIO.CreateEntity().Add<TRequest>(std::move(p_request));
        co_return;
    }
    for (GameEntity& reward : p_role.game.GetGroup(AllOf<UnpaidReward>()))
        if (reward.Get<UnpaidReward>().Key == p_request.RewardKey) reward.Set<Destroyed>(true);
}

}
