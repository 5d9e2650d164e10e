#pragma once
#include "data/net/Fleet.h"
#include "ecs/Fwd.h"

namespace Drovix {
class Contexts;
}

namespace Drovix::Networking::Infra {

/// Ends its object, and with it the pings.
void ReleaseSdk(const FleetSdk& p_sdk, Contexts&, Entity&);

}
