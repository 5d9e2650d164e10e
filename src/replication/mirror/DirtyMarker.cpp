/*
 * Collects changes for the mirrors of the game, one bit for each component number. Synchronization
 * and backup have separate mark components, so that each side can take and clear its own without
 * losing the other's. AGameContextData reads and clears the bits in its update.
 */
#include "core/base/NetworkOptimizationOptions.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "ecs/ContextListener.h"
#include "replication/SyncComponents.h"

namespace Drovix::Serialization {

using namespace Networking::Snapshots;

/// Notes on each Game entity which of its components changed since a mirror last looked.
struct DirtyMarker : DrovSystem, AChangeListener {
    void Initialize() {
        // Leaving here turns off the backup marks too, since nothing listens then.
        if (NetworkOptimizationOptions::DisableSnapData) return;
        // If the world is not saved, nobody would ever take these marks.
        if (IsServer() && CLIOptions::BackupPath()) m_backup = SyncComponents::OfGame().Backup;
        Listen(Game());
    }

private:
    void ComponentChanged(Entity& p_entity, ComponentNumber p_number) override {
        if (!(m_sync[p_number] || m_backup[p_number]) || p_number == NUMBER<In::Game, Id>) return;
        auto& entity = static_cast<GameEntity&>(p_entity);
        if (!entity.IsEnabled() || entity.Is<Destroyed>()) return;
        if (m_sync[p_number]) Mark<SyncComponentsModified>(entity, p_number);
        if (m_backup[p_number]) Mark<BackupComponentsModified>(entity, p_number);
    }

    template <class TMarks>
    static void Mark(GameEntity& p_entity, ComponentNumber p_number) {
        // The bits are allocated with the first mark. Later ones are set through the pointer,
        // without replacing the component.
        if (!p_entity.Has<TMarks>())
            p_entity.Add<TMarks>({std::allocate_shared<ComponentMarks>(Engine::Pooled<ComponentMarks>())});
        (*p_entity.Get<TMarks>().ChangedComponents)[p_number] = true;
    }

    const ComponentMarks m_sync = SyncComponents::OfGame().All;
    // Stays empty unless Initialize fills it, and then no backup marks are made.
    ComponentMarks m_backup;
};

}

SCHEDULED(Serialization::DirtyMarker)
