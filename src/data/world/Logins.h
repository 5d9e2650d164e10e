// What a server answers to the login of a client that it can't let in yet.
#pragma once
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Users {

/// The account already plays through another connection. The client gets in as soon as that one has ended.
struct PlaysElsewhere {};
FIELDS(PlaysElsewhere)
COMPONENT(PlaysElsewhere, .Commands = {183}, .Key = 388)
INPUT(PlaysElsewhere, .From = Server)

}
