/*
 * Puts the destruction templates into the schedule for the entity types listed.
 */
#include "core/life/Destruction.h"

#include "core/systems/Scheduled.h"

SCHEDULED_FOR(DestroySystem, GameEntity, UIEntity, CommandsEntity, NetworkEntity, AnalyticsEntity, DBIOEntity, DBEntity)
SCHEDULED_FOR(CascadeDestroySystem, GameEntity, UIEntity)
