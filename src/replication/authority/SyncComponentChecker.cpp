/*
 * Logs an error when synchronized data changes on a networked entity over which this process has
 * no authority. The listener calls in after a change, and a row of early returns lets through what
 * is allowed; the write itself is not undone.
 */
#include "replication/authority/SyncComponentChecker.h"

#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/net/Connections.h"
#include "replication/SyncComponents.h"

namespace Drovix::Networking::Snapshots {

void SyncComponentChecker::ComponentChanged(Entity& p_entity, ComponentNumber p_number) {
    const SyncComponents& sync = SyncComponents::OfGame();
    if (!CheckSeriableChanges || !sync.All[p_number]) return;
    const auto& entity = static_cast<const GameEntity&>(p_entity);
    if (entity.Is<Authority>() || !entity.Is<Networked>() || !entity.Has<Id>()) return;
    // For an entity with a template, changes count from the moment it also has the setup flag.
    if (entity.Has<Templates::EntityTemplateInstance>() && !entity.Is<Templates::EntityTemplateInstanceSetup>()) return;
    JDebug::LogError(std::string(sync.Types[p_number]->Name) + " modified on entity " +
                     std::to_string(entity.Get<Id>().Value) +
                     "\nYou cannot change sync components from the client on entities on which you don't have "
                     "authority on");
}

}

SCHEDULED(Networking::Snapshots::SyncComponentChecker)
