// The waiting line and the sessions that the backend makes of it.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Episodes::Matchmaking {

struct MatchmakingConfigComponent {
    uint8_t MaxPlayersPerFaction = 0;
    Times::Duration OngoingSessionCheckFrequency;
    Times::Duration OngoingSessionMaxAge;  ///< an older session gets no further teams
};
FIELDS(MatchmakingConfigComponent, MaxPlayersPerFaction, OngoingSessionCheckFrequency, OngoingSessionMaxAge)
COMPONENT(MatchmakingConfigComponent, .Config = {27}, .IsUnique = true)

}

/// A command whose name ends in "Input" comes from a client. The one without that ending is made by the server.
namespace Drovix::Episodes::Matchmaking::Inputs {

struct LeaveSession {
    Text UserId;
};
FIELDS(LeaveSession, UserId)
COMPONENT(LeaveSession, .Commands = {96})

struct LeaveSessionInput {};
FIELDS(LeaveSessionInput)
COMPONENT(LeaveSessionInput, .Commands = {97}, .Key = 359)
INPUT(LeaveSessionInput, .From = Privileged, .PerTick = 1, .Bytes = 16, .PauseTicks = 15, .MustArrive = true)

struct FlushWaitingLine {};
FIELDS(FlushWaitingLine)
COMPONENT(FlushWaitingLine, .Commands = {94})

struct FlushWaitingLineInput {};
FIELDS(FlushWaitingLineInput)
COMPONENT(FlushWaitingLineInput, .Commands = {95}, .Key = 358)
INPUT(FlushWaitingLineInput, .From = Privileged, .PerTick = 1, .Bytes = 16, .PauseTicks = 15, .MustArrive = true)

}
