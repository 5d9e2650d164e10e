// The interface entities of combat and held items. Clients only.
#pragma once
#include "data/combat/Damage.h"
#include "engine/Fields.h"

namespace Drovix::Combat::UI {

/// The controls of the weapon in hand.
struct WeaponOverlay {};
FIELDS(WeaponOverlay)

}

namespace Drovix::Combat::Weapon {

/// On the weapon overlay: the local player's weapon attacks in this tick.
struct WeaponAttacked {};
FIELDS(WeaponAttacked)

}

namespace Drovix::Combat::Damages::UI {

/// On the weapon overlay: where the local player's hits of this tick went, all together.
struct DamageDealt {
    EHitPartMask HitParts = EHitPartMask::None;
};
FIELDS(DamageDealt, HitParts)

/// A floating damage number.
struct DamageTooltip {
    EHitPartMask HitParts = EHitPartMask::None;
};
FIELDS(DamageTooltip, HitParts)

/// For one tick: the local player knocked somebody out.
struct PlayKOFeedback {};
FIELDS(PlayKOFeedback)

struct KnockedOutOverlay {};
FIELDS(KnockedOutOverlay)

struct KOFeedbackOverlay {};
FIELDS(KOFeedbackOverlay)

}

namespace Drovix::Holdables::UI {

/// The controls of the item in hand.
struct HoldableOverlay {};
FIELDS(HoldableOverlay)

/// On menus and overlays that hide those controls while they are visible.
struct HideHoldableOverlay {};
FIELDS(HideHoldableOverlay)

struct PolaroidMenu {};
FIELDS(PolaroidMenu)

}

namespace Drovix::Holdables::UI::Inputs {

struct OpenPolaroidMenu {};
FIELDS(OpenPolaroidMenu)

}
