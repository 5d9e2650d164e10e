// Whom an NPC sees and how much it wants to fight each target. Servers only.
#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::AI::Aggro {

/// An entity of its own for each NPC and target. Systems change it through alterations only.
struct AggroScore {
    uint32_t EntityRef = 0;
    uint32_t TargetRef = 0;
    float Score = 0;
};
FIELDS(AggroScore, EntityRef, TargetRef, Score)

// For one tick, each on an entity of its own. EntityRef is the NPC.

struct AggroScoreAlteratorComponent {
    uint32_t EntityRef = 0;
    uint32_t TargetRef = 0;
    float Alteration = 0;
    bool CreateOnly = false;  ///< leaves a score alone that is there already
};
FIELDS(AggroScoreAlteratorComponent, EntityRef, TargetRef, Alteration, CreateOnly)

/// Tells the allies around the NPC about the target.
struct AlertNearby {
    uint32_t EntityRef = 0;
    uint32_t TargetRef = 0;
    float Range = 0;
};
FIELDS(AlertNearby, EntityRef, TargetRef, Range)

/// The NPC sees the target.
struct VisibleBy {
    uint32_t EntityRef = 0;
    uint32_t TargetRef = 0;
};
FIELDS(VisibleBy, EntityRef, TargetRef)

struct TargetUnset {
    uint32_t EntityRef = 0;
};
FIELDS(TargetUnset, EntityRef)

struct SwitchTargetComponent {
    uint32_t EntityRef = 0;
    uint32_t NewTargetRef = 0;
};
FIELDS(SwitchTargetComponent, EntityRef, NewTargetRef)

// On the NPC.

struct AITarget {
    uint32_t EntityRef = 0;
};
FIELDS(AITarget, EntityRef)

struct Vision {
    float Range = 0;
    float Angle = 0;        ///< degrees to either side
    float CloseRadius = 0;  ///< nearer than that, it sees in all directions
};
FIELDS(Vision, Range, Angle, CloseRadius)

IN_BACKUP(AggroScore, AggroScoreAlteratorComponent, AlertNearby, VisibleBy, TargetUnset, SwitchTargetComponent)
IN_BACKUP(AITarget, Vision)

}

namespace Drovix::AI {

/// Scores are added as they are: a decrease is a negative number.
struct AggroConfigComponent {
    int32_t MaxNumberOfAttackers = 0;  ///< of one target
    float OutOfRangeDistance = 0;      ///< from an NPC's spawn position, on the ground
    float AlertScore = 0;
    float AlertRange = 0;
    float VisionScore = 0;
    float AttackIncreaseScore = 0;  ///< for the attacker, at each hit
    float AttackDecreaseScore = 0;  ///< for everybody else
    float TargetSwitchIncreaseScore = 0;
    float TargetSwitchDecreaseScore = 0;
};
FIELDS(AggroConfigComponent, MaxNumberOfAttackers, OutOfRangeDistance, AlertScore, AlertRange, VisionScore,
       AttackIncreaseScore, AttackDecreaseScore, TargetSwitchIncreaseScore, TargetSwitchDecreaseScore)

}
