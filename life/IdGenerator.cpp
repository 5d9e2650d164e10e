/*
 * Schedules six id generators; game ids have one for each side.
 */
#include "life/IdGenerator.h"

#include "core/Scheduled.h"

SCHEDULED(ServerGameIdGenerator)
SCHEDULED(ClientGameIdGenerator)
SCHEDULED(UIIdGenerator)
SCHEDULED(DBIOIdGenerator)
SCHEDULED(NetworkIdGenerator)
SCHEDULED(CardsIdGenerator)
