// What explains the game to the player: hints, instructions, and the info window.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "core/math/Times.h"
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

/// On the overlay: the hint on screen. On an entity with a timer: the hint that waits for it, without its text.
struct Hint {
    EHintType HintType = EHintType::None;
    LocalizedString Text;
};
FIELDS(Hint, HintType, Text)

/// On the overlay: the player has acknowledged the hint on screen.
struct HintChecked {};
FIELDS(HintChecked)

/// On the element that the hint on screen is about: an arrow points at it.
struct HintHighlighted {
    EHintType HintType = EHintType::None;
};
FIELDS(HintHighlighted, HintType)

// On the overlay: the hint had its moment in this run of the program. Each has only one.
struct HintShownActivateMicrophone {};
FIELDS(HintShownActivateMicrophone)
struct HintShownTapOnPlay {};
FIELDS(HintShownTapOnPlay)
struct HintShownLevelUp {};
FIELDS(HintShownLevelUp)
struct HintShownExperience {};
FIELDS(HintShownExperience)
struct HintShownLowLife {};
FIELDS(HintShownLowLife)
struct HintShownCustomization {};
FIELDS(HintShownCustomization)
struct HintShownTapOnShop {};
FIELDS(HintShownTapOnShop)

struct ShowHint {
    EHintType HintType = EHintType::None;
};
FIELDS(ShowHint, HintType)

/// Acknowledges the hint on screen for the player.
struct CheckHint {
    EHintType HintType = EHintType::None;
};
FIELDS(CheckHint, HintType)

struct HintSettings {
    EHintType HintType = EHintType::None;
    LocalizedString HintTerm;
    Times::Duration HintDelayDuration;  ///< until it shows
    Times::Duration HintDuration;       ///< after which it counts as acknowledged; 0: only the player can do that
};
FIELDS(HintSettings, HintType, HintTerm, HintDelayDuration, HintDuration)

struct HintsConfigComponent {
    std::vector<HintSettings> HintsSettings;
    LocalizedString HintsTitle;
};
FIELDS(HintsConfigComponent, HintsSettings, HintsTitle)

}

namespace Drovix::UI::Hints::Inputs {

struct RemoveHint {
    EHintType HintType = EHintType::None;
};
FIELDS(RemoveHint, HintType)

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

/// The introduction was given on this visit to the exploration.
struct FirstInstructionShown {};
FIELDS(FirstInstructionShown)

struct InstructionsOverlay {};
FIELDS(InstructionsOverlay)

struct InstructionConfigComponent {
    Times::Duration DurationOnScreen;
    InstructionContent IntroductionPhase;
    InstructionContent PreparationPhase;
    InstructionContent HackingPhase;
};
FIELDS(InstructionConfigComponent, DurationOnScreen, IntroductionPhase, PreparationPhase, HackingPhase)

}

namespace Drovix::UI::InfoWindow {

/// A message. They show one at a time, the newest that is due first.
struct InfoWindow {
    Drovix::Text Text;
    Times::Duration DisplayDuration;  ///< 0: no limit
    uint32_t CreationTick = 0;        ///< from which it may show
};
FIELDS(InfoWindow, Text, DisplayDuration, CreationTick)

struct InfoWindowShown {};
FIELDS(InfoWindowShown)

struct InfoWindowOverlay {
    uint32_t InfoWindowRef = 0;  ///< the message on screen; 0: none
};
FIELDS(InfoWindowOverlay, InfoWindowRef)

}
