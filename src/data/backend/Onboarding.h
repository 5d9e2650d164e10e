// What a new player has chosen so far.
#pragma once
#include <cstdint>

#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Onboarding {

struct OnboardingFactionSelected {
    Text FactionName;
};
FIELDS(OnboardingFactionSelected, FactionName)

struct OnboardingChangeFactionRequestSent {
    uint32_t FactionId = 0;
    uint32_t Tick = 0;
};
FIELDS(OnboardingChangeFactionRequestSent, FactionId, Tick)

IN_BACKUP(OnboardingFactionSelected, OnboardingChangeFactionRequestSent)

}
