// The money of the players. The backend keeps it; the game shows it.
#pragma once
#include <cstdint>

#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Bank {

/// On an entity of its own that outlives the player's.
struct UserWallet {
    Text UserID;
    uint64_t Money = 0;
};
FIELDS(UserWallet, UserID, Money)

IN_BACKUP(UserWallet)

}

namespace Drovix::Bank::Inputs {

struct AddMoney {
    int32_t Value = 0;  ///< negative: takes money away
};
FIELDS(AddMoney, Value)

}
