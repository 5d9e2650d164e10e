/*
 * Schedules a DestroySystem for seven kinds of entities, and a CascadeDestroySystem for two of
 * them: game and UI entities.
 */
#include "life/Destruction.h"

#include "core/Scheduled.h"

SCHEDULED(DestroySystem<GameEntity>)
SCHEDULED(DestroySystem<UIEntity>)
SCHEDULED(DestroySystem<CommandsEntity>)
SCHEDULED(DestroySystem<NetworkEntity>)
SCHEDULED(DestroySystem<AnalyticsEntity>)
SCHEDULED(DestroySystem<DBIOEntity>)
SCHEDULED(DestroySystem<DBEntity>)
SCHEDULED(CascadeDestroySystem<GameEntity>)
SCHEDULED(CascadeDestroySystem<UIEntity>)
