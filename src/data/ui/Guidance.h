// Help for the player: hints, instructions, and the info window.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::UI::Hints {

enum class EHintType : uint8_t {
    None = 0,
    ActivateMicrophone = 1,
    TapOnPlay = 2,
    LevelUp = 3,
    Experience = 4,
    LowLife = 5,
    Customization = 6,
    TapOnShop = 7,
};
VALUES(EHintType, None, ActivateMicrophone, TapOnPlay, LevelUp, Experience, LowLife, Customization, TapOnShop)

struct HintsOverlay {};
FIELDS(HintsOverlay)
COMPONENT(HintsOverlay, .UI = {169}, .IsUnique = true)

/// Stands on the overlay and is the hint on screen. It also stands on an entity with a timer: such a hint waits until
/// the timer has finished, and has no text yet.
struct Hint {
    EHintType HintType = EHintType::None;
    LocalizedString Text;
};
FIELDS(Hint, HintType, Text)
COMPONENT(Hint, .UI = {.Number = 159, .Changed = 216, .Removed = 217})

/// Stands on the overlay when the player has acknowledged the hint on screen.
struct HintChecked {};
FIELDS(HintChecked)
COMPONENT(HintChecked, .UI = {.Number = 160, .Changed = 213})

/// Stands on the element that the hint on screen is about. An arrow points at it.
struct HintHighlighted {
    EHintType HintType = EHintType::None;
};
FIELDS(HintHighlighted, HintType)
COMPONENT(HintHighlighted, .UI = {.Number = 161, .Changed = 214, .Removed = 215})

// These stand on the overlay when the hint was shown in this run of the program. Each hint is shown only once.
struct HintShownActivateMicrophone {};
FIELDS(HintShownActivateMicrophone)
COMPONENT(HintShownActivateMicrophone, .UI = {162})
struct HintShownTapOnPlay {};
FIELDS(HintShownTapOnPlay)
COMPONENT(HintShownTapOnPlay, .UI = {167})
struct HintShownLevelUp {};
FIELDS(HintShownLevelUp)
COMPONENT(HintShownLevelUp, .UI = {165})
struct HintShownExperience {};
FIELDS(HintShownExperience)
COMPONENT(HintShownExperience, .UI = {164})
struct HintShownLowLife {};
FIELDS(HintShownLowLife)
COMPONENT(HintShownLowLife, .UI = {166})
struct HintShownCustomization {};
FIELDS(HintShownCustomization)
COMPONENT(HintShownCustomization, .UI = {163})
struct HintShownTapOnShop {};
FIELDS(HintShownTapOnShop)
COMPONENT(HintShownTapOnShop, .UI = {168})

struct ShowHint {
    EHintType HintType = EHintType::None;
};
FIELDS(ShowHint, HintType)
COMPONENT(ShowHint, .Commands = {171}, .Key = 333)
INPUT(ShowHint, .From = Server)

/// Acknowledges the hint on screen for the player.
struct CheckHint {
    EHintType HintType = EHintType::None;
};
FIELDS(CheckHint, HintType)
COMPONENT(CheckHint, .Commands = {169}, .Key = 332)

struct HintSettings {
    EHintType HintType = EHintType::None;
    LocalizedString HintTerm;
    Times::Duration HintDelayDuration;  ///< until the hint appears
    Times::Duration HintDuration;       ///< then it counts as acknowledged; 0: only the player can do that
};
FIELDS(HintSettings, HintType, HintTerm, HintDelayDuration, HintDuration)

struct HintsConfigComponent {
    std::vector<HintSettings> HintsSettings;
    LocalizedString HintsTitle;
};
FIELDS(HintsConfigComponent, HintsSettings, HintsTitle)
COMPONENT(HintsConfigComponent, .Config = {50}, .IsUnique = true)

}

namespace Drovix::UI::Hints::Inputs {

struct RemoveHint {
    EHintType HintType = EHintType::None;
};
FIELDS(RemoveHint, HintType)
COMPONENT(RemoveHint, .Commands = {170})

}

namespace Drovix::UI::Instructions {

struct InstructionContent {
    LocalizedString Title;
    LocalizedString Content;
};
FIELDS(InstructionContent, Title, Content)
WIRE_CLASS(InstructionContent)

/// A card that explains a phase of the game.
struct Instruction {
    std::optional<InstructionContent> Content;
    bool OnEmptyScreen = false;     ///< hides while a loading screen or a cinematic is up
    std::optional<uint32_t> Delay;  ///< in a command: ticks to wait; on the overlay: the tick from which it shows
};
FIELDS(Instruction, Content, OnEmptyScreen, Delay)
COMPONENT(Instruction, .Commands = {.Number = 173, .Changed = 0}, .UI = {.Number = 177, .Changed = 265}, .Key = 334)
INPUT(Instruction, .From = Server)

/// The player has seen the introduction on this visit to the exploration.
struct FirstInstructionShown {};
FIELDS(FirstInstructionShown)
COMPONENT(FirstInstructionShown, .UI = {176}, .Key = 384, .IsUnique = true)

struct InstructionsOverlay {};
FIELDS(InstructionsOverlay)
COMPONENT(InstructionsOverlay, .UI = {178}, .IsUnique = true)

struct InstructionConfigComponent {
    Times::Duration DurationOnScreen;
    InstructionContent IntroductionPhase;
    InstructionContent PreparationPhase;
    InstructionContent HackingPhase;
};
FIELDS(InstructionConfigComponent, DurationOnScreen, IntroductionPhase, PreparationPhase, HackingPhase)
COMPONENT(InstructionConfigComponent, .Config = {52}, .IsUnique = true)

}

namespace Drovix::UI::InfoWindow {

/// A message. They show one at a time, the newest that is due first.
struct InfoWindow {
    Drovix::Text Text;
    Times::Duration DisplayDuration;  ///< 0: no limit
    uint32_t CreationTick = 0;        ///< from which it may show
};
FIELDS(InfoWindow, Text, DisplayDuration, CreationTick)
COMPONENT(InfoWindow, .UI = {173})

struct InfoWindowShown {};
FIELDS(InfoWindowShown)
COMPONENT(InfoWindowShown, .UI = {175}, .IsUnique = true)

struct InfoWindowOverlay {
    uint32_t InfoWindowRef = 0;  ///< the message on screen; 0: none
};
FIELDS(InfoWindowOverlay, InfoWindowRef)
COMPONENT(InfoWindowOverlay, .UI = {.Number = 174, .Changed = 218}, .IsUnique = true)

}
