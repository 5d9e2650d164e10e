#pragma once
#include <optional>
#include <set>

#include "core/base/Guid.h"
#include "core/systems/Contexts.h"
#include "data/world/Worlds.h"

namespace Drovix::Worlds {

/// State of a server: what the systems that send and receive the shared state know of each other.
struct Sharing {
    /// True when the server shares its world, but has not got its state yet. An entity that it creates now may exist
    /// already.
    static bool IsAwaited(Contexts& p_server);

    bool HasFullState = false;
    std::set<Guid> Uploading;  ///< entities that the running call changes or deletes
    /// While a full state is on its way: the entities of which this server may have newer data.
    std::optional<std::set<Guid>> NewerThanFullState;
};

/// Destroys a World entity at once, and flags its Game entity as `Destroyed`. Other servers don't hear of it.
void DestroyWithMirror(Contexts& p_server, WorldEntity& p_entity);

/// The bit of a World component in the marks of changes.
template <class T>
inline constexpr uint64_t CHANGE_OF = uint64_t{1} << NUMBER<In::World, T>;
/// All World components but the id, by which the entities of a player find each other.
inline constexpr uint64_t EVERY_CHANGE = ~CHANGE_OF<WorldId>;

/// 0 for a player from before there were revisions.
inline uint32_t RevisionOf(const auto& p_player) { return p_player.template GetOrDefault<WorldRevision>().Number; }

/// Adds the mark if the entity has none.
template <class TMark, class TEntity>
void MarkAsChanged(TEntity& p_entity, uint64_t p_components) {
    p_entity.template ReplaceIfDifferent<TMark>(
        {p_entity.template GetOrDefault<TMark>().ChangedComponents | p_components});
}

}
