#pragma once
#include <optional>

#include "core/systems/Contexts.h"

namespace Drovix::Bank {

/// The money of the user who is signed in here; none until the wallet has arrived.
std::optional<int64_t> LocalMoney(Contexts& p_client);

}
