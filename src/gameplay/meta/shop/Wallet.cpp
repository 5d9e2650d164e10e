// The backend's bank keeps the money. A server sends the changes to it, and shows each user the balance from the
// answer.
#include <set>

#include "backend/api/Meta.h"
#include "backend/calls/Reads.h"
#include "backend/calls/UserTurn.h"
#include "backend/records/Rewards.h"
#include "core/components/Components.h"
#include "core/life/Deadline.h"
#include "core/systems/Scheduled.h"
#include "data/backend/RecordCache.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/meta/Bank.h"
#include "data/replication/Snapshots.h"
#include "engine/Loop.h"
#include "engine/Routine.h"

namespace Drovix::Bank {

using DB::Bank::ReadWalletRequest;
using DB::Bank::Wallet;
using DB::Bank::WalletOperationRequest;
using Requests = std::span<DBIOEntity* const>;

namespace {

/// Puts the amounts on the users' records. It waits for records that have not arrived yet, and leaves amounts whose
/// record doesn't come in p_amounts.
Engine::Routine Store(DBContext& p_cache, Api::UserMoneyMap& p_amounts, double p_patienceSeconds) {
    const auto store = [&](const auto& p_entry) {
        DBEntity* record = p_cache.Find<Indices::DBId>(p_entry.first);
        if (record) record->Replace<Wallet>({p_entry.first, p_entry.second});
        return record != nullptr;
    };
    const Deadline deadline(p_patienceSeconds);
    for (;; co_await Engine::NextFrame()) {
        std::erase_if(p_amounts.UserMoney, store);
        if (p_amounts.UserMoney.empty() || deadline.HasPassed()) co_return;
    }
}

}

/// A read that has not begun yet also serves later requests. Otherwise a client that reports a purchase in each tick
/// would fill the queue for ever, and users whose money is in the same call would have to wait.
struct WalletApiReader : DrovSystem {
    static constexpr auto Whom = AllOf<ReadWalletRequest>().NoneOf<Destroyed>();

    bool IsReady() const { return DB::CanCall(DBIO(), Api::Bank::GetMany); }
    void UpdateAll(Requests p_requests) {
        Api::UserIDList users;
        for (DBIOEntity* request : p_requests) {
            const std::string user = request->Get<ReadWalletRequest>().UserId.value_or("");
            if (m_waiting.insert(user).second) users.UserIds.push_back(user);
            request->Set<Destroyed>(true);
        }
        if (!users.UserIds.empty()) m_routines.Start(Read(std::move(users)));
    }

private:
    Engine::Routine Read(Api::UserIDList p_users) {
        const DB::UserTurn turn(Role(), p_users.UserIds);
        co_await turn.Comes();
        for (const std::string& user : p_users.UserIds) m_waiting.erase(user);
        const auto read = DB::Call(DBIO(), Api::Bank::GetMany, p_users, "Failed to get wallet");
        co_await read;
        if (DB::MayBeReadLater(DB::StatusOf(read))) m_routines.Start(AskAgain(p_users));
        if (read.HasFailed()) co_return;
        Api::UserMoneyMap amounts = read.Result();
        co_await Store(DB(), amounts, 2);
        // The users' records are late. Without another read, their players would have no money until the next change.
        if (!amounts.UserMoney.empty()) m_routines.Start(AskAgain(p_users));
    }

    Engine::Routine AskAgain(Api::UserIDList p_users) {
        co_await Engine::Seconds(DB::RETRY_SECONDS);
        for (const std::string& user : p_users.UserIds)
            if (Game().Find<Indices::PlayerByUser>(user)) DBIO().CreateEntity().Add<ReadWalletRequest>({user});
    }

    std::set<std::string> m_waiting;  // users whose next read has not begun
    Engine::Routines m_routines;
};

/// The gains of all users during a short time are sent in one call.
struct WalletApiUpdater : DrovSystem {
    static constexpr double WINDOW_SECONDS = 2;

