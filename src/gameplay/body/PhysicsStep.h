#pragma once
#include "core/systems/Contexts.h"

namespace Drovix::Physics {

/// The realm is there, and so is every tile that is asked for: nothing falls through ground that is still loading.
bool IsWorldLoaded(Contexts& p_role);

}
