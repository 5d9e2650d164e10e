#pragma once
#include <optional>

#include "core/systems/Contexts.h"

namespace Drovix::Bank {

/// Of the user who is signed in here; none until the wallet has come.
std::optional<int64_t> LocalMoney(Contexts& p_client);

}
