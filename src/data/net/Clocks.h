// A client follows the server's clock and runs ahead of it, so that its inputs arrive in time.
#pragma once
#include <cstdint>
#include <vector>

#include "core/components/NetworkComponents.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Networking {

struct NetworkInfo {
    int32_t ServerTickDiff = 0;    ///< mean error of the last estimates, in ticks
    int32_t ClientServerDiff = 0;  ///< the estimated server tick minus this client's tick
};
FIELDS(NetworkInfo, ServerTickDiff, ClientServerDiff)
COMPONENT(NetworkInfo, .Network = {36})

/// The last snapshot showed the local player elsewhere than predicted.
struct PredictionFailed {};
FIELDS(PredictionFailed)
COMPONENT(PredictionFailed, .Game = {394}, .IsUnique = true, .InBackup = true)

}

namespace Drovix::Networking::Time {

struct PingRequest {
    float SenderLocalTime = 0;  ///< seconds on a clock of the client
};
FIELDS(PingRequest, SenderLocalTime)
COMPONENT(PingRequest, .Commands = {133}, .Key = 319)
INPUT(PingRequest, .From = Stranger, .PerTick = 2, .Bytes = 16, .AtReception = true)

struct PingResponse {
    float RequestSenderLocalTime = 0;
    uint32_t ResponseSenderTick = 0;
};
FIELDS(PingResponse, RequestSenderLocalTime, ResponseSenderTick)
COMPONENT(PingResponse, .Commands = {134}, .Key = 320)
INPUT(PingResponse, .From = Server, .AtReception = true)

struct LastPingResponse {
    float RequestSenderLocalTime = 0;
    uint32_t ResponseSenderTick = 0;
    float ResponseReceiverLocalTime = 0;
};
FIELDS(LastPingResponse, RequestSenderLocalTime, ResponseSenderTick, ResponseReceiverLocalTime)
COMPONENT(LastPingResponse, .Network = {46})

/// Round-trip time.
struct Rtt {
    float Value = 0;  ///< seconds
};
FIELDS(Rtt, Value)
COMPONENT(Rtt, .Network = {47})

struct RttBuffer {
    std::vector<float> Values;
    int32_t CurrentIndex = 0;  ///< the place for the next value
};
FIELDS(RttBuffer, Values, CurrentIndex)
COMPONENT(RttBuffer, .Network = {48})

/// The client tells the server how far it runs ahead. For shots, the server measures that itself (ShownPast.h).
struct ClientPrediction {
    uint8_t Value = 0;
};
FIELDS(ClientPrediction, Value)
COMPONENT(ClientPrediction, .Commands = {132}, .Network = {45}, .Key = 318)
INPUT(ClientPrediction, .From = Stranger, .PerTick = 2, .Bytes = 16)

}
