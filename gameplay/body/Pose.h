#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::Avatars::Animation {

/// The height of the eyes depends on it, so cameras and shots know it before there are avatars.
enum class EPose : uint8_t { Stand = 0, Crouch = 1, LyingDown = 2, Sit = 3, SitOnGround = 4 };
VALUES(EPose, Stand, Crouch, LyingDown, Sit, SitOnGround)

}
