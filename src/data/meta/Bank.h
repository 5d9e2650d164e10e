// The money of the players. The backend keeps it; the game shows it.
#pragma once
#include <cstdint>

#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Bank {

/// A user's money. Its entity stays after the player's entity has gone.
struct UserWallet {
    Text UserID;
    uint64_t Money = 0;
};
FIELDS(UserWallet, UserID, Money)
COMPONENT(UserWallet, .Game = {.Number = 187, .Changed = 671}, .Key = 14, .InBackup = true)

}

namespace Drovix::Bank::Inputs {

struct AddMoney {
    int32_t Value = 0;  ///< negative: takes money away
};
FIELDS(AddMoney, Value)
COMPONENT(AddMoney, .Commands = {27}, .Key = 215)
INPUT(AddMoney, .From = Privileged, .PerTick = 1, .Bytes = 16, .PauseTicks = 15, .MustArrive = true)

}

namespace Drovix::Indices {

struct UserWallet : One<&Bank::UserWallet::UserID, In::Game> {};

}
