/*
 * Registers the six id generators, one for each range, with the scheduler.
 */
#include "core/life/IdGenerator.h"

#include "core/systems/Scheduled.h"

SCHEDULED(ServerGameIdGenerator)
SCHEDULED(ClientGameIdGenerator)
SCHEDULED(UIIdGenerator)
SCHEDULED(DBIOIdGenerator)
SCHEDULED(NetworkIdGenerator)
SCHEDULED(CardsIdGenerator)
