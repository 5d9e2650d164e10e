#pragma once
#include <algorithm>
#include <list>
#include <string>
#include <vector>

#include "core/systems/Contexts.h"
#include "engine/Routine.h"

namespace Drovix::DB {

/// A place in the queue of calls about what users own. Each call waits for the replies to the earlier ones of its
/// users, so that a late reply never puts back an older deck or wallet. Main thread only.
///
///     const UserTurn turn(Role(), {user});    // in a routine; it holds the place until it ends
///     co_await turn.Comes();
class UserTurn {
public:
    UserTurn(const Contexts& p_role, std::vector<std::string> p_users) : m_role(p_role), m_users(std::move(p_users)) {
        s_queue.push_back(this);
    }
    ~UserTurn() { s_queue.remove(this); }
    UserTurn(const UserTurn&) = delete;
    UserTurn& operator=(const UserTurn&) = delete;

    /// How many are before it.
    int Ahead() const {
        const auto isOfSameUser = [this](const UserTurn* p_other) {
            return &p_other->m_role == &m_role &&
                   std::ranges::find_first_of(m_users, p_other->m_users) != m_users.end();
        };
        return std::count_if(s_queue.begin(), std::ranges::find(s_queue, this), isOfSameUser);
    }
    /// More are waiting than any finger asks for: what a client wants then is dropped.
    bool IsFlooded() const { return Ahead() >= 32; }
    Engine::Routine Comes() const {
        while (Ahead() > 0) co_await Engine::NextFrame();
    }

private:
    static inline std::list<const UserTurn*> s_queue;

    const Contexts& m_role;
    const std::vector<std::string> m_users;
};

}
