// A client follows the server's clock and runs ahead of it, so that its inputs arrive in time.
#pragma once
#include <cstdint>
#include <vector>

#include "core/components/NetworkComponents.h"
#include "engine/Fields.h"

namespace Drovix::Networking {

struct NetworkInfo {
    int32_t ServerTickDiff = 0;    ///< mean error of the last estimates, in ticks
    int32_t ClientServerDiff = 0;  ///< the estimated server tick minus this client's tick
};
FIELDS(NetworkInfo, ServerTickDiff, ClientServerDiff)

/// The last snapshot showed the local player elsewhere than predicted.
struct PredictionFailed {};
FIELDS(PredictionFailed)

IN_BACKUP(PredictionFailed)

}

namespace Drovix::Networking::Time {

struct PingRequest {
    float SenderLocalTime = 0;  ///< seconds since the client's start-up
};
FIELDS(PingRequest, SenderLocalTime)

struct PingResponse {
    float RequestSenderLocalTime = 0;
    uint32_t ResponseSenderTick = 0;
};
FIELDS(PingResponse, RequestSenderLocalTime, ResponseSenderTick)

struct LastPingResponse {
    float RequestSenderLocalTime = 0;
    uint32_t ResponseSenderTick = 0;
    float ResponseReceiverLocalTime = 0;
};
FIELDS(LastPingResponse, RequestSenderLocalTime, ResponseSenderTick, ResponseReceiverLocalTime)

/// Round-trip time.
struct Rtt {
    float Value = 0;  ///< seconds
};
FIELDS(Rtt, Value)

struct RttBuffer {
    std::vector<float> Values;
    int32_t CurrentIndex = 0;  ///< where the next one goes
};
FIELDS(RttBuffer, Values, CurrentIndex)

/// The same as told to the server, which needs it to see what the client saw.
struct ClientPrediction {
    uint8_t Value = 0;
};
FIELDS(ClientPrediction, Value)

}
