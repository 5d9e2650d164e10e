// The entities that an NPC sees, and how much it wants to fight each of them. Servers only.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"

namespace Drovix::AI::Aggro {

/// How much an NPC wants to fight a target. Each pair has an entity of its own, and systems change the score only
/// through alterations.
struct AggroScore {
    uint32_t EntityRef = 0;
    uint32_t TargetRef = 0;
    float Score = 0;
};
FIELDS(AggroScore, EntityRef, TargetRef, Score)
COMPONENT(AggroScore, .Game = {102}, .InBackup = true)

// A change of a score. It lasts for one tick, on an entity of its own. EntityRef is the NPC.

struct AggroScoreAlteratorComponent {
    uint32_t EntityRef = 0;
    uint32_t TargetRef = 0;
    float Alteration = 0;
    bool CreateOnly = false;  ///< changes nothing if there is a score already
};
FIELDS(AggroScoreAlteratorComponent, EntityRef, TargetRef, Alteration, CreateOnly)
COMPONENT(AggroScoreAlteratorComponent, .Game = {103}, .InBackup = true)

/// Tells the allies around the NPC about the target.
struct AlertNearby {
    uint32_t EntityRef = 0;
    uint32_t TargetRef = 0;
    float Range = 0;
};
FIELDS(AlertNearby, EntityRef, TargetRef, Range)
COMPONENT(AlertNearby, .Game = {105}, .InBackup = true)

/// The NPC sees the target.
struct VisibleBy {
    uint32_t EntityRef = 0;
    uint32_t TargetRef = 0;
};
FIELDS(VisibleBy, EntityRef, TargetRef)
COMPONENT(VisibleBy, .Game = {108}, .InBackup = true)

struct TargetUnset {
    uint32_t EntityRef = 0;
};
FIELDS(TargetUnset, EntityRef)
COMPONENT(TargetUnset, .Game = {107}, .InBackup = true)

struct SwitchTargetComponent {
    uint32_t EntityRef = 0;
    uint32_t NewTargetRef = 0;
};
FIELDS(SwitchTargetComponent, EntityRef, NewTargetRef)
COMPONENT(SwitchTargetComponent, .Game = {106}, .InBackup = true)

/// Stands on an NPC and names the entity that it fights.
struct AITarget {
    uint32_t EntityRef = 0;
};
FIELDS(AITarget, EntityRef)
COMPONENT(AITarget, .Game = {104}, .InBackup = true)

struct Vision {
    float Range = 0;
    float Angle = 0;        ///< degrees to either side
    float CloseRadius = 0;  ///< nearer than that, it sees in all directions
};
FIELDS(Vision, Range, Angle, CloseRadius)
COMPONENT(Vision, .Game = {109}, .InBackup = true)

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
COMPONENT(AggroConfigComponent, .Config = {2}, .IsUnique = true)

}

namespace Drovix::Indices {

struct AggroScoreEntityRef : Many<&AI::Aggro::AggroScore::EntityRef, In::Game> {};
struct AggroScoreTargetRef : Many<&AI::Aggro::AggroScore::TargetRef, In::Game> {};

struct VisibleByKey {
    uint32_t RefId = 0, TargetId = 0;
    friend bool operator==(const VisibleByKey&, const VisibleByKey&) = default;
};
FIELDS(VisibleByKey, RefId, TargetId)

struct VisibleBy : OneByRule<VisibleByKey, In::Game> {};
struct VisibleByEntityRef : Many<&AI::Aggro::VisibleBy::EntityRef, In::Game> {};
struct VisibleByTargetRef : Many<&AI::Aggro::VisibleBy::TargetRef, In::Game> {};

}
