#pragma once
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "data/realm/Realms.h"
#include "data/world/Episodes.h"
#include "ecs/Matcher.h"

namespace Drovix::Combat::Weapon {

/// The players who may hold a weapon: those who stand in a match that still runs. While its opening plays, friends and
/// enemies wait at the same point, outside of the realm. There, one grenade would hit them all.
inline constexpr auto FIGHTERS =
    AllOf<Players::Player, Episodes::InExploration, Realms::InRealm, Damages::Alive>()
        .NoneOf<Damages::KnockedOut, Episodes::EpisodeGameOver, Episodes::EpisodeResults>();

}
