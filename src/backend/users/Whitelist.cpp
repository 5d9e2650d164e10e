#include "backend/users/Whitelist.h"

#include "backend/api/Worlds.h"
#include "backend/calls/AWatcher.h"
#include "backend/calls/Endpoints.h"
#include "backend/users/UserDBUtil.h"
#include "core/systems/Scheduled.h"
#include "data/backend/Requests.h"
#include "data/backend/Whitelist.h"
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

bool HasAuthority(Contexts& p_server, std::string_view p_userId) {
    if (CLIOptions::MatchmakingDisabled()) return FakeAuthorityCheck(p_server, p_userId);
    const auto* allowed = p_server.dB.TryUnique<WhitelistUsers>();
    return allowed && allowed->UserIds->contains(p_userId);
}

struct WhitelistUsersListener final : AWatcher<Api::Whitelist> {
    void Initialize() {
        if (!*BackendOfProcess || CLIOptions::MatchmakingDisabled()) DB().SetUnique<WhitelistUsers>({});
    }

private:
    bool IsReady() override { return !CLIOptions::MatchmakingDisabled() && CanCall(DBIO(), Api::Whitelists::Watch); }

    Stream<Api::Whitelist> Watch() override {
        m_isFirst = true;
        const Text& instance = DB().Unique<Worlds::WorldInfos>().WorldInstance;
        return {DBIO(), Api::Whitelists::Watch, {instance.value_or(""), CLIOptions::ServerName().value_or(""), true}};
    }

    void DataReceived(const Api::Whitelist& p_whitelist) override {
        const auto* known = DB().TryUnique<WhitelistUsers>();
        const WhitelistUsers allowed = known ? *known : WhitelistUsers();
        // Older services always send the whole list.
        if (!p_whitelist.IsChange) allowed.UserIds->clear();
        for (const std::string& user : p_whitelist.RemovedUserIds) allowed.UserIds->erase(user);
        allowed.UserIds->insert(p_whitelist.UserIds.begin(), p_whitelist.UserIds.end());
        DB().ReplaceUnique(allowed);
        // The record of a user may have changed too, also while there was no stream.
        if (std::exchange(m_isFirst, false) || p_whitelist.IsChange) RenewRecords(p_whitelist.UserIds);
        if (p_whitelist.IsChange) RenewHoldings(p_whitelist.UserIds);
        Role().State<WhitelistFailure>().Reason.clear();
    }

    void OnFailed(const std::string& p_error) override {
        Role().State<WhitelistFailure>().Reason = p_error;
        AWatcher::OnFailed(p_error);
    }

    /// Asks for all at once: each call of GetUser would copy the ids of a whole village.
    void RenewRecords(const std::vector<std::string>& p_users) {
        GetUsersRequest request = DBIO().UniqueOrDefault<GetUsersRequest>();
        for (const std::string& user : p_users)
            if (UserDBUtil::Find(DB(), user)) request.UserIds.Add(user);
        if (!request.UserIds.empty()) DBIO().ReplaceUnique(std::move(request));
    }

    /// While the services are slow, a match server pays a reward only after its player has come home.
    void RenewHoldings(const std::vector<std::string>& p_users) {
        for (const std::string& user : p_users) {
            if (!Game().Find<Indices::PlayerByUser>(user)) continue;
            DBIO().CreateEntity().Add<Bank::ReadWalletRequest>({user});
            DBIO().CreateEntity().Add<Progression::UserProgressionRequest>({user});
        }
    }

    bool m_isFirst = false;  // the next list is the first one of its stream
};

}

SCHEDULED(DB::WhitelistUsersListener)
