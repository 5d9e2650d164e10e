// Experience and levels. Both last for one match.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "data/meta/Cards.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Leveling {

enum class EExperienceReason : int32_t { None = 0, Loot = 1, Robot = 2, Player = 3, Turret = 4 };
VALUES(EExperienceReason, None, Loot, Robot, Player, Turret)

struct PlayerExperience {
    int32_t Level = 0;
    int32_t Points = 0;           ///< towards the next level
    int32_t NextLevelPoints = 0;  ///< the points that the next level needs
};
FIELDS(PlayerExperience, Level, Points, NextLevelPoints)
COMPONENT(PlayerExperience, .Game = {.Number = 375, .Changed = 629, .Removed = 630}, .Key = 131, .InBackup = true)

/// The experience that players get for knocking this entity out, or for picking it up.
struct XpGiver {
    int32_t MainXP = 0;
    int32_t AssistXP = 0;
    float AssistDistance = 30;

    static XpGiver Cleared() { return {0, 0, 0}; }
};
FIELDS(XpGiver, MainXP, AssistXP, AssistDistance)
COMPONENT(XpGiver, .Game = {376}, .Key = 133, .InBackup = true)

/// The experience for the present knock-out has been given.
struct KnockedOutXpGiven {};
FIELDS(KnockedOutXpGiven)
COMPONENT(KnockedOutXpGiven, .Game = {373}, .Key = 129, .InBackup = true)

/// The player has a card to choose.
struct LevelUp {
    std::vector<Cards::CardInstance> CardsDrawn;
};
FIELDS(LevelUp, CardsDrawn)
COMPONENT(LevelUp, .Game = {.Number = 374, .Changed = 611, .Removed = 612}, .Key = 130, .InBackup = true)

/// Gives a player experience. It is never sent.
struct AddPlayerExperience {
    int32_t Points = 0;
    EExperienceReason Reason = EExperienceReason::None;
};
FIELDS(AddPlayerExperience, Points, Reason)
COMPONENT(AddPlayerExperience, .Commands = {112})

/// Tells the player's client about new experience.
struct PlayerExperiencePointsAdded {
    int32_t Points = 0;
    EExperienceReason Reason = EExperienceReason::None;
};
FIELDS(PlayerExperiencePointsAdded, Points, Reason)
COMPONENT(PlayerExperiencePointsAdded, .Commands = {113}, .Key = 132)
INPUT(PlayerExperiencePointsAdded, .From = Server)

struct ExperienceReasonConfig {
    EExperienceReason Reason = EExperienceReason::None;
    LocalizedString LocalizedText;
};
FIELDS(ExperienceReasonConfig, Reason, LocalizedText)

struct LevelingConfigComponent {
    int32_t NumberOfCardsToDraw = 0;  ///< offered at a level-up
    std::vector<ExperienceReasonConfig> PointsAddedReasons;
    Times::Duration PointsAddedUIDuration;
};
FIELDS(LevelingConfigComponent, NumberOfCardsToDraw, PointsAddedReasons, PointsAddedUIDuration)
COMPONENT(LevelingConfigComponent, .Config = {30}, .IsUnique = true)

}
