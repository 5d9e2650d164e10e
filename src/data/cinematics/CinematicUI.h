// The interface on top of a cinematic: bars, texts, buttons. The sequence itself controls it.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::UI {

// Holds what a cinematic shows over the picture, as plain data split into separate UI components.
// CinematicUI carries the screen colour and the bars and is unique, while buttons, dialog box,
// text and automatic fades are components of their own, so one part can change without touching
// the others. The objective and the teammates have no fields: their presence is the whole message.
// The enums come first because the components use them as field types and defaults.
enum class EHorizontalAlignment : uint8_t { Left = 0, Center = 1, Right = 2 };
VALUES(EHorizontalAlignment, Left, Center, Right)

enum class EVerticalAlignment : uint8_t { Bot = 0, Center = 1, Top = 2 };
VALUES(EVerticalAlignment, Bot, Center, Top)

}

namespace Drovix::Cinematics {

enum class ECinematicButtonsBehaviour : uint8_t { None = 0, Resume = 1, Stop = 2 };
VALUES(ECinematicButtonsBehaviour, None, Resume, Stop)

}

namespace Drovix::Cinematics::UI {

struct CinematicUI {
    Color ScreenColor;
    bool BlackBarsEnabled = false;
    Times::Duration HideDelay;
};
FIELDS(CinematicUI, ScreenColor, BlackBarsEnabled, HideDelay)
COMPONENT(CinematicUI, .UI = {.Number = 47, .Changed = 14, .Removed = 17}, .IsUnique = true)

struct CinematicUIButtons {
    // Behaviour and visibility are set apart: the cancel button can hold Stop while it is hidden.
    // By default it is hidden, and both buttons hold None.
    ECinematicButtonsBehaviour ConfirmBehaviour = ECinematicButtonsBehaviour::None;
    ECinematicButtonsBehaviour CancelBehaviour = ECinematicButtonsBehaviour::None;
    bool CancelButtonVisible = false;
};
FIELDS(CinematicUIButtons, ConfirmBehaviour, CancelBehaviour, CancelButtonVisible)
COMPONENT(CinematicUIButtons, .UI = {.Number = 48, .Changed = 10, .Removed = 11})

struct CinematicUIDialogBox {
    LocalizedString Text;
    Color TextColor;
};
FIELDS(CinematicUIDialogBox, Text, TextColor)
COMPONENT(CinematicUIDialogBox, .UI = {.Number = 49, .Changed = 12, .Removed = 13})

struct CinematicUIObjective {};
FIELDS(CinematicUIObjective)
COMPONENT(CinematicUIObjective, .UI = {.Number = 50, .Changed = 15, .Removed = 16})

struct CinematicUITeammates {};
FIELDS(CinematicUITeammates)
COMPONENT(CinematicUITeammates, .UI = {.Number = 51, .Changed = 18, .Removed = 19})

struct CinematicUIText {
    Drovix::Text Text;
    // From inside Cinematics::UI, a plain UI would resolve to that namespace, which has no
    // alignment enums, so the path starts at Drovix.
    Drovix::UI::EHorizontalAlignment HorizontalAlignment = Drovix::UI::EHorizontalAlignment::Left;
    Drovix::UI::EVerticalAlignment VerticalAlignment = Drovix::UI::EVerticalAlignment::Bot;
    Drovix::Color Color;
    float FontSize = 20;

    // Differs from a default text only in FontSize, 0 instead of 20: the designated initializer
    // leaves the other fields at their defaults, such as Left and Bot.
    static CinematicUIText Cleared() { return {.FontSize = 0}; }
};
FIELDS(CinematicUIText, Text, HorizontalAlignment, VerticalAlignment, Color, FontSize)
COMPONENT(CinematicUIText, .UI = {.Number = 52, .Changed = 20, .Removed = 21})

struct CinematicAutoFadeIn {
    // Ties the fade to one cinematic, so it can be told from the fade of another.
    uint32_t CinematicId = 0;
    Times::Duration Duration;
};
FIELDS(CinematicAutoFadeIn, CinematicId, Duration)
COMPONENT(CinematicAutoFadeIn, .UI = {.Number = 45, .Changed = 8})

struct CinematicAutoFadeOut {
    uint32_t CinematicId = 0;
    Times::Duration Duration;
};
FIELDS(CinematicAutoFadeOut, CinematicId, Duration)
COMPONENT(CinematicAutoFadeOut, .UI = {.Number = 46, .Changed = 9})

}
