// How roles learn their client ids: a server numbers its peers and lends ranges to its relays.
#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::Networking {

/// Under this id clients and relays know their server.
inline constexpr uint16_t SERVER_ID = 65534;
/// The source of a role's own inputs, and so the id of the player that a client simulates itself.
inline constexpr uint16_t FAKE_LOCAL_ID = 65535;

struct MyClientId {
    uint32_t Value = 0;  ///< 0 until the server has told it
};
FIELDS(MyClientId, Value)

struct MyClientIdReceived {};
FIELDS(MyClientIdReceived)

/// A relay asks for that many ids.
struct RelayClientIdRange {
    uint16_t Count = 0;
};
FIELDS(RelayClientIdRange, Count)

/// The range lent to a relay, both ends included; zeros when none is free.
struct RelayClientIdAllocate {
    uint16_t Start = 0;
    uint16_t Last = 0;
};
FIELDS(RelayClientIdAllocate, Start, Last)

}

namespace Drovix::Networking::Inputs {

/// A server tells a relay its id.
struct MyClientIdInput {
    uint32_t Value = 0;
};
FIELDS(MyClientIdInput, Value)

}
