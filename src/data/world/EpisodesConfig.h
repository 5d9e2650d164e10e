/*
 * Gathers the values that shape a match in one unique config component, EpisodesConfigComponent.
 * The other structs are its parts: they have FIELDS but no COMPONENT row, so they exist inside it
 * and not as components of their own.
 */
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "data/realm/GameDesign.h"
#include "data/ui/Hud.h"
#include "data/world/Episodes.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Episodes::Spawning {

/// One way to place the two factions; each match picks one.
struct SpawnPointSetup {
    // Belongs together with the list for faction B: a match takes both from the one setup it
    // picks.
    std::vector<GD::GameDesignComponentRef> SpawnPointsFactionA;
    std::vector<GD::GameDesignComponentRef> SpawnPointsFactionB;
};
FIELDS(SpawnPointSetup, SpawnPointsFactionA, SpawnPointsFactionB)

}

namespace Drovix::Episodes {

struct PhaseConfig {
    EPhase Phase = EPhase::None;
    Times::Duration Duration;
};
FIELDS(PhaseConfig, Phase, Duration)

struct EpisodeResultsConfig {
    int32_t PointsPerLevel = 0;
    int32_t PointsPerVictim = 0;
    int32_t PointsPerRevive = 0;
    int32_t PointsForVictory = 0;
    float VictoryMultiplier = 0;
};
FIELDS(EpisodeResultsConfig, PointsPerLevel, PointsPerVictim, PointsPerRevive, PointsForVictory, VictoryMultiplier)

struct EpisodesConfigComponent {
    std::vector<PhaseConfig> PhaseConfigs;
    Times::Duration UsualExploration;  ///< nearly all matches are decided by then
    // The type needs its full name: inside Drovix::Episodes a bare UI means Episodes::UI, which
    // Episodes.h declares.
    Drovix::UI::HudMaskModifier HQHudMaskModifier;
    EpisodeResultsConfig Results;
    std::vector<Spawning::SpawnPointSetup> SpawnPointsSetups;
    Times::Duration RespawnBaseDuration;
    float GameTimeRespawnDurationRatio = 0;
    float LevelRespawnDurationRatio = 0;
};
// Names every member in the order of the struct; keep the two in step.
FIELDS(EpisodesConfigComponent, PhaseConfigs, UsualExploration, HQHudMaskModifier, Results, SpawnPointsSetups,
       RespawnBaseDuration, GameTimeRespawnDurationRatio, LevelRespawnDurationRatio)
COMPONENT(EpisodesConfigComponent, .Config = {26}, .IsUnique = true)

}
