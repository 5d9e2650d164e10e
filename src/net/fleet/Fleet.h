#pragma once
#include "data/net/Fleet.h"
#include "ecs/Fwd.h"

namespace Drovix {
class Contexts;
}

namespace Drovix::Networking::Infra {

/// Destroys the SDK's object, which ends its pings.
void ReleaseSdk(const FleetSdk& p_sdk, Contexts&, Entity&);

}
