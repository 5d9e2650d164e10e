#pragma once
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "data/world/Episodes.h"
#include "ecs/Matcher.h"

namespace Drovix::Combat::Weapon {

/// The players who may hold a weapon: those who stand in a match that still runs.
inline constexpr auto FIGHTERS =
    AllOf<Players::Player, Episodes::InExploration, Damages::Alive>()
        .NoneOf<Damages::KnockedOut, Episodes::EpisodeGameOver, Episodes::EpisodeResults>();

}