    void Initialize() { m_requests = DBIO().GetGroup(AllOf<WalletOperationRequest>().NoneOf<Destroyed>()); }
    void Execute() {
        if (!DB::CanCall(DBIO(), Api::Bank::AddMoney)) return;
        const bool isWindowOver = Engine::GameTime() >= m_windowEnd;
        if (isWindowOver) m_windowEnd = Engine::GameTime() + WINDOW_SECONDS;
        Api::UserMoneyMap gains;
        for (DBIOEntity& request : m_requests) {
            const std::string user = request.Get<WalletOperationRequest>().UserId.value_or("");
            const int64_t value = request.Get<WalletOperationRequest>().Value;
            const Text& rewardKey = request.Get<WalletOperationRequest>().RewardKey;
            // A reward has a call of its own, and the host may end the server soon after the match.
            if (!isWindowOver && !rewardKey) continue;
            if (value > 0 && rewardKey)
                m_routines.Start(Add({{{user, static_cast<uint64_t>(value)}}}, rewardKey));
            else if (value > 0)
                gains.UserMoney[user] += value;
            if (value < 0) m_routines.Start(Remove({user, static_cast<uint64_t>(-value)}));
            request.Set<Destroyed>(true);
        }
        if (!gains.UserMoney.empty()) m_routines.Start(Add(std::move(gains), {}));
    }

private:
    Engine::Routine Add(Api::UserMoneyMap p_gains, Text p_rewardKey) {
        std::vector<std::string> users;
        for (const auto& [user, gain] : p_gains.UserMoney) users.push_back(user);
        const DB::UserTurn turn(Role(), std::move(users));
        co_await turn.Comes();
        for (;; co_await Engine::Seconds(DB::RETRY_SECONDS)) {
            const auto added =
                DB::CallOnce(DBIO(), Api::Bank::AddMoney, p_rewardKey.value_or(""), p_gains, "Failed to add money");
            co_await added;
            if (p_rewardKey) {
                const auto& [user, money] = *p_gains.UserMoney.begin();
                const WalletOperationRequest request{user, static_cast<int32_t>(money), p_rewardKey};
                m_routines.Start(DB::Settle(Role(), request, DB::StatusOf(added)));
                // The backend answers a repeated call as it did the first time, and the balance may have changed since.
                if (!added.HasFailed()) DBIO().CreateEntity().Add<ReadWalletRequest>({user});
            } else if (!added.HasFailed()) {
                co_await UpdateWallets(added.Result());
            }
            if (!DB::WasNotCarriedOut(DB::StatusOf(added))) co_return;
        }
    }

    Engine::Routine Remove(Api::UserMoney p_loss) {
        const DB::UserTurn turn(Role(), std::vector(1, p_loss.UserId));
        co_await turn.Comes();
        const auto removed = DB::Call(DBIO(), Api::Bank::RemoveMoney, p_loss, "Failed to remove money");
        co_await removed;
        if (removed.HasFailed()) co_return;
        Api::UserMoneyMap amounts;
        amounts.UserMoney[removed.Result().UserId] = removed.Result().Money;
        co_await UpdateWallets(amounts);
    }

    Engine::Routine UpdateWallets(Api::UserMoneyMap p_amounts) {
        co_await Store(DB(), p_amounts, 5);
        if (!p_amounts.UserMoney.empty()) JDebug::LogWarning("Updating wallet timed out");
    }

    GroupOf<In::DBIO> m_requests;
    double m_windowEnd = 0;
    Engine::Routines m_routines;
};

struct UserWalletUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Wallet>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(DBEntity& p_record) {
        const auto& [user, money] = p_record.Get<Wallet>();
        GameEntity* mirror = Game().Find<Indices::UserWallet>(View(user));
        if (!mirror) {
            mirror = &Game().CreateEntity();
            mirror->Add<Networking::Snapshots::PrivateToUser>({user});
        }
        mirror->Replace<UserWallet>({user, money});
    }
};

}

SCHEDULED(Bank::WalletApiReader)
SCHEDULED(Bank::WalletApiUpdater)
SCHEDULED(Bank::UserWalletUpdater)
