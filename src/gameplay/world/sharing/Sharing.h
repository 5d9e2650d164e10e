#pragma once
#include <optional>
#include <set>

#include "core/base/Guid.h"
#include "core/systems/Contexts.h"

namespace Drovix::Worlds {

/// What the systems that send and receive the shared state know of each other. One for each server.
struct Sharing {
    static Sharing& Of(const Contexts& p_server);
    static void Remove(const Contexts& p_server);

    /// The server shares its world and has not yet heard what is in it. What it made now, it might make a second time.
    static bool IsAwaited(Contexts& p_server);

    bool HasFullState = false;
    std::set<Guid> Uploading;  ///< changed or deleted by the call that is under way
    /// While a full state is on its way: the entities of which it may know less than this server.
    std::optional<std::set<Guid>> NewerThanFullState;
};

/// The World entity is gone at once, its Game entity with the others that are flagged. No other server is told.
void DestroyWithMirror(Contexts& p_server, WorldEntity& p_entity);

/// The bit of a World component in the marks of changes.
template <class T>
inline constexpr uint64_t CHANGE_OF = uint64_t{1} << NUMBER<In::World, T>;

/// Adds the mark if the entity has none.
template <class TMark, class TEntity>
void MarkAsChanged(TEntity& p_entity, uint64_t p_components) {
    const TMark* mark = p_entity.template TryGet<TMark>();
    const uint64_t changed = (mark ? mark->ChangedComponents : 0) | p_components;
    if (!mark || changed != mark->ChangedComponents) p_entity.template Replace<TMark>({changed});
}

}
