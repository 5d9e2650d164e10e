#include "backend/users/Whitelist.h"

#include <unordered_set>

#include "backend/api/Worlds.h"
#include "backend/calls/AWatcher.h"
#include "backend/calls/Endpoints.h"
#include "core/systems/Scheduled.h"
#include "data/backend/RecordCache.h"
#include "data/body/Players.h"
#include "data/world/Episodes.h"
#include "data/world/Worlds.h"

namespace Drovix::DB {

static bool FakeAuthorityCheck(Contexts& p_server, std::string_view p_userId) {
    if (CLIOptions::ServerType() == EServerType::Main) return true;
    const WorldEntity* player = p_server.world.Find<Indices::WorldPlayerByUser>(p_userId);
    const bool isExploring = player && player->Is<Episodes::InExploration>();
    return isExploring == (CLIOptions::ServerType() == EServerType::Exploration);
}

namespace {

/// A whitelist with a fast search. Several systems ask for each player in each tick. With 500 players, searching the
/// plain list took a twentieth of the tick.
struct AllowedUsers {
    Shared<WhitelistUsers> Source;
    std::unordered_set<std::string_view> Ids;
    bool HasArrived = false;  ///< the backend has told who may play
};

}

bool HasAuthority(Contexts& p_server, std::string_view p_userId) {
    if (CLIOptions::MatchmakingDisabled()) return FakeAuthorityCheck(p_server, p_userId);
    const auto* present = p_server.dB.TryUnique<WhitelistUsers>();
    if (!present) return false;
    AllowedUsers& allowed = p_server.State<AllowedUsers>();
    if (!allowed.Source || &*allowed.Source != present) {
        allowed.Source = p_server.dB.UniqueEntity<WhitelistUsers>()->Share<WhitelistUsers>();
        allowed.Ids.clear();
        for (const Text& id : present->UserIds) allowed.Ids.insert(View(id));
    }
    return allowed.Ids.contains(p_userId);
}

bool AwaitsWhitelist(Contexts& p_server) {
    return *BackendOfProcess && !CLIOptions::MatchmakingDisabled() && !p_server.State<AllowedUsers>().HasArrived;
}

struct WhitelistUsersListener final : AWatcher<Api::Whitelist> {
    void Initialize() { DB().ReplaceUnique<WhitelistUsers>({}); }

private:
    bool IsReady() override { return !CLIOptions::MatchmakingDisabled() && CanCall(DBIO(), Api::Whitelists::Watch); }

    Stream<Api::Whitelist> Watch() override {
        const Text& instance = DB().Unique<Worlds::WorldInfos>().WorldInstance;
        return {DBIO(), Api::Whitelists::Watch, {instance.value_or(""), CLIOptions::ServerName().value_or("")}};
    }

    void DataReceived(const Api::Whitelist& p_whitelist) override {
        Role().State<AllowedUsers>().HasArrived = true;
        // Sorted, so that the same users in another order are no change.
        const std::set<std::string> sorted(p_whitelist.UserIds.begin(), p_whitelist.UserIds.end());
        WhitelistUsers allowed;
        for (const std::string& id : sorted) allowed.UserIds.Add(id);
        DB().ReplaceUniqueIfDifferent(std::move(allowed));
    }
};

}

SCHEDULED(DB::WhitelistUsersListener)
