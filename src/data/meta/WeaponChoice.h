#pragma once
#include <vector>

#include "data/meta/Cards.h"

namespace Drovix::Cards {

/// Stands on a player who has taken a weapon at a station during this match.
struct WeaponChoice {
    std::vector<EquippedCard> CardsBefore;  ///< they don't give their own weapon any more
};
FIELDS(WeaponChoice, CardsBefore)
COMPONENT(WeaponChoice, .Game = {722}, .InBackup = true)

}
