#pragma once
#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "core/systems/Contexts.h"
#include "engine/Routine.h"

namespace Drovix::DB {

/// A place in the queue of calls about what users own. Each call waits until the earlier calls of its users are
/// answered, so that a late reply never brings back an older deck or wallet. Main thread only.
///
///     const UserTurn turn(Role(), {user});    // in a routine; it holds the place until it ends
///     co_await turn.Comes();
class UserTurn {
public:
    UserTurn(Contexts& p_role, const std::vector<std::string>& p_users) : m_ofRole(p_role.ShareState<Queues>()) {
        for (const std::string& user : p_users) {
            const auto queue = m_ofRole->try_emplace(user).first;
            if (std::ranges::find(queue->second, this) != queue->second.end()) continue;
            queue->second.push_back(this);
            m_queues.push_back(queue);
        }
    }
    ~UserTurn() {
        for (const auto queue : m_queues) {
            std::erase(queue->second, this);
            if (queue->second.empty()) m_ofRole->erase(queue);
        }
    }
    UserTurn(const UserTurn&) = delete;
    UserTurn& operator=(const UserTurn&) = delete;

    /// True while a call about what this user owns is under way or waits.
    static bool IsUsed(Contexts& p_role, const std::string& p_user) {
        return p_role.ShareState<Queues>()->contains(p_user);
    }

    /// True when more calls wait than the pauses of the inputs let through in a moment: the services hang. Then the
    /// client's requests are dropped.
    bool IsFlooded() const {
        constexpr size_t MOST = 32;
        return std::ranges::any_of(m_queues, [](const auto& p_queue) { return p_queue->second.size() > MOST; });
    }
    Engine::Routine Comes() const {
        while (!std::ranges::all_of(m_queues, [this](const auto& p_queue) { return p_queue->second.front() == this; }))
            co_await Engine::NextFrame();
    }

private:
    /// The turns of each user. When hundreds arrive, thousands of turns look in each frame whether they have come.
    using Queues = std::map<std::string, std::vector<const UserTurn*>>;

    const std::shared_ptr<Queues> m_ofRole;  // shared, because some turns still wait when the role ends
    std::vector<Queues::iterator> m_queues;
};

}
