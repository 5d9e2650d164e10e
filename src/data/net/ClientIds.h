// How roles learn their client ids: a server numbers its peers and lends ranges to its relays.
#pragma once
#include <cstdint>

#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Networking {

/// The id of the server, for its clients and relays.
inline constexpr uint16_t SERVER_ID = 65534;
/// The source of a role's own inputs, and so the id of the player that a client simulates itself.
inline constexpr uint16_t FAKE_LOCAL_ID = 65535;

struct MyClientId {
    uint32_t Value = 0;  ///< 0 until the server has told it
};
FIELDS(MyClientId, Value)
COMPONENT(MyClientId, .Network = {32}, .IsUnique = true)

struct MyClientIdReceived {};
FIELDS(MyClientIdReceived)
COMPONENT(MyClientIdReceived, .Commands = {127}, .Network = {33}, .Key = 20)
INPUT(MyClientIdReceived, .From = Relay, .AtReception = true)

/// A relay asks for that many ids.
struct RelayClientIdRange {
    uint16_t Count = 0;
    uint64_t Wire = 0;  ///< the relay's WIRE_NUMBER
};
FIELDS(RelayClientIdRange, Count, Wire)
COMPONENT(RelayClientIdRange, .Commands = {129}, .Key = 155)
INPUT(RelayClientIdRange, .From = Relay, .AtReception = true)

/// The range lent to a relay, both ends included; zeros when none is free.
struct RelayClientIdAllocate {
    uint16_t Start = 0;
    uint16_t Last = 0;
};
FIELDS(RelayClientIdAllocate, Start, Last)
COMPONENT(RelayClientIdAllocate, .Commands = {128}, .Network = {42}, .Key = 154, .IsUnique = true)
INPUT(RelayClientIdAllocate, .From = Server, .AtReception = true)

}

namespace Drovix::Networking::Inputs {

/// A server tells a relay its id.
struct MyClientIdInput {
    uint32_t Value = 0;
};
FIELDS(MyClientIdInput, Value)
COMPONENT(MyClientIdInput, .Commands = {126}, .Key = 307)
INPUT(MyClientIdInput, .From = Server)

}
