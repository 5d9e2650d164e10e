// Factors on a player's speeds while something lasts.
#pragma once
#include "ecs/Component.h"
#include "ecs/ComponentRow.h"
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
COMPONENT(CrouchSpeedModifier, .Game = {531}, .Key = 189, .InBackup = true)

/// Changes the speed of a player while it revives somebody.
struct ReviveMoveSpeedModifier {
    SpeedModifierData Modifier;
};
FIELDS(ReviveMoveSpeedModifier, Modifier)
COMPONENT(ReviveMoveSpeedModifier, .Game = {544}, .Key = 195, .InBackup = true)

/// Stands on a tool, and slows its owner down while the tool is in focus.
struct HoldableInFocusSpeedModifier {
    SpeedModifierData Modifier;
};
FIELDS(HoldableInFocusSpeedModifier, Modifier)
COMPONENT(HoldableInFocusSpeedModifier, .Game = {537}, .Key = 194, .InBackup = true)

struct HoldableInFocusSpeedModifierBackup {
    Shared<HoldableInFocusSpeedModifier> Backup;
};
FIELDS(HoldableInFocusSpeedModifierBackup, Backup)
COMPONENT(HoldableInFocusSpeedModifierBackup, .Modifiers = {46})

WIRE_STRUCT(SpeedModifierData)

}
