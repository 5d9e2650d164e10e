#pragma once
#include <cstdint>
#include <vector>

#include "core/math/ColorPalette.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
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
COMPONENT(Faction, .Game = {347}, .Key = 114, .InBackup = true)

/// Every configured faction has its entity.
struct FactionSpawned {};
FIELDS(FactionSpawned)
COMPONENT(FactionSpawned, .Game = {350}, .IsUnique = true, .InBackup = true)

/// The faction's entity on this server.
struct FactionRef {
    uint32_t FactionId = 0;
};
FIELDS(FactionRef, FactionId)
COMPONENT(FactionRef, .Game = {.Number = 349, .Changed = 86, .Removed = 87}, .Key = 115, .InBackup = true)

/// The name of the player's faction, by which all servers know it.
struct FactionNameRef {
    Text FactionName;
};
FIELDS(FactionNameRef, FactionName)
COMPONENT(FactionNameRef, .Game = {348}, .World = {8}, .InBackup = true, .IsShared = true)

/// The player's record names no faction, or none that exists here.
struct NoFaction {};
FIELDS(NoFaction)
COMPONENT(NoFaction, .Game = {351}, .Key = 116, .InBackup = true)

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
COMPONENT(FactionsConfigComponent, .Config = {28}, .IsUnique = true)

}

namespace Drovix::Factions::Inputs {

struct ChangeFaction {
    uint32_t FactionId = 0;
};
FIELDS(ChangeFaction, FactionId)
COMPONENT(ChangeFaction, .Commands = {101}, .Key = 298)
INPUT(ChangeFaction, .From = Player, .PerTick = 1, .Bytes = 16, .PauseTicks = 15, .MustArrive = true)

}

namespace Drovix::Indices {

struct Faction : One<&Factions::Faction::Name, In::Game> {};

}
