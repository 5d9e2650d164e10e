// Reads the steps of the adventure pass, and the progress of each player.
#include "data/meta/Progression.h"

#include "backend/calls/ARequestHandler.h"
#include "backend/calls/Reads.h"
#include "backend/calls/UserTurn.h"
#include "backend/records/ProgressionUtility.h"
#include "backend/records/Rewards.h"
#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"
#include "data/backend/RecordCache.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/replication/Snapshots.h"
#include "data/world/Users.h"

namespace Drovix::Progression {

using DB::Progression::AdventurePassStepsList;

void ProgressionUtility::UpdateUserProgression(Contexts& p_server, const std::string& p_userId,
                                               const Api::UserProgression& p_progression) {
    // Both routines below wait for the list before they call this. Without the list no level could
    // be derived from the points, so nothing is written.
    const auto* pass = p_server.dB.TryUnique<AdventurePassStepsList>();
    if (!pass) return JDebug::LogError("AdventurePassStepsList.Steps is null");
    int32_t reached = 0;
    // The last match wins, which relies on the order by level that `Keep` sets up. With steps at
    // 0, 100 and 250 points for levels 1, 2 and 3, a user with 120 points has reached level 2. If
    // the points reach no step, the result stays 0.
    for (const auto& step : pass->Steps)
        if (step.Xp <= p_progression.Xp) reached = step.Level;

    const UserProgression now{p_userId, p_progression.Xp, reached, p_progression.ClaimedStep};
    GameEntity* entity = p_server.game.Find<Indices::UserProgression>(p_userId);
    if (entity) {
        const UserProgression& before = entity->Get<UserProgression>();
        // Clients compare the progress with the previous one, and the same answer may come twice.
        if (AreEqual(before, now)) return;
        // This must come before the new progress is written below, because `before` refers to the
        // component that is replaced there. A user's first progress has no previous one.
        entity->Replace<PreviousUserProgression>({before.Points, before.CurrentStep, before.ClaimedStep});
    } else {
        entity = &p_server.game.CreateEntity();
        entity->Add<Networking::Snapshots::PrivateToUser>({p_userId});
    }
    entity->Replace<UserProgression>(now);
}

}

namespace Drovix::DB::Progression {

using Drovix::Progression::ProgressionUtility::UpdateUserProgression;

/// The progress of all players waits for the steps, so this asks until they come.
struct AdventurePassStepsListGetter : DelayedInitSystem {
    bool IsReady() override { return CanCall(DBIO(), Api::AdventurePass::GetAllSteps); }
    void Setup() override { m_routine.Start(Read()); }

private:
    Engine::Routine Read() {
        while (true) {
            const auto pass = Call(DBIO(), Api::AdventurePass::GetAllSteps, {}, "Failed to get AdventurePassStepsList");
            co_await pass;
            if (!pass.HasFailed()) co_return Keep(pass.Result().Steps);
            // Only a failed call gets here. The first success ends the routine, so the steps are
            // not read again.
            co_await Engine::Seconds(RETRY_SECONDS);
        }
    }
    void Keep(std::vector<Backend::ProgressionAPI::V3::AdventurePassStep> p_steps) const {
        std::ranges::stable_sort(p_steps, {}, &Backend::ProgressionAPI::V3::AdventurePassStep::Level);
        // From now on `HasUnique` is true for the list, which releases the routines below that
        // check for it in each frame.
        DB().ReplaceUnique<AdventurePassStepsList>({std::move(p_steps)});
    }

    Engine::RunningRoutine m_routine;
};

struct UserProgressionAutoGetter : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, Users::UserRef, Networking::Snapshots::Authority>();
    static constexpr ETrigger When = ETrigger::Added;
    /// Players from a backup are there before the system.
    void Initialize() {
        for (GameEntity& player : Game().GetGroup(Whom)) Update(player);
    }
    // No call is made here. The new entity is a request, which `UserProgressionRequestHandler`
    // turns into a call.
    void Update(GameEntity& p_player) {
        DBIOEntity& request = DBIO().CreateEntity();
        request.Add<UserProgressionRequest>({p_player.Get<Users::UserRef>().UserID});
        request.Set<ReadRequest>(true);
    }
};

