// The waiting line and the sessions that the backend makes of it.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Episodes::Matchmaking {

struct MatchmakingConfigComponent {
    uint8_t MaxPlayersPerFaction = 0;
    Times::Duration OngoingSessionCheckFrequency;
    Times::Duration OngoingSessionMaxAge;  ///< an older session gets no further teams
};
FIELDS(MatchmakingConfigComponent, MaxPlayersPerFaction, OngoingSessionCheckFrequency, OngoingSessionMaxAge)

}

/// What ends in "Input" comes from a client; the command without it is the server's own.
namespace Drovix::Episodes::Matchmaking::Inputs {

struct LeaveSession {
    Text UserId;
};
FIELDS(LeaveSession, UserId)

struct LeaveSessionInput {};
FIELDS(LeaveSessionInput)

struct FlushWaitingLine {};
FIELDS(FlushWaitingLine)

struct FlushWaitingLineInput {};
FIELDS(FlushWaitingLineInput)

}
