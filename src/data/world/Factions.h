#pragma once
#include <cstdint>
#include <vector>

#include "core/math/ColorPalette.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Factions {

struct Faction {
    Text Name;
    LocalizedString DisplayName;
    LocalizedString Description;
    SpriteReference Icon;
    SpriteReference Logo;
    Drovix::Color Color;
    bool Hidden = false;  ///< players cannot choose it
};
FIELDS(Faction, Name, DisplayName, Description, Icon, Logo, Color, Hidden)

/// Every configured faction has its entity.
struct FactionSpawned {};
FIELDS(FactionSpawned)

/// The faction's entity on this server.
struct FactionRef {
    uint32_t FactionId = 0;
};
FIELDS(FactionRef, FactionId)

/// The same faction as every server knows it.
struct FactionNameRef {
    Text FactionName;
};
FIELDS(FactionNameRef, FactionName)

/// The player's record names no faction that exists here.
struct NoFaction {};
FIELDS(NoFaction)

struct FactionsConfigComponent {
    std::vector<AssetReference> Clubs;  ///< one entity template per faction
    Color NeutralColor;
    ColorPalette NeutralGradient;
    Color AlliesColor;
    ColorPalette AlliesGradient;
    Color EnemiesColor;
    ColorPalette EnemiesGradient;
    Color SameTeamColor;
    ColorPalette SameTeamGradient;
    Color AdminClubColor;
};
FIELDS(FactionsConfigComponent, Clubs, NeutralColor, NeutralGradient, AlliesColor, AlliesGradient, EnemiesColor,
       EnemiesGradient, SameTeamColor, SameTeamGradient, AdminClubColor)

IN_BACKUP(Faction, FactionSpawned, FactionRef, FactionNameRef, NoFaction)
IN_SHARED_STATE(FactionNameRef)

}

namespace Drovix::Factions::Inputs {

struct ChangeFaction {
    uint32_t FactionId = 0;
};
FIELDS(ChangeFaction, FactionId)

}