struct UserProgressionRequestHandler final : ARequestHandler<UserProgressionRequest, Api::UserProgressions::Get> {
    Engine::Routine Handle(UserProgressionRequest p_request) override {
        // Wait here, before taking the user's turn: the calls for cards and wallet need that turn too.
        while (!DB().HasUnique<AdventurePassStepsList>()) co_await Engine::NextFrame();
        const std::string user = p_request.UserId.value_or("");
        // The pause is in the loop's last part, so the first attempt starts at once. `turn`
        // belongs to the body and is destroyed before each pause, so it is not held between
        // attempts.
        for (;; co_await Engine::Seconds(RETRY_SECONDS)) {
            const UserTurn turn(Role(), std::vector(1, user));
            co_await turn.Comes();
            const auto progression = Call(DBIO(), Api::UserProgressions::Get, {user}, "Failed to get user progression");
            co_await progression;
            if (!progression.HasFailed()) UpdateUserProgression(Role(), user, progression.Result());
            // Another attempt needs both a status that allows it and a player of this user in the
            // game. If the player has left, the loop may end without a result: a new player entity
            // makes `UserProgressionAutoGetter` ask again.
            if (!MayBeReadLater(StatusOf(progression)) || !Game().Find<Indices::PlayerByUser>(user)) co_return;
        }
    }
};

// Points take one of two ways. Those with a reward key get a call of their own, so that the key
// stands for exactly one payment. The others are summed by user and share one call.
struct UserPointsRequestHandler : DrovSystem {
    static constexpr auto Whom = AllOf<UserPoints>().NoneOf<Destroyed>();
    bool IsReady() const { return CanCall(DBIO(), Api::UserProgressions::AddXP); }
    void UpdateAll(std::span<DBIOEntity* const> p_requests) {
        Api::UserXPMap gains;
        for (DBIOEntity* request : p_requests) {
            const auto& [user, points, rewardKey] = request->Get<UserPoints>();
            // The mark takes the request out of `Whom`, so its points are not added a second time
            // in the next run.
            request->Set<Destroyed>(true);
            if (rewardKey) {
                m_routines.Start(Add({{{user.value_or(""), static_cast<int32_t>(points)}}}, rewardKey));
                continue;
            }
            int32_t& sum = gains.UserXp[user.value_or("")];
            // The sum is formed in 64 bits and then capped, because it could exceed the 32 bits of
            // the field. For example, 2147483000 + 1000 becomes 2147483647 and doesn't wrap to a
            // negative number.
            sum = static_cast<int32_t>(std::min<int64_t>(int64_t{sum} + points, INT32_MAX));
        }
        if (!gains.UserXp.empty()) m_routines.Start(Add(std::move(gains), {}));
    }

private:
    Engine::Routine Add(Api::UserXPMap p_gains, Text p_rewardKey) {
        while (!DB().HasUnique<AdventurePassStepsList>()) co_await Engine::NextFrame();
        std::vector<std::string> users;
        for (const auto& [user, gain] : p_gains.UserXp) users.push_back(user);
        // Unlike in the handler above, the turn is taken outside the loop. It covers all users of
        // the batch and is kept through the pauses until the points are settled.
        const UserTurn turn(Role(), std::move(users));
        co_await turn.Comes();
        // The call is repeated here. A new request would count as new points in analytics.
        for (;; co_await Engine::Seconds(RETRY_SECONDS)) {
            const auto added = CallOnce(DBIO(), Api::UserProgressions::AddXP, p_rewardKey.value_or(""), p_gains,
                                        "Failed to add reputation points");
            co_await added;
            if (p_rewardKey) {
                // A batch with a key was built from a single request, so its first entry is its
                // only one.
                const auto& [user, points] = *p_gains.UserXp.begin();
                const UserPoints request{user, static_cast<uint32_t>(points), p_rewardKey};
                // `Settle` runs as a routine of its own, so its wait of a minute doesn't prolong
                // the user's turn. If the call was not carried out, it returns at once and leaves
                // the repetition to this loop. So the same points are never repeated by both.
                m_routines.Start(Settle(Role(), request, StatusOf(added)));
                if (!added.HasFailed()) AskFor(user);
            } else if (!added.HasFailed()) {
                for (const auto& entry : added.Result().UserProgressions)
                    UpdateUserProgression(Role(), entry.second.UserId, entry.second);
            }
            // Only a call that surely had no effect is repeated. After any other failure the
            // points may have been added already, and a second call could count them twice.
            if (!WasNotCarriedOut(StatusOf(added))) co_return;
        }
    }
    /// Reads the progress again. A repeated call gets the answer of its first one, which may be out of date by now.
    void AskFor(const std::string& p_user) const {
        // `Add` still holds the user's turn when it calls this. The handler of the request has to
        // wait for that turn, so it reads the progress after the points were added.
        DBIOEntity& request = DBIO().CreateEntity();
        request.Add<UserProgressionRequest>({p_user});
        request.Set<ReadRequest>(true);
    }

    Engine::Routines m_routines;
};

}

SCHEDULED(DB::Progression::AdventurePassStepsListGetter)
SCHEDULED(DB::Progression::UserProgressionAutoGetter)
SCHEDULED(DB::Progression::UserProgressionRequestHandler)
SCHEDULED(DB::Progression::UserPointsRequestHandler)
