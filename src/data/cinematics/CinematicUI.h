// What lies over a cinematic: bars, texts, buttons. The sequence itself drives it.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::UI {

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

struct CinematicUIButtons {
    ECinematicButtonsBehaviour ConfirmBehaviour = ECinematicButtonsBehaviour::None;
    ECinematicButtonsBehaviour CancelBehaviour = ECinematicButtonsBehaviour::None;
    bool CancelButtonVisible = false;
};
FIELDS(CinematicUIButtons, ConfirmBehaviour, CancelBehaviour, CancelButtonVisible)

struct CinematicUIDialogBox {
    LocalizedString Text;
    Color TextColor;
};
FIELDS(CinematicUIDialogBox, Text, TextColor)

struct CinematicUIObjective {};
FIELDS(CinematicUIObjective)

struct CinematicUITeammates {};
FIELDS(CinematicUITeammates)

struct CinematicUIText {
    Drovix::Text Text;
    Drovix::UI::EHorizontalAlignment HorizontalAlignment = Drovix::UI::EHorizontalAlignment::Left;
    Drovix::UI::EVerticalAlignment VerticalAlignment = Drovix::UI::EVerticalAlignment::Bot;
    Drovix::Color Color;
    float FontSize = 20;

    static CinematicUIText Cleared() { return {.FontSize = 0}; }
};
FIELDS(CinematicUIText, Text, HorizontalAlignment, VerticalAlignment, Color, FontSize)

struct CinematicAutoFadeIn {
    uint32_t CinematicId = 0;
    Times::Duration Duration;
};
FIELDS(CinematicAutoFadeIn, CinematicId, Duration)

struct CinematicAutoFadeOut {
    uint32_t CinematicId = 0;
    Times::Duration Duration;
};
FIELDS(CinematicAutoFadeOut, CinematicId, Duration)

}
