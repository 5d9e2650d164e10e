// The choices of a new player so far.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Onboarding {

struct OnboardingFactionSelected {
    // A name, as in SetFactionRequest and User::Faction, whereas the request below holds a number.
    Text FactionName;
};
FIELDS(OnboardingFactionSelected, FactionName)
COMPONENT(OnboardingFactionSelected, .Game = {411}, .InBackup = true)

struct OnboardingChangeFactionRequestSent {
    // The default is 0, so a 0 alone does not tell whether an id was set.
    uint32_t FactionId = 0;
    uint32_t Tick = 0;
};
FIELDS(OnboardingChangeFactionRequestSent, FactionId, Tick)
COMPONENT(OnboardingChangeFactionRequestSent, .Game = {410}, .InBackup = true)

}
