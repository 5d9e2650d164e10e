// The interface entities of combat and held items. Clients only.
#pragma once
#include "data/combat/Damage.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Combat::UI {

/// The controls of the weapon in hand.
struct WeaponOverlay {};
FIELDS(WeaponOverlay)
COMPONENT(WeaponOverlay, .UI = {58}, .IsUnique = true)

}

namespace Drovix::Combat::Weapon {

/// Stands on the weapon overlay when the local player's weapon attacks in this tick.
struct WeaponAttacked {};
FIELDS(WeaponAttacked)
COMPONENT(WeaponAttacked, .UI = {.Number = 59, .Changed = 278})

}

namespace Drovix::Combat::Damages::UI {

/// Stands on the weapon overlay. It has all parts that the local player's hits of this tick have met, and `Critical`
/// when the server has just confirmed a critical hit.
struct DamageDealt {
    EHitPartMask HitParts = EHitPartMask::None;
};
FIELDS(DamageDealt, HitParts)
COMPONENT(DamageDealt, .UI = {.Number = 53, .Changed = 28})

/// A floating damage number.
struct DamageTooltip {
    EHitPartMask HitParts = EHitPartMask::None;
};
FIELDS(DamageTooltip, HitParts)
COMPONENT(DamageTooltip, .UI = {.Number = 54, .Changed = 29})

/// Says for one tick that the local player has knocked somebody out.
struct PlayKOFeedback {};
FIELDS(PlayKOFeedback)
COMPONENT(PlayKOFeedback, .UI = {.Number = 57, .Changed = 255})

struct KnockedOutOverlay {};
FIELDS(KnockedOutOverlay)
COMPONENT(KnockedOutOverlay, .UI = {55}, .IsUnique = true)

struct KOFeedbackOverlay {};
FIELDS(KOFeedbackOverlay)
COMPONENT(KOFeedbackOverlay, .UI = {56}, .IsUnique = true)

}

namespace Drovix::Holdables::UI {

/// The controls of the item in hand.
struct HoldableOverlay {};
FIELDS(HoldableOverlay)
COMPONENT(HoldableOverlay, .UI = {71}, .IsUnique = true)

/// Stands on menus and overlays that hide those controls while they are visible.
struct HideHoldableOverlay {};
FIELDS(HideHoldableOverlay)
COMPONENT(HideHoldableOverlay, .UI = {70})

struct PolaroidMenu {};
FIELDS(PolaroidMenu)
COMPONENT(PolaroidMenu, .UI = {72}, .IsUnique = true)

}

namespace Drovix::Holdables::UI::Inputs {

struct OpenPolaroidMenu {};
FIELDS(OpenPolaroidMenu)
COMPONENT(OpenPolaroidMenu, .Commands = {107})

}
