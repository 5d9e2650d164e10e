// Several servers can run one world. These components are the state that they share, and the marks by which each server
// notes its own changes.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "core/base/Guid.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Set.h"
#include "engine/Text.h"

namespace Drovix::Worlds {

/// The world that this process serves or plays in.
struct WorldInfos {
    Text World;
    Text WorldInstance;
};
FIELDS(WorldInfos, World, WorldInstance)
COMPONENT(WorldInfos, .DB = {22}, .IsUnique = true)

/// This server leads the world's clock.
struct WorldLeader {};
FIELDS(WorldLeader)
COMPONENT(WorldLeader, .DB = {23}, .IsUnique = true)

/// Names an entity of the world. Its World entity and the Game entity that mirrors it have the same id, on all servers.
struct WorldId {
    Guid Value;
};
FIELDS(WorldId, Value)
COMPONENT(WorldId, .Game = {564}, .World = {30}, .InBackup = true)

/// The leader's tick at a second of real time. The other servers correct their clocks by it.
struct WorldClock {
    int64_t Timestamp = 0;  ///< Unix seconds
    uint32_t Tick = 0;
};
FIELDS(WorldClock, Timestamp, Tick)
COMPONENT(WorldClock, .World = {29}, .IsUnique = true, .IsShared = true)

/// Flags by which a server chooses the entities of which it hears. All means no filter.
enum class EWorldEntityCategory : int32_t { All = 0, Player = 2, Clock = 8, Other = 16 };
VALUES(EWorldEntityCategory, All, Player, Clock, Other)

struct Category {
    EWorldEntityCategory Value = EWorldEntityCategory::All;
};
FIELDS(Category, Value)
COMPONENT(Category, .World = {22})

struct DestroyedEntityData {
    Guid WorldId;
    EWorldEntityCategory Category = EWorldEntityCategory::Other;
    Text User = {};  ///< of a player, whose row in the backend's table goes too
    /// Only the ID counts, because an entity is destroyed only once.
    friend bool operator==(const DestroyedEntityData& p_left, const DestroyedEntityData& p_right) {
        return p_left.WorldId == p_right.WorldId;
    }
};
FIELDS(DestroyedEntityData, WorldId, Category, User)

/// World entities that were destroyed here, and of which the backend doesn't know yet. The backup has them, because the
/// backend may be away until this server is restarted.
struct DestroyedLocally {
    Set<DestroyedEntityData> DestroyedEntitiesData;
};
FIELDS(DestroyedLocally, DestroyedEntitiesData)
COMPONENT(DestroyedLocally, .Game = {718}, .IsUnique = true, .InBackup = true)

/// Stands on both entities of a player, and counts how often the servers of the world have changed the player. It tells
/// a restarted server whether its backup or the shared state is newer.
struct WorldRevision {
    uint32_t Number = 0;
};
FIELDS(WorldRevision, Number)
COMPONENT(WorldRevision, .Game = {716}, .World = {35}, .InBackup = true, .IsShared = true)

/// Stands on the Game entity of a player whom the shared state has. If it no longer has the player when this server is
/// restarted, the player has left the world after the backup.
struct InSharedState {};
FIELDS(InSharedState)
COMPONENT(InSharedState, .Game = {717}, .InBackup = true)

/// The components that have changed here since the entity's last upload. Bit n stands for component n of the World
/// context.
struct ModifiedLocally {
    uint64_t ChangedComponents = 0;
};
FIELDS(ModifiedLocally, ChangedComponents)
COMPONENT(ModifiedLocally, .World = {26})

/// Stands on a Game entity whose changes have not reached its World entity. Bit n stands for component n of the World
/// context.
struct WorldComponentsModified {
    uint64_t ChangedComponents = 0;
};
FIELDS(WorldComponentsModified, ChangedComponents)
COMPONENT(WorldComponentsModified, .Game = {563}, .InBackup = true)

/// Stands on the Game entity of a player, and has the components that have changed here since the player came to this
/// server. Bit n stands for component n of the World context.
struct ChangedSinceArrival {
    uint64_t ChangedComponents = 0;
};
FIELDS(ChangedSinceArrival, ChangedComponents)
COMPONENT(ChangedSinceArrival, .Game = {715})

/// The entity's state in the backend.
struct SerializedWorldEntity {
    std::string Data;  ///< JSON of its shared components
};
FIELDS(SerializedWorldEntity, Data)
COMPONENT(SerializedWorldEntity, .World = {27})

/// The states of the entity that this server has sent, oldest first, from the last one that came back to it. They come
/// back late when the backend is slow, and must not be taken for another server's changes.
struct SentStates {
    std::vector<std::string> Data;
};
FIELDS(SentStates, Data)
COMPONENT(SentStates, .World = {36})

/// New data came from the backend and is not in the entity's components yet.
struct ModifiedBySharedState {};
FIELDS(ModifiedBySharedState)
COMPONENT(ModifiedBySharedState, .World = {25})

/// Present for one tick of each interval: changes go out and come in.
struct SharedStateSyncRequired {};
FIELDS(SharedStateSyncRequired)
COMPONENT(SharedStateSyncRequired, .World = {28}, .IsUnique = true)

struct LastSharedStateSync {
    double Time = 0;  ///< seconds since the process started
};
FIELDS(LastSharedStateSync, Time)
COMPONENT(LastSharedStateSync, .World = {24}, .IsUnique = true)

struct ExcludeFromWorld {};
FIELDS(ExcludeFromWorld)
COMPONENT(ExcludeFromWorld, .Game = {562}, .InBackup = true)

}

namespace Drovix::Indices {

struct WorldId : One<&Worlds::WorldId::Value, In::Game, In::World> {};

}
