// Factors on a player's speeds while something lasts.
#pragma once
#include "ecs/Component.h"
#include "engine/Fields.h"

namespace Drovix::Transforms {

struct SpeedModifierData {
    float Translation = 0;
    float Rotation = 0;
};
FIELDS(SpeedModifierData, Translation, Rotation)

struct CrouchSpeedModifier {
    SpeedModifierData Modifier;
};
FIELDS(CrouchSpeedModifier, Modifier)

/// While it revives somebody.
struct ReviveMoveSpeedModifier {
    SpeedModifierData Modifier;
};
FIELDS(ReviveMoveSpeedModifier, Modifier)

/// On a tool: slows its owner down while the tool is in focus.
struct HoldableInFocusSpeedModifier {
    SpeedModifierData Modifier;
};
FIELDS(HoldableInFocusSpeedModifier, Modifier)

struct HoldableInFocusSpeedModifierBackup {
    Shared<HoldableInFocusSpeedModifier> Backup;
};
FIELDS(HoldableInFocusSpeedModifierBackup, Backup)

WIRE_STRUCT(SpeedModifierData)
IN_BACKUP(CrouchSpeedModifier, ReviveMoveSpeedModifier, HoldableInFocusSpeedModifier)

}
