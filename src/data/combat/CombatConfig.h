// The designers' settings for all of combat, and for the targets that bots look for.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Combat {

struct CombatConfigComponent {
    LocalizedString PveKoNotification;
    LocalizedString PvpKoNotification;
    LocalizedString RevivedNotification;
};
FIELDS(CombatConfigComponent, PveKoNotification, PvpKoNotification, RevivedNotification)
COMPONENT(CombatConfigComponent, .Config = {18}, .IsUnique = true)

enum class ETargetSearchPriority : uint8_t { Players = 0, Robots = 1, Any = 2, ArenaElements = 3 };
VALUES(ETargetSearchPriority, Players, Robots, Any, ArenaElements)

}
