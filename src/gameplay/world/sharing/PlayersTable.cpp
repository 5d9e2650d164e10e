// Writes the backend's table of the players in the world, with faction and team. Matchmaking uses it to keep teams
// together.
#include "backend/api/Worlds.h"
#include "backend/calls/Call.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/body/Players.h"
#include "data/world/Factions.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"
#include "engine/Routine.h"
#include "gameplay/world/sharing/Sharing.h"

namespace Drovix::Worlds {

using Factions::FactionNameRef;
using Teams::TeamNameRef;
using Users::UserRef;

namespace {

/// Sends one batch at a time. Rows that have failed go into the next batch.
class APlayersTableWriter : public DrovSystem {
protected:
    static constexpr auto SIMULATED =
        AllOf<Networking::Snapshots::Authority, Players::Player, UserRef>().NoneOf<AI::PlayerBot>();

    /// The newest row of each user; none means that the row must be deleted.
    std::map<std::string, std::optional<Api::PlayerRow>> m_pending;

    void SendPending(const char* p_failure) {
        if (m_pending.empty() || m_routine.IsRunning() || !DB::CanCall(DBIO(), Api::Players::BatchUpdate)) return;
        m_routine.Start(Send(p_failure));
    }

private:
    Engine::Routine Send(const char* p_failure) {
        auto sent = std::exchange(m_pending, {});
        Api::PlayerBatchUpdateRequest request{DB().Unique<WorldInfos>().WorldInstance.value_or("")};
        for (const auto& [user, row] : sent)
            row ? request.SetPlayers.push_back(*row) : request.DeletePlayers.push_back(user);
        const auto call = DB::Call(DBIO(), Api::Players::BatchUpdate, request, p_failure);
        co_await call;
        if (!call.HasFailed()) co_return;
        m_pending.merge(sent);
        co_await Engine::Seconds(1);
    }

    Engine::RunningRoutine m_routine;
};

}

/// Reads the marks before GameToWorldSync takes them.
struct PlayerDBUpdater : APlayersTableWriter {
    void Initialize() { m_changed = Game().GetGroup(SIMULATED.AllOf<WorldComponentsModified>()); }
    void Execute() {
        // Before the shared state has come, nobody removes the marks. So players would seem to change in every tick.
        if (Sharing::IsAwaited(Role())) return;
        // A row that has failed must not come after the deletion of its player.
        std::erase_if(m_pending, [this](const auto& p_entry) {
            return !Game().Find<Indices::PlayerByUser>(p_entry.first) &&
                   !World().Find<Indices::WorldPlayerByUser>(p_entry.first);
        });
        constexpr uint64_t IN_ROW = CHANGE_OF<UserRef> | CHANGE_OF<TeamNameRef> | CHANGE_OF<FactionNameRef>;
        for (const GameEntity& player : m_changed) {
            if (!(player.Get<WorldComponentsModified>().ChangedComponents & IN_ROW)) continue;
            Api::PlayerRow row{player.Get<UserRef>().UserID.value_or("")};
            row.Faction = View(player.GetOrDefault<FactionNameRef>().FactionName);
            row.Team = View(player.GetOrDefault<TeamNameRef>().TeamName);
            m_pending[row.UserId] = row;
        }
        SendPending("Failed to update players");
    }

private:
    GroupOf<In::Game> m_changed;
};

struct PlayerDBRemover : APlayersTableWriter {
    void Initialize() { m_leaving = Game().GetGroup(SIMULATED.AllOf<Players::PlayerDespawnTimer>()); }
    void Execute() {
        if (CLIOptions::MatchmakingDisabled()) return;
        if (!std::exchange(m_hasStarted, true)) RemoveThoseWhoLeftBefore();
        // Without a row, a player belongs to no server, and this one drops the entity. If the world's state came only
        // then, it would keep the player for ever.
        if (Sharing::IsAwaited(Role())) return;
        // Players who have come back while the backend couldn't be reached keep their row.
        std::erase_if(m_pending, [this](const auto& p_entry) {
            const GameEntity* player = Game().Find<Indices::PlayerByUser>(p_entry.first);
            return player && !m_leaving.Contains(*player);
        });
        for (const GameEntity& player : m_leaving) {
            const GameEntity* timer = Game().Find<Indices::Id>(player.Get<Players::PlayerDespawnTimer>().TimerId);
            if (timer && timer->Is<Times::TimerFinished>())
                m_pending[player.Get<UserRef>().UserID.value_or("")].reset();
        }
        SendPending("Failed to remove players");
    }

private:
    /// Removes the players who left before this server was restarted, because the backend may have been away until
    /// then.
    void RemoveThoseWhoLeftBefore() {
        for (const DestroyedEntityData& one : Game().UniqueOrDefault<DestroyedLocally>().DestroyedEntitiesData)
            if (one.User) m_pending[*one.User].reset();
    }

    GroupOf<In::Game> m_leaving;
    bool m_hasStarted = false;
};

}

SCHEDULED(Worlds::PlayerDBUpdater)
SCHEDULED(Worlds::PlayerDBRemover)
