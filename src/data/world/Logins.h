// Messages of a server to a client that has not logged in yet.
#pragma once
#include <cstdint>

#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Users {

/// Comes with each LoginRequest, and is another one for each connection. The client signs it (engine/LoginProof.h).
struct LoginQuestion {
    uint64_t Value = 0;
    Text ServerKey;     ///< with it the client seals its inputs (engine/LoginProof.h)
    uint64_t Wire = 0;  ///< the server's WIRE_NUMBER
};
FIELDS(LoginQuestion, Value, ServerKey, Wire)
COMPONENT(LoginQuestion, .Commands = {184}, .Key = 390)
INPUT(LoginQuestion, .From = Server)

/// The account already plays through another connection. The client gets in as soon as that one has ended.
struct PlaysElsewhere {};
FIELDS(PlaysElsewhere)
COMPONENT(PlaysElsewhere, .Commands = {183}, .Key = 388)
INPUT(PlaysElsewhere, .From = Server)

}
