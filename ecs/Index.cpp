/*
 * Fills entity indices from their groups and decides what a conflict does. The mode and the log
 * are shared by all indices.
 */
#include "ecs/Index.h"

#include "ecs/Errors.h"

namespace Drovix {

namespace {
EIndexConflicts CONFLICTS = EIndexConflicts::Raise;
std::function<void(const std::string&)> CONFLICT_LOG;
}

// Puts the former mode back at the end, so scopes can nest if they end in reverse order.
IndexConflictScope::IndexConflictScope(EIndexConflicts p_mode) : m_former(std::exchange(CONFLICTS, p_mode)) {}
IndexConflictScope::~IndexConflictScope() { CONFLICTS = m_former; }

void SetIndexConflictLog(std::function<void(const std::string&)> p_log) { CONFLICT_LOG = std::move(p_log); }

// Members already in the group are entered by hand, as the group tells listeners only of later
// moves.
void AEntityIndex::Start() {
    for (Entity& entity : m_group.Entities()) {
        // The group was made for the components of the key: the first of them stands for the change.
        const ComponentNumber number = m_group.Whom().All().front();
        OnEntered(entity, number, entity.Get(number));
    }
    m_group.AddListener(*this);
}

// Returns after logging in the other mode, so callers must be ready to go on; without a log the
// conflict passes silently.
void AEntityIndex::Report(const std::string& p_message, const std::string& p_hint) {
    if (CONFLICTS == EIndexConflicts::Raise) throw EntityError(p_message, p_hint);
    if (CONFLICT_LOG) CONFLICT_LOG(p_message + ". " + p_hint);
}

}
