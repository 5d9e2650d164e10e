// The values from which the clips of a sequence can choose.
#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::Timeline {

// Gives fixed numbers to the choices of sequence clips; in the first four enums 0 is None, which
// stands for no choice.
enum class ECinematicUIType : uint8_t { None = 0, TeammateNames = 1, Objective = 2, Buttons = 3 };
VALUES(ECinematicUIType, None, TeammateNames, Objective, Buttons)

enum class ECinematicInputType : uint8_t { None = 0, Play = 1, Pause = 2 };
VALUES(ECinematicInputType, None, Play, Pause)

enum class EOverlayType : uint8_t { None = 0, EpisodeResults = 1 };
VALUES(EOverlayType, None, EpisodeResults)

enum class EOnboardingMenu : uint8_t { None = 0, NamePicking = 1 };
VALUES(EOnboardingMenu, None, NamePicking)

enum class ETeammateIndex : int32_t { One = 1, Two = 2 };
// Counting starts at 1 and there is no None, so a zeroed value names no teammate.
VALUES(ETeammateIndex, One, Two)

}
