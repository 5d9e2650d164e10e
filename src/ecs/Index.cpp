/*
 * Holds what indices need whatever their key type: the catch-up with a group, and the handling of
 * conflicts. Entities already in the group go through the same OnEntered as later ones.
 */
#include "ecs/Index.h"

#include "ecs/Errors.h"
#include "engine/Log.h"

namespace Drovix {

namespace {
EIndexConflicts CONFLICTS = EIndexConflicts::Raise;
std::function<void(const std::string&)> CONFLICT_LOG;
}

// Each scope keeps the mode it found, so nested scopes must end in reverse order.
IndexConflictScope::IndexConflictScope(EIndexConflicts p_mode) : m_former(std::exchange(CONFLICTS, p_mode)) {}
IndexConflictScope::~IndexConflictScope() { CONFLICTS = m_former; }

void SetIndexConflictLog(std::function<void(const std::string&)> p_log) { CONFLICT_LOG = std::move(p_log); }

void AEntityIndex::Start() {
    for (Entity& entity : m_group.Entities()) {
        // The group has the components of the key, so any change can be reported with the first of them.
        const ComponentNumber number = m_group.Whom().All().front();
        OnEntered(entity, number, entity.Get(number));
    }
    // Comes after the loop: if a duplicate key raises there, the group holds no pointer to the
    // half-built index.
    m_group.AddListener(*this);
}

void AEntityIndex::Report(const std::string& p_key, const char* p_does, const char* p_hint) {
    // Code after a call to Report runs only in log mode.
    if (CONFLICTS == EIndexConflicts::Raise) throw EntityError("Entity for key '" + p_key + "' " + p_does, p_hint);
    if (CONFLICT_LOG) CONFLICT_LOG("Entity for key " + p_key + " " + p_does + ". " + p_hint);
}

void AEntityIndex::WarnOfWalk(const Entity& p_entity) const {
    Engine::WriteLog(Engine::ELogLevel::Warning, p_entity.ToText() + " joins the entities of a key of " + m_name +
                                                     " while they are walked: this walk doesn't meet it");
}

}
