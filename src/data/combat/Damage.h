// The steps of a hit, from the attacker to the target's health, and the traces that it leaves on both.
#pragma once
#include <cstdint>

#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix::Combat::Damages {

enum class EHitPart : uint8_t { Head = 0, Body = 1, Legs = 2, Back = 3, Critical = 4, Front = 5 };
VALUES(EHitPart, Head, Body, Legs, Back, Critical, Front)

/// A hit has one bit of head, body and legs, one of back and front, and may be critical. The bit of an EHitPart is 1 <<
/// part.
enum class EHitPartMask : int32_t { None = 0, Head = 1, Body = 2, Legs = 4, Back = 8, Critical = 16, Front = 32 };
VALUES(EHitPartMask, None, Head, Body, Legs, Back, Critical, Front)

/// There is at most one Damage for each attacker, target and tick.
struct Damage {
    uint32_t AttackerId = 0;
    uint32_t TargetId = 0;
    uint32_t Tick = 0;
    float Value = 0;  ///< before the target's reductions
    EHitPartMask HitParts = EHitPartMask::None;
    Vector3 Position;
    Vector3 Direction;  ///< of the shot, or from attacker to target
};
FIELDS(Damage, AttackerId, TargetId, Tick, Value, HitParts, Position, Direction)
COMPONENT(Damage, .Commands = {48}, .Key = 227)
INPUT(Damage, .From = Server)

/// The key by which a command is found.
struct DamageKey {
    uint32_t AttackerId = 0;
    uint32_t TargetId = 0;
    uint32_t Tick = 0;
    friend bool operator==(const DamageKey&, const DamageKey&) = default;
};
FIELDS(DamageKey, AttackerId, TargetId, Tick)

/// The server tells clients how much health the target has lost.
struct DamageValidated {
    uint32_t AttackerId = 0;
    uint32_t TargetId = 0;
    float Value = 0;
    EHitPartMask HitParts = EHitPartMask::None;
    Vector3 Position;
    Vector3 Direction;
    bool KO = false;
};
FIELDS(DamageValidated, AttackerId, TargetId, Value, HitParts, Position, Direction, KO)
COMPONENT(DamageValidated, .Commands = {49}, .Key = 228)
INPUT(DamageValidated, .From = Server)

/// Stands on the target for one tick, on clients: a hit to show, which was predicted or told by the server.
struct DamageTaken {
    float Value = 0;
    EHitPartMask HitParts = EHitPartMask::None;
    Vector3 Position;
    Vector3 Direction;
    float DamageBlocked = 0;     ///< 1 for a blocked hit, else 0
    uint32_t InstigatorRef = 0;  ///< the attacker
};
FIELDS(DamageTaken, Value, HitParts, Position, Direction, DamageBlocked, InstigatorRef)
COMPONENT(DamageTaken, .Game = {.Number = 231, .Changed = 71}, .InBackup = true)

/// Stands on the target for one tick, on clients, and has the values of DamageValidated.
struct DamageRegistered {
    uint32_t AttackerId = 0;
    uint32_t TargetId = 0;
    float Value = 0;
    EHitPartMask HitParts = EHitPartMask::None;
    Vector3 Position;
    Vector3 Direction;
    bool KO = false;
};
FIELDS(DamageRegistered, AttackerId, TargetId, Value, HitParts, Position, Direction, KO)
COMPONENT(DamageRegistered, .Game = {.Number = 230, .Changed = 70}, .InBackup = true)

struct LastDamageReceived {
    uint32_t AttackerId = 0;
};
FIELDS(LastDamageReceived, AttackerId)
COMPONENT(LastDamageReceived, .Game = {.Number = 241, .Changed = 608}, .Key = 234, .InBackup = true)

/// Stands on an attacker and names the last target that it has knocked out.
struct LastTargetKnockedOut {
    uint32_t Tick = 0;
    uint32_t TargetId = 0;
};
FIELDS(LastTargetKnockedOut, Tick, TargetId)
COMPONENT(LastTargetKnockedOut, .Game = {.Number = 242, .Changed = 609}, .Key = 235, .InBackup = true)

/// Factors on the damage that an entity receives.
struct ReceivedDamageMultiplier {
    float BaseDamageReduction = 1;
    float HeadshotReductionMultiplier = 1;
    float BodyReductionMultiplier = 1;
    float LegshotReductionMultiplier = 1;
    float BackshotReductionMultiplier = 1;
    float FrontshotReductionMultiplier = 1;
    float CriticalReductionMultiplier = 1;

    static ReceivedDamageMultiplier Cleared() { return {0, 0, 0, 0, 0, 0, 0}; }
};
FIELDS(ReceivedDamageMultiplier, BaseDamageReduction, HeadshotReductionMultiplier, BodyReductionMultiplier,
       LegshotReductionMultiplier, BackshotReductionMultiplier, FrontshotReductionMultiplier,
       CriticalReductionMultiplier)
COMPONENT(ReceivedDamageMultiplier, .Game = {.Number = 243, .Changed = 639}, .Key = 236, .InBackup = true)

/// Stands on a weapon for one tick, and has the damage factor of a charged strike.
struct FilteredCurrentDamageModifier {
    float Value = 0;
};
FIELDS(FilteredCurrentDamageModifier, Value)
COMPONENT(FilteredCurrentDamageModifier, .Game = {232}, .InBackup = true)

}

namespace Drovix::Indices {

struct DamageAttackerId : Many<&Combat::Damages::Damage::AttackerId, In::Commands> {};
struct DamageTargetId : Many<&Combat::Damages::Damage::TargetId, In::Commands> {};

struct DamageKey {
    uint32_t AttackerId = 0, TargetId = 0, Tick = 0;
    friend bool operator==(const DamageKey&, const DamageKey&) = default;
};
FIELDS(DamageKey, AttackerId, TargetId, Tick)

struct Damage : OneByRule<DamageKey, In::Commands> {};
struct DamageTaken : Many<&Combat::Damages::DamageTaken::InstigatorRef, In::Game> {};

}
